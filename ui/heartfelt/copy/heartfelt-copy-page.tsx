import { Plus } from 'lucide-react'
import { useRef, useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { heartfeltLayoutForText, heartfeltTextProblem } from '#common/heartfelt/lines.ts'
import { confirmHeartfeltText, type HeartfeltOptions } from '#common/heartfelt/options.ts'
import { PendingCopy, PROJECT_LEFT, useOpenRequest, useTextWork } from '#ui/copy/requests/index.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { WorkflowPage, WorkflowPageHeader } from '#ui/creation/pieces/layout/page.tsx'
import { UnfinishedProjects } from '#ui/creation/switching/unfinished-projects.tsx'
import { leavingProject } from '#ui/creation/switching/way-back.ts'
import { workspaceActions } from '#ui/creation/workspace/actions.ts'
import { useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { useWorkflowStore } from '#ui/creation/workspace/workflow.tsx'
import { navigate } from '#ui/kit/navigation.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button } from '#ui/kit/parts/index.ts'
import { useAccountWork } from '#ui/kit/session/use-account-work.ts'
import { heartfeltApi } from '../api.ts'
import { useHeartfeltCatalog } from '../use-heartfelt-catalog.ts'
import { useHeartfeltDraft } from '../use-heartfelt-draft.ts'
import { CopyPart } from './copy-part.tsx'
import { LibraryPart } from './library-part.tsx'
import { heartfeltReading, type WritingKind, withCopyOf, withLibraryCopy, writeHeartfeltCopy } from './writing.ts'
import './copy.css'
import type { LibraryItem } from '#common/cloud/answers/discovery.ts'

/** The first step of a heartfelt video: a few lines that are worth reading. */
export function HeartfeltCopyPage() {
  const { draft, read, save, projectId } = useHeartfeltDraft()
  const { catalog } = useHeartfeltCatalog()
  const work = useTextWork()
  const pending = heartfeltReading(useOpenRequest())
  const { update } = useWorkflowStore().operations
  const { isStill, run } = useAccountWork(projectId)
  const busy = useWorkspaceValue('busy')
  const following = useWorkspaceValue('following')
  const [creating, setCreating] = useState<WritingKind>()
  const [openingId, setOpeningId] = useState<string>()
  const newest = useRef<string>(undefined)
  /** The last text that can be had again from the library. */
  const fetched = useRef('')

  /** Another text takes the place of the present one; what the user has written or paid for can be taken back. */
  function offerBack(before: HeartfeltOptions) {
    const { text } = before
    if (!text.trim() || text === fetched.current || text === read().text) return
    const takeBack = { label: '恢复原文案', run: () => save(latest => withCopyOf(latest, before)) }
    toast.info('文案已替换', { id: 'heartfelt-copy', action: takeBack, duration: 10_000 })
  }

  async function open(item: LibraryItem) {
    newest.current = item.id
    setOpeningId(item.id)
    await run(
      Promise.all([cloudApi.libraryDetail(item.id), heartfeltApi.evidence(item.id)]),
      ([detail, evidence]) => {
        if (newest.current !== item.id) return
        const before = read()
        save(latest => withLibraryCopy(latest, detail, evidence, catalog))
        offerBack(before)
        fetched.current = read().text
      },
      error => toast.error(cleanBridgeError(error, '文案打开失败')),
    )
    if (newest.current === item.id) setOpeningId(undefined)
  }

  async function write(kind: WritingKind, text: string) {
    if (creating || !text.trim()) return
    newest.current = undefined
    setOpeningId(undefined)
    setCreating(kind)
    workspaceActions.setFollowing(true)
    const before = read()
    try {
      await writeHeartfeltCopy(kind, text, { ...work, save, isStill })
      offerBack(before)
    } catch (error) {
      const sentence = cleanBridgeError(error, '创作失败，请重试')
      // The text is there all the same.
      if (sentence === PROJECT_LEFT) toast.info(sentence)
      else toast.error(sentence)
    } finally {
      workspaceActions.setFollowing(false)
      setCreating(undefined)
    }
  }

  async function confirm() {
    const { text } = read()
    const problem = heartfeltTextProblem(text, heartfeltLayoutForText(text).pages)
    if (problem) return void toast.error(problem)
    save(latest => confirmHeartfeltText(latest, latest.text))
    update({ copy: text.trim(), title: '', creationMode: 'heartfelt' })
    try {
      await workspaceActions.flush()
      await navigate({ to: '/heartfelt-make' })
    } catch (error) {
      toast.error(cleanBridgeError(error, '文案未能保存，请重试'))
    }
  }

  async function begin() {
    try {
      await leavingProject(() => workspaceActions.selectMode('heartfelt', true))
    } catch (error) {
      toast.error(cleanBridgeError(error, '新建项目失败，请重试'))
    }
  }

  return (
    <WorkflowPage spacious>
      <WorkflowPageHeader
        title="走心视频"
        action={
          <>
            <UnfinishedProjects />
            <Button variant="outline" disabled={busy || following} onClick={() => void begin()}>
              <Plus className="icon" />
              新建项目
            </Button>
          </>
        }
      />
      {pending && !creating && (
        <PendingCopy
          text={pending.text}
          lookUp={
            <Button variant="outline" size="sm" className="push" onClick={() => void write(pending.kind, pending.text)}>
              查询本次结果
            </Button>
          }
        />
      )}
      <div className="heartfelt-texts">
        <LibraryPart
          chosenId={draft.sourceItemId}
          openingId={openingId}
          disabled={creating !== undefined}
          onOpen={item => void open(item)}
        />
        <CopyPart
          text={draft.text}
          creating={creating}
          onEdit={text => save({ text, confirmedText: '' })}
          onWrite={(kind, text) => void write(kind, text)}
          onConfirm={() => void confirm()}
        />
      </div>
    </WorkflowPage>
  )
}
