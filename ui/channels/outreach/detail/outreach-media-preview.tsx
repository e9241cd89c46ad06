import { AssetImage } from '#ui/console/shared/files/asset-image.tsx'
import { consoleKey } from '#ui/console/shared/requests/catalog.ts'

/** A picture or film of a task. */
export const OutreachMediaPreview = ({ id }: { id: string }) => (
  <AssetImage
    queryKey={consoleKey('outreach-media', id)}
    path={`/outreach/media/${id}`}
    loading="加载素材…"
    captioned
  />
)
