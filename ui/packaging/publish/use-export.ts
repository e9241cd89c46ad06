/*
 * Connects the exporter to React: the hook gives it callbacks for the clipboard, downloads and
 * questions, and turns what a run returns into state and toasts. One exporter lives as long as
 * `publishDownloads` stays the same, and `run` reads the title, cover and video afresh at each
 * call. A question about repeating pauses the run until `answer` settles its promise.
 */
import { useEffect, useRef, useState } from 'react'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { exportResult, newExportState } from '#ui/creation/model/works/export.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { copyText } from '#ui/kit/notices/copy-text.ts'
import { toast } from '#ui/kit/notices/toasts.ts'

/** "复制信息去发布": the text goes on the clipboard, cover and video onto the disk. */
export function useExport() {
  const { read, publishDownloads } = useWorkflow()
  const [busy, setBusy] = useState(false)
  const [outcome, setOutcome] = useState({ result: newExportState(), shown: false })
  const [question, setQuestion] = useState<{ answer(again: boolean): void }>()
  const exporter = useRef<ReturnType<typeof exportResult>>(undefined)

  useEffect(() => {
    const own = exportResult(
      {
        copy: text => copyText(text).then(() => true),
        copied: () => toast.success('标题和话题标签已复制'),
        downloadedVideos: publishDownloads,
        // The promise's resolver is stored inside an object, because a bare function given to a
        // state setter would be called as an updater.
        confirmRepeat: () => new Promise(answer => setQuestion({ answer })),
        media: cloudApi.media,
        download: input => getDesktopBridge().downloadArtifact(input),
      },
      setBusy,
    )
    exporter.current = own
    return () => {
      own.dispose()
      // Cleared so that `run` can tell that its exporter is no longer the current one.
      exporter.current = undefined
      setQuestion(undefined)
      setBusy(false)
    }
  }, [publishDownloads])

  async function run() {
    const own = exporter.current
    const { title, artifacts } = read()
    try {
      const result = await own?.run({ title, cover: artifacts.cover, video: artifacts.video })
      // Without an exporter or a result, the previous outcome stays as it was.
      if (!result) return
      const isCancelled = result.video.status === 'cancelled'
      // If the text was copied but the video's download was cancelled, `shown` is false and only
      // the toast tells the user.
      setOutcome({ result, shown: result.copied && !result.repeatCancelled && !isCancelled })
      if (!result.copied) toast.error('复制失败，请手动复制')
      else if (isCancelled) toast.info('下载已取消')
    } catch {
      // A failure that arrives after the exporter was replaced or the component unmounted is not
      // announced.
      if (exporter.current === own) toast.error('素材保存失败，请重试')
    }
  }

  return {
    ...outcome,
    busy,
    run,
    hide: () => setOutcome({ ...outcome, shown: false }),
    isAsking: question !== undefined,
    answer(again: boolean) {
      question?.answer(again)
      setQuestion(undefined)
    },
  }
}
