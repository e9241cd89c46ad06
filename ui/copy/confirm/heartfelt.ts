import { heartfeltLayoutForText } from '#common/heartfelt/lines.ts'
import { defaultHeartfeltOptions } from '#common/heartfelt/options.ts'
import { type ReadSession, signedIn } from '#ui/creation/cloud/account.ts'
import type { WorkspaceOperations } from '#ui/creation/workspace/projects/projects.ts'

type Needs = Pick<WorkspaceOperations, 'selectMode' | 'flush' | 'patchDraft'> & {
  session: ReadSession
  open(): Promise<void>
}

/**
 * Takes a copy on to a heartfelt video of its own. The new project mounts the page anew, and this step would soon call
 * its own kind of project back: the screen is left in the same breath.
 */
export async function beginHeartfeltVideo(text: string, needs: Needs): Promise<void> {
  const { session, patchDraft, open } = needs
  const own = (await signedIn(session)).bind({ selectMode: needs.selectMode, flush: needs.flush })
  await own.selectMode('heartfelt', true)
  const project = await own.flush()
  if (project?.mode !== 'heartfelt') throw new Error('项目创建失败')
  const heartfelt = { ...defaultHeartfeltOptions(), ...heartfeltLayoutForText(text), text, confirmedText: text }
  patchDraft({ heartfelt }, project.id)
  await open()
}
