/*
 * Reads materials and their groups page by page and keeps track of the selected group. Groups are
 * read by the same hook as items, under a key of their own kind.
 */
import { useState } from 'react'
import type { GroupKind, Material, MaterialKind, MaterialScope } from '#common/console/materials.ts'
import { usePagedList } from '../shared/lists/use-paged-list.ts'
import { customerRequest, queryOf } from '../shared/requests/request.ts'

const PAGE = 100

type Which = { kind: MaterialKind | GroupKind; scope?: MaterialScope; groupId?: string; enabled?: boolean }

export const useMaterialList = ({ kind, scope = 'enterprise', groupId = '', enabled }: Which) =>
  usePagedList<Material>({
    key: ['records', 'materials', kind, scope, groupId],
    read: offset =>
      customerRequest('GET', `/materials/${kind}${queryOf({ scope, offset, limit: PAGE, group_id: groupId })}`),
    size: PAGE,
    enabled,
    retry: false,
  })

/** The groups of a scope with the one whose items are shown: the first, until another is chosen. */
export function useMaterialGroups(kind: GroupKind | undefined, scope: MaterialScope) {
  // Hooks can't be skipped, so a page without groups passes a kind that is never read, because
  // enabled is false.
  const list = useMaterialList({ kind: kind ?? 'tag_group', scope, enabled: kind !== undefined })
  const [groupId, choose] = useState('')
  const [seen, setSeen] = useState<readonly Material[] | null>(null)
  const isThere = kind !== undefined && !list.loading && !list.failure
  // Runs during rendering, once for each new rows array; without seen it would set state
  // endlessly. If the selected id is gone, the first group replaces it, or an empty text if there
  // are none.
  if (isThere && list.rows !== seen) {
    setSeen(list.rows)
    if (!list.rows.some(({ id }) => id === groupId)) choose(list.rows[0]?.id ?? '')
  }
  return {
    list,
    groupId,
    choose,
    /** Nobody knows yet which group is shown. */
    pending: kind !== undefined && list.loading,
  }
}
