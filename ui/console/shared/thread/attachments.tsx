/*
 * Shows pictures, files and videos of a conversation, the last two only after a press. A press
 * runs `load`, which either lets the desktop app save a file by its ids or requests the attachment
 * as base64 and checks it in memory. A checked video becomes a Blob, whose object URL puts a
 * player in place of the button; a checked file is handed over under the name that came with the
 * answer.
 */
import { File, Video } from 'lucide-react'
import { useState } from 'react'
import { bytesOfBase64 } from '#common/base64.ts'
import type { ConversationAttachment } from '#common/console/conversations.ts'
import { shownFileName } from '#common/file-names.ts'
import { sha256Hex } from '#ui/kit/cloud/hex.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import { Button } from '#ui/kit/parts/index.ts'
import { VideoPlayer } from '#ui/kit/parts/player/index.ts'
import { useShown } from '#ui/kit/use-shown.ts'
import { AssetImage } from '../files/asset-image.tsx'
import { handOver, useObjectUrl } from '../files/local-files.ts'
import { consoleKey } from '../requests/catalog.ts'
import { saveAttachmentAs } from '../requests/desktop.ts'
import { customerRequest } from '../requests/request.ts'

/**
 * Units are steps of 1024, and the largest is tested first: 1023 gives "1023 B", 1536 gives "1.50
 * KB" and 1572864 gives "1.50 MB".
 */
export function formatBytes(count: number): string {
  if (count >= 1_048_576) return `${(count / 1_048_576).toFixed(2)} MB`
  return count >= 1024 ? `${(count / 1024).toFixed(2)} KB` : `${count} B`
}

/** Decodes the file's bytes; throws if their hash differs from that of the sent file. */
async function checkedBytes({ content_base64, data }: ConversationAttachment): Promise<Uint8Array<ArrayBuffer>> {
  const bytes = bytesOfBase64(content_base64)
  // The length is compared first, so content of the wrong size is refused without being hashed.
  if (bytes.length !== data.bytes || (await sha256Hex(bytes)) !== data.sha256) throw new Error('附件原文件校验未通过')
  return bytes
}

type ImageFormat = { alt?: string; width?: number; height?: number }

type MessageImageProps = { conversationId: string; assetId: string; format?: ImageFormat }

/** A picture in a conversation. */
export const MessageImage = ({ conversationId, assetId, format }: MessageImageProps) => (
  <AssetImage
    queryKey={consoleKey('conversation-image', conversationId, assetId)}
    path={`/conversations/${conversationId}/images/${assetId}`}
    failure="图片暂时无法显示 "
    {...format}
  />
)

type AttachmentMessageProps = {
  conversationId: string
  assetId: string
  kind: 'file' | 'video'
  filename: string
  bytes: number
}

/** A file or video in a conversation. Its bytes are loaded on demand, and checked against the hash of the sent file. */
export function AttachmentMessage({ conversationId, assetId, kind, filename, bytes }: AttachmentMessageProps) {
  const name = shownFileName(filename)
  const [loading, setLoading] = useState(false)
  // Set only for a video that has passed the check. For a file it stays null, so the button
  // remains and can be pressed again.
  const [video, setVideo] = useState<Blob | null>(null)
  const url = useObjectUrl(video)
  const shown = useShown()

  async function load() {
    const platform = await getDesktopBridge().getPlatform()
    // Outside the browser a file is saved by a request that carries only ids, so its bytes don't
    // pass through `checkedBytes` here. A video goes on below on every platform, because the
    // player needs the bytes in this page.
    if (kind === 'file' && platform !== 'browser') {
      const { canceled } = await saveAttachmentAs(conversationId, assetId)
      if (!canceled && shown.current) toast.success('文件已保存')
      return
    }
    const attachment = await customerRequest('GET', `/conversations/${conversationId}/attachments/${assetId}`)
    const content = await checkedBytes(attachment)
    // The request and the hashing take time. If this is no longer shown by then, the content is
    // dropped and no download starts.
    if (!shown.current) return
    if (kind === 'video') setVideo(new Blob([content], { type: 'video/mp4' }))
    else handOver(content, attachment.name)
  }
  async function press() {
    setLoading(true)
    // Failures end here, a failed check included, so the next line still runs and the button can
    // be pressed for another try.
    await load().catch(error => shown.current && toastFailure(error))
    setLoading(false)
  }

  const Icon = kind === 'video' ? Video : File
  return (
    <div className="attachment">
      {url ? (
        <div className="attachment-video">
          <VideoPlayer src={url} label={name || '视频'} />
        </div>
      ) : (
        <Button variant="outline" size="sm" busy={loading} onClick={press}>
          <Icon className="icon" />
          {loading ? '正在读取...' : kind === 'video' ? '加载视频' : '下载文件'}
        </Button>
      )}
      <span>
        {name} <small className="small quiet">{formatBytes(bytes)}</small>
      </span>
    </div>
  )
}
