/*
 * Shows a picture of a conversation through `AssetImage`, with both ids in the cache key and in
 * the path. `format` is spread last, so its fields win over props of the same name.
 */
import { AssetImage } from '../files/asset-image.tsx'
import { consoleKey } from '../requests/catalog.ts'

export type ImageFormat = { alt?: string; width?: number; height?: number }

export type MessageImageProps = { conversationId: string; assetId: string; format?: ImageFormat }

/** A picture that was sent in a conversation. */
export const MessageImage = ({ conversationId, assetId, format }: MessageImageProps) => (
  <AssetImage
    queryKey={consoleKey('conversation-image', conversationId, assetId)}
    path={`/conversations/${conversationId}/images/${assetId}`}
    failure="图片暂时无法显示 "
    {...format}
  />
)
