/*
 * Shows one attachment as a button that fetches the content when pressed. A video then replaces
 * the button with a player, while a file is saved and the button stays. `press` wraps `load` with
 * the busy state and the failure toast, and `load` chooses the way by kind and platform. The blob
 * in `video` becomes `url`, which decides whether player or button is rendered.
 */
import { File, Video } from 'lucide-react'
import { useState } from 'react'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import { Button } from '#ui/kit/parts/index.ts'
import { VideoPlayer } from '#ui/kit/parts/player/index.ts'
import { useShown } from '#ui/kit/use-shown.ts'
import { handOver } from '../files/hand-over.ts'
import { useObjectUrl } from '../files/use-object-url.ts'
import { saveAttachmentAs } from '../requests/desktop.ts'
import { customerRequest } from '../requests/request.ts'
import { checkedBytes, formatBytes } from './attachment.ts'

export type AttachmentMessageProps = {
  conversationId: string
  assetId: string
  kind: 'file' | 'video'
  filename: string
  /**
   * Only for the label: `checkedBytes` compares with the size that comes with the answer.
   */
  bytes: number
}

/** A file or a film of a conversation. Its bytes come when they are asked for, and only if they are what was sent. */
export function AttachmentMessage({ conversationId, assetId, kind, filename, bytes }: AttachmentMessageProps) {
  const [loading, setLoading] = useState(false)
  const [video, setVideo] = useState<Blob | null>(null)
  const url = useObjectUrl(video)
  const shown = useShown()

  async function load() {
    const platform = await getDesktopBridge().getPlatform()
    // Files outside the browser end here, so the request below serves videos, and files in the
    // browser.
    if (kind === 'file' && platform !== 'browser') {
      const { canceled } = await saveAttachmentAs(conversationId, assetId)
      if (!canceled && shown.current) toast.success('文件已保存')
      return
    }
    const attachment = await customerRequest('GET', `/conversations/${conversationId}/attachments/${assetId}`)
    const content = await checkedBytes(attachment)
    // Checked after the waits, so that no download starts for a message that is no longer shown.
    if (!shown.current) return
    if (kind === 'video') setVideo(new Blob([content], { type: 'video/mp4' }))
    else handOver(content, attachment.name)
  }
  async function press() {
    setLoading(true)
    // The failure is caught here, so the next line still runs and the button can be pressed again.
    await load().catch(error => shown.current && toastFailure(error))
    setLoading(false)
  }

  const Icon = kind === 'video' ? Video : File
  return (
    <div className="attachment">
      {url ? (
        <div className="attachment-video">
          <VideoPlayer src={url} label={filename || '视频'} />
        </div>
      ) : (
        <Button variant="outline" size="sm" busy={loading} onClick={press}>
          <Icon className="icon" />
          {loading ? '正在读取...' : kind === 'video' ? '加载视频' : '下载文件'}
        </Button>
      )}
      <span>
        {filename} <small className="small quiet">{formatBytes(bytes)}</small>
      </span>
    </div>
  )
}
