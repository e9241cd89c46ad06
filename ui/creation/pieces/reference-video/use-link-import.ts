/*
 * Turns pasted share text into a loaded reference video and holds the state of the dialogs around
 * it. `start` parses the text, and `fetchVideo` gets the video and proves that it can be previewed
 * before `onVideo` receives it. `error` concerns the text itself, `failure` an import that was
 * tried.
 */
import { useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { creationApi } from '../../cloud/creation-api.ts'
import type { ReferenceVideo } from '../../model/form/form.ts'
import { useWork } from '../../workspace/workflow.tsx'
import { parseShareLink } from './share-link.ts'
import { probeVideoPreview } from './video-files.ts'

async function fetchVideo(link: string): Promise<ReferenceVideo> {
  const video = await creationApi.importReferenceLink(link)
  // This check and the probe below both throw, so the import fails as a whole instead of giving
  // the form a video that cannot be shown.
  if (!video.url) throw new Error('视频已获取，但预览地址暂不可用')
  await probeVideoPreview(video.url)
  return video
}

/** Fetches the video behind a pasted link. The text stays until another is pasted, so that it can be tried again. */
export function useLinkImport(onVideo: (video: ReferenceVideo) => void) {
  const work = useWork()
  const [text, setText] = useState('')
  const [open, setOpen] = useState(false)
  const [guide, setGuide] = useState(false)
  const [error, setError] = useState('')
  const [failure, setFailure] = useState('')
  const [importing, setImporting] = useState(false)

  async function start() {
    if (importing) return
    const link = parseShareLink(text)
    setFailure('')
    setError(link ? '' : '请粘贴一条有效的抖音或视频号作品链接')
    // A valid link closes the entry dialog before the download begins; text without exactly one
    // valid link keeps it open with the error and brings up the guide.
    setOpen(!link)
    if (!link) return setGuide(true)
    setImporting(true)
    await work.run(
      fetchVideo(link),
      video => {
        onVideo(video)
        toast.success('参考视频已加载')
      },
      cause => setFailure(cleanBridgeError(cause, '视频获取失败，请稍后重试')),
    )
    setImporting(false)
  }

  return {
    text,
    open,
    guide,
    error,
    failure,
    importing,
    start,
    setOpen,
    setGuide,
    write(next: string) {
      setText(next)
      setError('')
    },
    dismiss: () => setFailure(''),
    pasteAgain() {
      setFailure('')
      setGuide(true)
      setOpen(true)
    },
  }
}

export type LinkImport = ReturnType<typeof useLinkImport>
