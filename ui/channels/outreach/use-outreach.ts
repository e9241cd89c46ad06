/*
 * Reads what the outreach pages show: the resources for the forms and the paged lists of plans or
 * tasks. Filter and page size are part of both the list's key and its request, so they must stay
 * in step.
 */
import { useQuery } from '@tanstack/react-query'
import type { OutreachKind, OutreachPageAnswer, OutreachRecord } from '#common/channels/outreach.ts'
import { usePageSize } from '#ui/console/shared/lists/record-table.tsx'
import { usePagedList } from '#ui/console/shared/lists/use-paged-list.ts'
import { consoleKey } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest } from '#ui/console/shared/requests/request.ts'

/**
 * An empty text means that the field doesn't narrow the list.
 */
export const noOutreachFilter = { q: '', plan_type: '', channel_id: '', status: '' }

/** What plans and tasks are made of. */
export const useOutreachResources = () =>
  useQuery({
    queryKey: consoleKey('outreach', 'resources'),
    // A failed reading is reported at once instead of being repeated in the background.
    queryFn: () => customerRequest('GET', '/outreach/resources'),
    retry: false,
  })

export function useOutreachList(kind: OutreachKind, filter = noOutreachFilter) {
  const [size, setSize] = usePageSize()
  const { q, plan_type, channel_id, status } = filter
  // The search is free text and must be encoded: `a&b` would otherwise end the value after `a`.
  const words = `q=${encodeURIComponent(q)}&plan_type=${plan_type}&channel_id=${channel_id}&status=${status}`
  const list = usePagedList<OutreachRecord, OutreachPageAnswer>({
    key: ['outreach', kind, filter, size],
    read: offset => customerRequest('GET', `/outreach/${kind}?${words}&offset=${offset}&limit=${size}`),
    size,
  })
  return { list, onSize: setSize }
}
