import { useQuery } from '@tanstack/react-query'
import { Button } from '#ui/kit/parts/index.ts'
import { consoleKey } from './requests/catalog.ts'
import { customerRequest, queryOf } from './requests/request.ts'

/** The requests that list an account's cards; each feature offers other types of cards. */
type CardCatalogPath =
  | '/automations/card-catalog'
  | '/channel-cards'
  | '/outreach/card-catalog'
  | '/smart-cards/card-catalog'
  | '/staff-card-catalog'
  | '/task-message-card-catalog'
  | '/task-note-catalog'

type CardCatalogSource = {
  path: CardCatalogPath
  /** The query key's group. */
  group: string
  channelId: string
  type: string
  /** The path has only one type of cards, so the type isn't sent. */
  oneType?: boolean
  enabled?: boolean
}

/** Fetches the cards of one type that exist on a platform account. */
export const useCardCatalog = ({ path, group, channelId, type, oneType, enabled = true }: CardCatalogSource) =>
  useQuery({
    queryKey: consoleKey(group, channelId, type),
    queryFn: () =>
      customerRequest('GET', `${path}${queryOf({ channel_id: channelId, type: oneType ? undefined : type })}`),
    enabled: enabled && channelId !== '' && type !== '',
    retry: false,
  })

type CardCatalogNoticeProps = {
  catalog: ReturnType<typeof useCardCatalog>
  loading: string
  unconfigured: string
  /** Left out if the caller's own list says that it is empty. */
  empty?: string
}

/** Explains why there are no cards to choose from; null if there are some. */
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
