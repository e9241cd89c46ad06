/*
 * Loads the automation flows in pages of 100 for the applied search text and status, and reports
 * whether a filter is on and which order revision the answer carried.
 */
import type { FlowPage, StoredFlow } from '#common/channels/flows/records.ts'
import { useFilter, usePagedList } from '#ui/console/shared/lists/use-paged-list.ts'
import { customerRequest } from '#ui/console/shared/requests/request.ts'

const PAGE = 100
/**
 * A status without an entry, such as `all`, adds no condition to the request.
 */
const enabledBy: Readonly<Record<string, string>> = { enabled: '&enabled=true', disabled: '&enabled=false' }

/** The list of flows with its filter, and the revision of the order in which it stands. */
export function useFlows() {
  const filter = useFilter({ q: '', status: 'all' })
  const { q, status } = filter.applied
  const list = usePagedList<StoredFlow, FlowPage>({
    key: ['automation', q, status],
    read: offset =>
      customerRequest(
        'GET',
        `/automations?q=${encodeURIComponent(q)}&offset=${offset}&limit=${PAGE}${enabledBy[status] ?? ''}`,
      ),
    size: PAGE,
  })
  return { filter, list, isFiltered: q !== '' || status !== 'all', revision: list.answer?.order_revision ?? 0 }
}
