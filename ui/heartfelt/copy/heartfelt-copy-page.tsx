/*
 * Lets the user pick, edit or commission the text of a heartfelt video and confirm it for the
 * making step. The draft is the shared state: the library list, the textarea and the writing
 * requests all change it through `save`, and the handlers take its current value from `read`,
 * since the rendered `draft` may be outdated after an await. Opening a library copy and having a
 * text written are asynchronous and can overtake each other, so `newest` and `creating` record
 * which of them still counts. Both offer to restore the text they replaced. Confirming puts the
 * text into the workflow, flushes the workspace and only then navigates.
 */
import { ArrowRight, Plus, Sparkles } from 'lucide-react'
import { useRef, useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import {
  HEARTFELT_LINE_RULES,
  heartfeltLayoutForText,
  heartfeltTextLength,
  heartfeltTextProblem,
} from '#common/heartfelt/lines.ts'
import { confirmHeartfeltText, type HeartfeltOptions } from '#common/heartfelt/options.ts'
import { PendingCopy, PendingWays, reportNoText, useOpenRequest, useTextWork } from '#ui/copy/requests/index.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { withHeartfeltCopy } from '#ui/creation/model/workflow/heartfelt-words.ts'
import { WorkflowPage, WorkflowPageHeader } from '#ui/creation/pieces/layout/page.tsx'
import { UnfinishedProjects } from '#ui/creation/switching/unfinished-projects.tsx'
import { leavingProject } from '#ui/creation/switching/way-back.ts'
import { workspaceActions } from '#ui/creation/workspace/actions.ts'
import { useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { useWorkflowStore } from '#ui/creation/workspace/workflow.tsx'
import { navigate } from '#ui/kit/navigation.ts'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import { Button, Field, Input, onEnter, Progress, StepFooter } from '#ui/kit/parts/index.ts'
import { useAccountWork } from '#ui/kit/session/use-account-work.ts'
import { heartfeltApi, useHeartfeltCatalog } from '../api.ts'
import { useHeartfeltDraft } from '../use-heartfelt-draft.ts'
import { LibraryPart } from './library-part.tsx'
import { heartfeltReading, type WritingKind, withCopyOf, withLibraryCopy, writeHeartfeltCopy } from './writing.ts'
import './copy.css'
import type { LibraryItem } from '#common/cloud/answers/discovery.ts'

/** The first step of a heartfelt video: a few lines that are worth reading. */
export function HeartfeltCopyPage() {
  const { draft, read, save, projectId } = useHeartfeltDraft()
  const { catalog } = useHeartfeltCatalog()
  const work = useTextWork()
  // Undefined for a request that another page has sent, so the panel for pending copies appears
  // only for texts that this page can look up.
  const pending = heartfeltReading(useOpenRequest())
  const { update } = useWorkflowStore().operations
  const { isStill, run } = useAccountWork(projectId)
  const busy = useWorkspaceValue('busy')
  const following = useWorkspaceValue('following')
  // Doubles as a lock: while it is set, `write` refuses to start again, and the library cards and
  // the textarea are disabled.
  const [creating, setCreating] = useState<WritingKind>()
  const [openingId, setOpeningId] = useState<string>()
  // Id of the library copy that was asked for last. It is a ref because the callback of an earlier
  // `open` has to see a later click; a state would show it the value of its own render.
  const newest = useRef<string>(undefined)
  /** The last text that came from the library: replacing it needs no undo. */
  const fetched = useRef('')

  /** Offers to undo the replacement of a text that the user has written or paid for. */
  function offerBack(before: HeartfeltOptions) {
    const { text } = before
    // An empty text, an untouched library text and an unchanged text need no offer. Opening copy A
    // and then B shows no toast, because `fetched` still equals A's text; after an edit of A the
    // two differ, and the toast appears.
    if (!text.trim() || text === fetched.current || text === read().text) return
    // Works on the latest draft, so settings that the user changes while the toast is visible
    // survive the undo; `withCopyOf` returns only the copy and, unless chosen by hand, the music.
    const takeBack = { label: '恢复原文案', run: () => save(latest => withCopyOf(latest, before)) }
    toast.info('文案已替换', { id: 'heartfelt-copy', action: takeBack, duration: 10_000 })
  }

  // Loads the copy and its evidence together and changes the draft only when both have arrived, so
  // a failure of either leaves the old text in place.
  async function open(item: LibraryItem) {
    newest.current = item.id
    setOpeningId(item.id)
    await run(
      Promise.all([cloudApi.libraryDetail(item.id), heartfeltApi.evidence(item.id)]),
      ([detail, evidence]) => {
        // After a click on A and then on B, `newest` holds B, and A's answer is dropped even if it
        // arrives last.
        if (newest.current !== item.id) return
        const before = read()
        save(latest => withLibraryCopy(latest, detail, evidence, catalog))
        // Has to run after `save`, because it compares with the new text, and before `fetched` is
        // overwritten, because it still needs the previous library text.
        offerBack(before)
        // Taken from the draft and not from `detail`, as `withLibraryCopy` decides which of the
        // item's texts is used.
        fetched.current = read().text
      },
      error => toast.error(cleanBridgeError(error, '文案打开失败')),
    )
    // Also reached after a failure. An overtaken call leaves the spinner alone, which by then
    // belongs to the later copy.
    if (newest.current === item.id) setOpeningId(undefined)
  }

  // Serves the rewrite, the new text on a topic and the lookup of a pending request, which passes
  // the stored kind and text again.
  async function write(kind: WritingKind, text: string) {
    if (creating || !text.trim()) return
    // Disowns a library copy that is still loading; its late answer would otherwise replace the
    // text written here.
    newest.current = undefined
    setOpeningId(undefined)
    setCreating(kind)
    workspaceActions.setFollowing('heartfelt text', true)
    const before = read()
    try {
      await writeHeartfeltCopy(kind, text, { ...work, save, isStill })
      // The request can succeed without touching the draft, when the fetched text belongs to an
      // earlier, different request and goes to the history. The text is then unchanged, and no
      // undo is offered.
      offerBack(before)
    } catch (error) {
      // Awaited, so that the page stays locked until the report is through.
      await reportNoText(work, error, '创作失败，请重试')
    } finally {
      // In `finally`, since a failure would otherwise leave the flag set and the button for a new
      // project disabled.
      workspaceActions.setFollowing('heartfelt text', false)
      setCreating(undefined)
    }
  }

  async function confirm() {
    const { text } = read()
    // The number of pages is worked out from the text itself here, not taken from the draft.
    const problem = heartfeltTextProblem(text, heartfeltLayoutForText(text).pages)
    if (problem) return void toast.error(problem)
    save(latest => confirmHeartfeltText(latest, latest.text))
    update(state => ({ ...withHeartfeltCopy(state, text.trim()), creationMode: 'heartfelt' }))
    try {
      // Navigation waits for the flush: if saving fails, the user stays on this page with the
      // error and can press again.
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
      toastFailure(error, '新建项目失败，请重试')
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
          ways={
            <PendingWays onLookUp={() => void write(pending.kind, pending.text)} onGiveUp={() => void work.giveUp()} />
          }
        />
      )}
      <div className="fills-window heartfelt-texts">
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

type Props = {
  text: string
  /** The kind of text that is being written. */
  creating: WritingKind | undefined
  /**
   * Gets the whole text on each change. The page clears `confirmedText` along with it, so an
   * edited text has to be confirmed again.
   */
  onEdit(text: string): void
  /**
   * `text` is the current copy for `rewrite`, but the topic for `copy`.
   */
  onWrite(kind: WritingKind, text: string): void
  onConfirm(): void
}

/** The second half of the page: the copy as it will be shown in the video. */
function CopyPart({ text, creating, onEdit, onWrite, onConfirm }: Props) {
  // Kept only in this component: it stays in the field after a text has been written, but isn't
  // part of the draft.
  const [topic, setTopic] = useState('')
  const length = heartfeltTextLength(text)
  // Blocks the confirmation but not the rewrite, which is the way to shorten the text. The warning
  // below spells out the number 72, so it has to be changed together with the limit.
  const isLong = length > HEARTFELT_LINE_RULES.total_limit
  const isBusy = creating !== undefined
  // Shared by the button and the Enter key. Enter bypasses the button's `disabled`, so an empty
  // topic or a second request is stopped by the guard in `write`.
  const writeOnTopic = () => onWrite('copy', topic)
  return (
    <section className="sheet text-sheet heartfelt-copy" aria-labelledby="heartfelt-copy">
      {isBusy && <Progress label="正在创作" />}
      <h2 id="heartfelt-copy">确认文案</h2>
      <textarea
        aria-label="走心文案正文"
        placeholder="在这里编辑并确认文案"
        spellCheck={false}
        value={text}
        disabled={isBusy}
        onChange={event => onEdit(event.target.value)}
      />
      <div className="beside">
        <p className={isLong ? 'trouble' : 'quiet'} role={isLong ? 'alert' : undefined}>
          {length} 字 · {heartfeltLayoutForText(text).pages === 2 ? '建议两屏' : '建议一屏'}
          {isLong && <small>文案超过72字，请精简或二创后确认。</small>}
        </p>
        <Button
          variant="outline"
          size="sm"
          className="push"
          busy={creating === 'rewrite'}
          disabled={(isBusy && creating !== 'rewrite') || !text.trim()}
          onClick={() => onWrite('rewrite', text)}
        >
          <Sparkles className="icon" />
          二创精简
        </Button>
      </div>
      <Field label="原创主题" className="heartfelt-topic">
        <Input
          value={topic}
          placeholder="例如：想感谢一直照顾小店的老顾客"
          onChange={event => setTopic(event.target.value)}
          onKeyDown={onEnter(writeOnTopic)}
        />
        <Button
          variant="outline"
          busy={creating === 'copy'}
          disabled={(isBusy && creating !== 'copy') || !topic.trim()}
          onClick={writeOnTopic}
        >
          原创
        </Button>
      </Field>
      <StepFooter reason={length === 0 && !isBusy && '请先选择或填写文案'}>
        <Button size="lg" busy={isBusy} disabled={length === 0 || isLong} onClick={onConfirm}>
          {isBusy ? '正在创作…' : '确认文案，开始制作'}
          {!isBusy && <ArrowRight className="icon" />}
        </Button>
      </StepFooter>
    </section>
  )
}
