/*
 * Shows the publish controller's state as a dialog: a QR authorization, or the form, with a
 * confirmation below it once the user has asked for a review. Buttons call controller methods, and
 * the snapshot that results decides what the body, the error message and the footer show next. The
 * component itself keeps only whether the narration is open and a reference to the job list.
 */
import { Send } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  Failure,
} from '#ui/kit/parts/index.ts'
import { listsErrorOf, outstandingOf } from '../rules/state.ts'
import { Confirmation, Content } from './content.tsx'
import { Accounts, AuthorizationCode, Jobs } from './lists.tsx'
import { type Publishing, usePublishController } from './use-publish-controller.ts'
import './dialog.css'

type Props = { assetId?: string; initialTitle: string; narration?: string }

/** The button "多平台发布" and its dialog: accounts, what is written for each platform, and the jobs. */
export function SocialPublishDialog({ assetId, initialTitle, narration = '' }: Props) {
  const publishing = usePublishController()
  const { state, controller } = publishing
  // Runs on mount and again when one of the three inputs changes, so the controller follows the
  // page's current video.
  useEffect(() => controller.setAsset(assetId, initialTitle, narration), [controller, assetId, initialTitle, narration])

  const [narrationOpen, setNarrationOpen] = useState(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another video has another narration.
  useEffect(() => setNarrationOpen(false), [assetId])
  // Depends on the status alone, so the user can fold the narration again while the status stays
  // 'failed'.
  useEffect(() => {
    if (state.metadataStatus === 'failed') setNarrationOpen(true)
  }, [state.metadataStatus])

  // Scrolls to the new jobs: they are the only sign that the publish has worked.
  const jobs = useRef<HTMLElement>(null)
  async function publish() {
    await controller.publish()
    // Reads a fresh snapshot, because the state captured by this render is older than the request.
    // The wait for a frame lets React put the new jobs on the page before they are scrolled to.
    if (!controller.snapshot().error) requestAnimationFrame(() => jobs.current?.scrollIntoView({ block: 'start' }))
  }

  // Outstanding work keeps the button enabled without a video, so that the user can get back to it
  // and settle it.
  const hasFlow = Object.values(outstandingOf(state)).some(Boolean)
  // Whether the dialog is open is read from the snapshot, so closing goes through
  // controller.close() and not through a local flag.
  return (
    <Dialog open={state.open} onOpenChange={open => (open ? controller.setVisible(true) : void controller.close())}>
      <Button variant="secondary" disabled={!assetId && !hasFlow} onClick={() => controller.setVisible(true)}>
        <Send className="icon" />
        多平台发布
      </Button>
      <DialogContent
        className="social-publish"
        aria-describedby={undefined}
        // The drafts are kept when the dialog closes; what the window's end would lose, the registry knows.
        holdsWork={false}
      >
        <DialogHeader>
          <DialogTitle>多平台发布</DialogTitle>
        </DialogHeader>
        <Trouble state={state} />
        <DialogBody>
          {state.authorization ? (
            <AuthorizationCode authorization={state.authorization} />
          ) : (
            <>
              <Accounts {...publishing} />
              <div className="stack written">
                <Content
                  {...publishing}
                  hasVideo={Boolean(assetId)}
                  narrationOpen={narrationOpen}
                  onNarrationOpen={setNarrationOpen}
                />
                {state.confirmation && <Confirmation state={state} body={state.confirmation} />}
              </div>
            </>
          )}
          <Jobs {...publishing} ref={jobs} />
        </DialogBody>
        <DialogFooter>
          <NextSteps {...publishing} hasVideo={Boolean(assetId)} onPublish={publish} />
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

/**
 * The last two sentences first say what did succeed, so that a failed reload isn't taken for a
 * failed authorization or publish.
 */
const unreadTitles = {
  lists: '账号和发布任务没有读到，正在重新读取',
  bound: '账号已添加，正在重新读取账号列表',
  published: '发布已提交，但任务列表未能刷新',
} as const

/**
 * Picks one message by precedence. Unread lists come first, but only without a pending publish;
 * then any plain error. A pending publish gets its own title once nothing is busy, even if there
 * is no error.
 */
function Trouble({ state: { error, errorAbout, pending, busy, assetChanged } }: Pick<Publishing, 'state'>) {
  const unread = listsErrorOf({ errorAbout })
  if (unread && !pending) return <Failure title={unreadTitles[unread]} cause={error} />
  if (!pending || busy) return error && <Failure title="操作未完成" cause={error} />
  const title = assetChanged
    ? '当前成片已变化。上次发布结果尚待确认，重试会核实上次的成片和发布内容。'
    : '上次发布结果尚待确认，请核对后重试同一请求。'
  return <Failure title={title} cause={error} />
}

/**
 * Tests the stages in the same order as the dialog's body, authorization before confirmation. The
 * distinct keys make React mount new buttons when the stage changes, instead of reusing an old one
 * together with its focus.
 */
function NextSteps({ state, controller, hasVideo, onPublish }: Publishing & { hasVideo: boolean; onPublish(): void }) {
  const { busy, pending, accounts, selected } = state
  if (state.authorization)
    return (
      <>
        <Button key="refresh" variant="outline" disabled={busy} onClick={controller.refresh}>
          刷新二维码
        </Button>
        <Button key="close" variant="outline" disabled={busy} onClick={controller.closeAuthorization}>
          关闭授权
        </Button>
      </>
    )
  // A click event's detail counts the clicks in quick succession: a single click has 1 and the
  // keyboard gives 0, so both publish, while the second click of a double click has 2 and is
  // ignored.
  if (state.confirmation)
    return (
      <>
        <Button key="back" variant="outline" disabled={busy} onClick={controller.back}>
          返回检查
        </Button>
        {/* Appears where "核对" was: the second half of a double click must not publish. */}
        <Button key="publish" busy={busy} onClick={({ detail }) => detail < 2 && onPublish()}>
          {busy ? '正在提交…' : pending ? '重试同一发布请求' : '确认发布'}
        </Button>
      </>
    )
  // Accounts that were chosen earlier count once they are listed.
  const isChosen = pending || accounts.some(({ account_ref }) => selected.includes(account_ref))
  // A pending publish waives both demands, since its retry uses what was sent before. Otherwise a
  // missing video is named before a missing account; with both present the value is false and the
  // button is enabled.
  const missing = hasVideo || pending ? !isChosen && '请选择 1–4 个发布账号' : '请先生成成片'
  return (
    <>
      {missing && <p className="note">{missing}</p>}
      <Button disabled={busy || Boolean(missing)} onClick={controller.review}>
        {pending ? '核对并重试上次发布' : '核对并发布当前成片'}
      </Button>
    </>
  )
}
