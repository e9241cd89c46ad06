import { CircleAlert, CircleCheck, FolderOpen } from 'lucide-react'
import type { ReactNode } from 'react'
import { type ExportState, exportComplete, exportStatusText } from '#ui/creation/model/works/export.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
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
} from '#ui/kit/parts/index.ts'

const Line = ({ saved, children }: { saved: boolean; children: ReactNode }) => (
  <li className="beside">
    {saved ? <CircleCheck className="icon saved" /> : <CircleAlert className="icon trouble" />}
    {children}
  </li>
)

const showInFolder = (path: string) =>
  getDesktopBridge()
    .openPath(path)
    .catch(() => toast.error('无法打开素材位置'))

/** Tells what is ready to be taken to another platform, and what isn't. */
export function ExportDialog({ open, result, onClose }: { open: boolean; result: ExportState; onClose(): void }) {
  const { copied, coverPresent, cover, video } = result
  const isComplete = exportComplete(result)
  const path = video.status === 'saved' ? video.path : undefined
  return (
    <Dialog open={open} onOpenChange={onClose}>
      <DialogContent className="export-result">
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
          <Button autoFocus onClick={onClose}>
            知道了
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
