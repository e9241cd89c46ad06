import { useQuery } from '@tanstack/react-query'
import { Button } from '#ui/kit/parts/index.ts'
import { consoleKey } from './requests/catalog.ts'
import { customerRequest, queryOf } from './requests/request.ts'

/** Where the cloud tells an account's cards; each subject offers other types. */
type CardCatalogPath =
  | '/automations/card-catalog'
  | '/channel-cards'
  | '/outreach/card-catalog'
  | '/smart-cards/card-catalog'
  | '/staff-card-catalog'
  | '/task-message-card-catalog'
  | '/task-note-catalog'

export type CardCatalogSource = {
  path: CardCatalogPath
  /** The name of its queries. */
  group: string
  channelId: string
  type: string
  /** The path knows only one type, and isn't told. */
  oneType?: boolean
  enabled?: boolean
}

/** The cards of one type that exist on an account of a platform. */
export const useCardCatalog = ({ path, group, channelId, type, oneType, enabled = true }: CardCatalogSource) =>
  useQuery({
    queryKey: consoleKey(group, channelId, type),
    queryFn: () =>
      customerRequest('GET', `${path}${queryOf({ channel_id: channelId, type: oneType ? undefined : type })}`),
    enabled: enabled && channelId !== '' && type !== '',
    retry: false,
  })

export type CardCatalogNoticeProps = {
  catalog: ReturnType<typeof useCardCatalog>
  loading: string
  unconfigured: string
  /** Where the caller doesn't say it in its own list. */
  empty?: string
}

/** Why there are no cards to choose from; nothing when there are. */
export function CardCatalogNotice({ catalog, loading, unconfigured, empty }: CardCatalogNoticeProps) {
  const { data, error, isFetching, refetch } = catalog
  if (!data && error && !isFetching)
    return (
      <p className="beside small trouble" role="alert">
        {error.message}
        <Button variant="link" className="small" onClick={() => void refetch()}>
          重试
        </Button>
      </p>
    )
  const text = !data ? loading : data.configured === false ? unconfigured : data.items.length === 0 ? empty : ''
  return text ? (
    <p className="small quiet" role="status">
      {text}
    </p>
  ) : null
}
