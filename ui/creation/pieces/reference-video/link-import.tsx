/*
 * Imports a reference video from pasted share text, with the state and both dialogs that go with
 * it. `useLinkImport` parses the text, fetches the video and hands it to `onVideo`, unless the
 * user has picked another video meanwhile. Unusable text leads to the paste dialog with an error,
 * and a failed import opens the failure dialog. Both dialogs take the hook's whole result as
 * props, so the text survives the way from one to the other.
 */
import { ChevronDown } from 'lucide-react'
import { useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { outsideHosts } from '#common/product.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  Dialog,
  DialogBody,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  focusWhole,
  Textarea,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { creationApi } from '../../cloud/creation-api.ts'
import type { ReferenceVideo } from '../../model/form/form.ts'
import { useWork } from '../../workspace/workflow.tsx'
import { parseShareLink, pasteShareLink } from './share-link.ts'
import { probeVideoPreview } from './video-files.ts'

/**
 * Resolves only after the preview has been probed, so a missing address or a rejected probe counts
 * as a failed import, and `onVideo` isn't called.
 */
async function fetchVideo(link: string): Promise<ReferenceVideo> {
  const video = await creationApi.importReferenceLink(link)
  if (!video.url) throw new Error('视频已获取，但预览地址暂不可用')
  await probeVideoPreview(video.url)
  return video
}

/**
 * Imports the video behind a pasted link. The text is kept for a retry. `shown` is the present video: one that is
 * picked during the import stays.
 */
export function useLinkImport(shown: ReferenceVideo | null | undefined, onVideo: (video: ReferenceVideo) => void) {
  const work = useWork()
  // The callbacks in `start` run after a wait, when the `shown` they closed over may be outdated;
  // the current id is read through this ref instead.
  const shownId = useLatest(shown?.id)
  const [text, setText] = useState('')
  const [open, setOpen] = useState(false)
  const [guide, setGuide] = useState(false)
  // Concerns the pasted text and is shown inside the paste dialog. An empty string means no error.
  const [error, setError] = useState('')
  // Concerns the import itself. Any text here opens the failure dialog, and an empty string closes
  // it.
  const [failure, setFailure] = useState('')
  /** The import that the screen waits for. */
  const [current, setCurrent] = useState<symbol | null>(null)

  async function start() {
    // One import at a time: a second click does nothing until the first ends or `leave` is called.
    if (current) return
    const link = parseShareLink(text)
    setFailure('')
    setError(link ? '' : '请粘贴一条有效的抖音或视频号作品链接')
    // A usable link closes the paste dialog before the fetch begins. An unusable one opens it,
    // also when `start` was called from the failure dialog.
    setOpen(!link)
    if (!link) return setGuide(true)
    // Each symbol is unique, even for the same link, so this run can later recognise itself.
    const own = Symbol(link)
    setCurrent(own)
    const before = shownId.current
    // If video A was shown at the start and B is shown now, B stays. If A was merely removed, the
    // id is undefined and the imported video is still taken.
    const hasPickedAnother = () => shownId.current !== undefined && shownId.current !== before
    await work.run(
      fetchVideo(link),
      video => {
        // The import succeeded, but the later choice wins; the user is told how to get the other
        // video. After a failure in the same situation, no dialog appears.
        if (hasPickedAnother())
          return toast.info('已保留你后来选的视频', { description: '要用链接里的视频，可再次粘贴链接。' })
        onVideo(video)
        toast.success('参考视频已加载')
      },
      cause => hasPickedAnother() || setFailure(cleanBridgeError(cause, '视频获取失败，请稍后重试')),
    )
    // After `leave`, a newer import may already be waiting. Clearing only its own symbol keeps
    // this run from ending the newer one's waiting state.
    setCurrent(now => (now === own ? null : now))
  }

  return {
    text,
    open,
    guide,
    error,
    failure,
    importing: current !== null,
    start,
    /** Stops waiting for the import once another video has been picked. */
    leave: () => setCurrent(null),
    setOpen,
    setGuide,
    // Editing removes the error, which was about the text before the change.
    write(next: string) {
      setText(next)
      setError('')
    },
    dismiss: () => setFailure(''),
    // Closes the failure dialog and opens the paste dialog with the guide unfolded. The text isn't
    // touched, so it can be corrected instead of pasted anew.
    pasteAgain() {
      setFailure('')
      setGuide(true)
      setOpen(true)
    },
  }
}

/**
 * Derived from the hook, so a field added to its result is available to both dialogs without a
 * second declaration.
 */
type LinkImport = ReturnType<typeof useLinkImport>

const { douyinShort, douyinWeb, wechatChannels } = outsideHosts
/**
 * The three patterns are display text with placeholders. They appear in the guide and again in the
 * failure dialog, so a change here shows in both.
 */
const shortLink = `https://${douyinShort}/…`
const pageLink = `https://www.${douyinWeb}/video/作品编号`
const channelsLink = `https://${wechatChannels}/sph/…`

const guides = [
  ['抖音', `打开具体的视频，点「分享 → 复制链接」。可以使用短链接 ${shortLink}，或视频页面 ${pageLink}。`],
  ['视频号', `在微信里打开具体的作品，点「分享 → 复制链接」。链接是作品的公开地址 ${channelsLink}。`],
] as const

/** The dialog for pasting a share link, with instructions where to copy it. */
export function LinkDialog({ text, open, guide, error, write, start, setOpen, setGuide }: LinkImport) {
  // `open` is also set by `start`, so the button needs no closing of its own: the dialog goes away
  // when the text holds a usable link and stays with an error otherwise.
  return (
    <Dialog open={open} onOpenChange={setOpen}>
      <DialogContent closeLabel="关闭" className="link-dialog" holdsWork={false}>
        <DialogHeader>
          <DialogTitle>粘贴视频链接</DialogTitle>
          <DialogDescription>支持视频号和抖音链接</DialogDescription>
        </DialogHeader>
        <DialogBody className="stack">
          <Textarea
            autoFocus
            rows={3}
            aria-label="视频链接"
            aria-invalid={Boolean(error)}
            placeholder="粘贴作品分享链接或含链接的分享文案"
            value={text}
            onPaste={pasteShareLink}
            onChange={event => write(event.target.value)}
          />
          {error && (
            <p className="small trouble" role="alert">
              {error}
            </p>
          )}
          <Button variant="link" className="guide-toggle" aria-expanded={guide} onClick={() => setGuide(!guide)}>
            如何获取视频链接
            <ChevronDown className="icon" />
          </Button>
          {guide && (
            <dl className="link-guide">
              {guides.map(([platform, way]) => (
                <div key={platform}>
                  <dt>{platform}</dt>
                  <dd className="quiet">{way}</dd>
                </div>
              ))}
            </dl>
          )}
        </DialogBody>
        <DialogFooter>
          <DialogClose asChild>
            <Button variant="outline">取消</Button>
          </DialogClose>
          <Button onClick={() => void start()}>获取视频</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

/** Shows why the import failed, and offers a retry. */
export function LinkFailureDialog({ failure, dismiss, pasteAgain, start }: LinkImport) {
  // `dismiss`, `pasteAgain` and a new `start` all empty `failure`, which closes the dialog. The
  // description therefore reads `shown` instead of the emptied state. The text for a retry is
  // still in the hook, so `start` needs no argument.
  const shown = useLastShown(failure)
  return (
    <Dialog open={Boolean(failure)} onOpenChange={next => next || dismiss()}>
      <DialogContent
        role="alertdialog"
        aria-label="视频获取失败"
        aria-labelledby={undefined}
        closeLabel="关闭"
        onOpenAutoFocus={focusWhole}
      >
        <DialogHeader>
          <DialogTitle>暂时无法获取视频</DialogTitle>
          <DialogDescription>{shown}</DialogDescription>
        </DialogHeader>
        <DialogBody className="stack">
          <p>请确认链接来自具体作品的「分享 → 复制链接」，并能公开访问。</p>
          <ul className="small quiet accepted-links">
            {[shortLink, pageLink, channelsLink].map(link => (
              <li key={link}>{link}</li>
            ))}
          </ul>
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" onClick={pasteAgain}>
            重新粘贴链接
          </Button>
          <Button onClick={() => void start()}>重试</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
