/*
 * Copies the post's text, saves cover and video, and reports which of the files were saved. The
 * hook owns the exporter, its last outcome and the question about a repeated download, while the
 * page renders the question and the result dialog from what the hook returns. A run reads the
 * workflow's state at the moment of the click and may wait for the user's answer before it ends.
 */
import { CircleAlert, CircleCheck, FolderOpen } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { linkOrSavedCopy } from '#ui/creation/cloud/saved-copy.ts'
import { coverOfVideo } from '#ui/creation/model/requests/bodies.ts'
import {
  type ExportState,
  exportComplete,
  exportResult,
  exportStatusText,
  newExportState,
} from '#ui/creation/model/works/export.ts'
import { untilSaved } from '#ui/creation/works/downloads/downloads.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { copyText } from '#ui/kit/notices/copy-text.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  focusWhole,
} from '#ui/kit/parts/index.ts'

/** "复制信息去发布": copies the text, and saves cover and video to disk. */
export function useExport() {
  const { read, publishDownloads } = useWorkflow()
  const [busy, setBusy] = useState(false)
  // Starts with a fresh export state, so that ExportDialog has a result to render before the first
  // run.
  const [outcome, setOutcome] = useState({ result: newExportState(), shown: false })
  // Set while the exporter waits for confirmRepeat; it holds the resolver of that promise.
  const [question, setQuestion] = useState<{ answer(again: boolean): void }>()
  // A ref, because run() needs the current exporter and replacing it calls for no render.
  const exporter = useRef<ReturnType<typeof exportResult>>(undefined)

  // There is one exporter for each value of publishDownloads. When it is replaced or the page
  // unmounts, the question and the busy flag go too, since they belonged to the old one.
  useEffect(() => {
    const own = exportResult(
      {
        // The exporter gets true whatever copyText resolves to; a rejection is passed on to it.
        copy: text => copyText(text).then(() => true),
        copied: () => toast.success('标题和话题标签已复制'),
        downloadedVideos: publishDownloads,
        // The resolver is wrapped in an object, because a state setter would call a bare function
        // as an updater. Calling answer(true) later resolves the exporter's wait with true.
        confirmRepeat: () => new Promise(answer => setQuestion({ answer })),
        media: linkOrSavedCopy,
        download: input => untilSaved(getDesktopBridge().downloadArtifact(input)),
      },
      setBusy,
    )
    exporter.current = own
    return () => {
      own.dispose()
      exporter.current = undefined
      setQuestion(undefined)
      setBusy(false)
    }
  }, [publishDownloads])

  async function run() {
    // Kept in a constant, so that the catch below can tell whether this exporter is still the
    // current one.
    const own = exporter.current
    const state = read()
    try {
      const result = await own?.run({ title: state.title, cover: coverOfVideo(state), video: state.artifacts.video })
      // Without an exporter or a result, the previous outcome stays as it was.
      if (!result) return
      const isCancelled = result.video.status === 'cancelled'
      // The result is stored in every case, but the dialog opens only if the text was copied and
      // the user neither declined the repeat nor cancelled the video. With copied true and the
      // video 'cancelled', a toast takes its place.
      setOutcome({ result, shown: result.copied && !result.repeatCancelled && !isCancelled })
      if (!result.copied) toast.error('复制失败，请手动复制')
      else if (isCancelled) toast.info('下载已取消')
    } catch {
      // The cleanup has already changed the ref of a replaced exporter, so its late failure stays
      // silent.
      if (exporter.current === own) toast.error('素材保存失败，请重试')
    }
  }

  return {
    ...outcome,
    busy,
    run,
    // Keeps the result, so the dialog's text doesn't change while it closes.
    hide: () => setOutcome({ ...outcome, shown: false }),
    isAsking: question !== undefined,
    answer(again: boolean) {
      question?.answer(again)
      setQuestion(undefined)
    },
  }
}

const Line = ({ saved, children }: { saved: boolean; children: ReactNode }) => (
  <li className="beside">
    {saved ? <CircleCheck className="icon saved" /> : <CircleAlert className="icon trouble" />}
    {children}
  </li>
)

/**
 * Turns a rejection into a toast, so the click handler has nothing to catch.
 */
const showInFolder = (path: string) =>
  getDesktopBridge()
    .openPath(path)
    .catch(() => toast.error('无法打开素材位置'))

/** Shows which files were saved for publishing elsewhere, and which weren't. */
export function ExportDialog({ open, result, onClose }: { open: boolean; result: ExportState; onClose(): void }) {
  const { copied, coverPresent, cover, video } = result
  const isComplete = exportComplete(result)
  // Only a saved video has a path, and the block with the folder button depends on it.
  const path = video.status === 'saved' ? video.path : undefined
  return (
    <Dialog open={open} onOpenChange={onClose}>
      <DialogContent className="export-result" onOpenAutoFocus={focusWhole}>
        <DialogHeader>
          <DialogTitle>复制信息去发布</DialogTitle>
          <DialogDescription>
            {isComplete
              ? '已为你准备好发布文案和素材。'
              : copied
                ? '标题和话题已复制，素材尚未全部保存。'
                : '发布信息未复制'}
          </DialogDescription>
        </DialogHeader>
        <DialogBody className="stack">
          <ul className="stack">
            {coverPresent && (
              <Line saved={cover.status === 'saved'}>
                {cover.status === 'saved'
                  ? '标题封面下载请求已提交。'
                  : `标题封面：${exportStatusText(cover, 'cover')}`}
              </Line>
            )}
            <Line saved={video.status === 'saved'}>
              {video.status === 'saved' ? '视频下载已完成。' : `视频：${exportStatusText(video, 'video')}`}
            </Line>
          </ul>
          {path && (
            <div className="stack place">
              <p>
                <span className="quiet">文件已保存至：</span>
                {path}
              </p>
              <Button variant="outline" size="sm" onClick={() => showInFolder(path)}>
                <FolderOpen className="icon" />
                打开视频所在位置
              </Button>
            </div>
          )}
          <p>{isComplete ? '现在可以前往对应平台发布。' : '请确认所需素材已保存后，再前往对应平台发布。'}</p>
        </DialogBody>
        <DialogFooter>
          <Button onClick={onClose}>知道了</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
