import { AssetImage } from '../files/asset-image.tsx'

export type ImageFormat = { alt?: string; width?: number; height?: number }

export type MessageImageProps = { conversationId: string; assetId: string; format?: ImageFormat }

/** A picture that was sent in a conversation. */
export const MessageImage = ({ conversationId, assetId, format }: MessageImageProps) => (
  <AssetImage
    queryKey={['private-customer', 'conversation-image', conversationId, assetId]}
    path={`/conversations/${conversationId}/images/${assetId}`}
    failure="图片暂时无法显示 "
    {...format}
  />
)
