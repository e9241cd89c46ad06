import type { GeneratedKind } from '#common/bridge/records.ts'
import { isGone } from '#common/failure.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import type { WorkflowArtifact } from '../model/workflow/state.ts'
import { signedIn } from './account.ts'
import { cloudApi } from './cloud-api.ts'

const savedKinds: Record<WorkflowArtifact['kind'], GeneratedKind> = {
  audio: 'audio',
  avatar: 'avatar',
  source: 'avatar',
  video: 'video',
  cover: 'cover',
  outfit: 'image',
}

type Result = Pick<WorkflowArtifact, 'id' | 'kind'>

/** What the user reads when a result was copied, since no dialog has asked where to. */
export const COPIED_HERE = '已保存到下载文件夹'

/**
 * The URL from which a result can be downloaded. One that the cloud no longer has is copied into the download folder
 * instead, if this machine still has it: the answer is the copy's path.
 */
export async function linkOrSavedCopy(result: Result): Promise<{ url: string } | { path: string }> {
  const { id, kind } = result
  try {
    return { url: (await cloudApi.media(id)).url }
  } catch (error) {
    if (!isGone(error)) throw error
    try {
      const bridge = getDesktopBridge()
      const { ownerId } = (await signedIn(bridge.getSession)).scope
      const wanted = { ownerId, artifactId: id, kind: savedKinds[kind], automatic: false } as const
      return { path: (await bridge.saveGeneratedArtifact(wanted)).path }
    } catch {
      // Without a copy, what the user needs to know is that the result has expired.
      throw error
    }
  }
}
