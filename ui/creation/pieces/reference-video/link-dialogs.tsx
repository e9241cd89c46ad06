/*
 * Renders the two dialogs around importing a video by link: one to paste the text, one for a
 * failed import. Neither keeps state of its own; text, messages, visibility and actions come in
 * through `LinkImport`, so both work on the same import. The failure dialog leads back to pasting
 * or starts again directly.
 */
import { ChevronDown } from 'lucide-react'
import { outsideHosts } from '#common/product.ts'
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
  Textarea,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import type { LinkImport } from './use-link-import.ts'

const { douyinShort, douyinWeb, wechatChannels } = outsideHosts
/**
 * A pattern for the user to compare with, not a working link: the ellipsis stands where the code
 * of a video would be. The hosts come from the shared product settings, so the hints change along
 * with them.
 */
const shortLink = `https://${douyinShort}/…`
const pageLink = `https://www.${douyinWeb}/video/作品编号`
const channelsLink = `https://${wechatChannels}/sph/…`

/**
 * Pairs of platform name and instructions. The name is also the React key, so it must be unique.
 */
const guides = [
  ['抖音', `打开具体的视频，点「分享 → 复制链接」。可以使用短链接 ${shortLink}，或视频页面 ${pageLink}。`],
  ['视频号', `在微信里打开具体的作品，点「分享 → 复制链接」。链接是作品的公开地址 ${channelsLink}。`],
] as const

/** Takes a pasted share text, and says where such a text comes from. */
export function LinkDialog({ text, open, guide, error, write, start, setOpen, setGuide }: LinkImport) {
  // The dialog is controlled: the button only calls `start`, and the window stays until the owner
  // of the state sets `open` to false. An `error` marks the field as invalid and is announced as
  // an alert, while the guide is folded out independently of it.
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

/** Says why the video didn't come, and leads on with the same text. */
export function LinkFailureDialog({ failure, dismiss, pasteAgain, start }: LinkImport) {
  // Visibility follows from `failure`: any text opens the dialog, an empty string closes it. A
  // request to close therefore only calls `dismiss`, which has to empty `failure`. The description
  // is taken from `shown`, not from `failure` itself, which is already empty when the dialog
  // closes.
  const shown = useLastShown(failure)
  return (
    <Dialog open={Boolean(failure)} onOpenChange={next => next || dismiss()}>
      <DialogContent role="alertdialog" aria-label="视频获取失败" aria-labelledby={undefined} closeLabel="关闭">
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
