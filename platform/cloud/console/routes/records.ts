import type { PlainRecord } from '#common/checks.ts'
import { checkVersion, type Route } from '../../core/route.ts'
import { type On, pageOf } from '../console-route.ts'
import type { Files } from '../store/files.ts'
import { inOrder, kinds, recordView } from '../store/kinds.ts'
import type { Row } from '../store/records.ts'

const matching = (q: string | null) => (row: Row) => !q || row.name.toLowerCase().includes(q.toLowerCase())

/** Every kind of record in the same way; what sets one apart stands in the table of kinds. */
export const recordRoutes = (on: On, files: Files): Route[] => [
  on('GET', '/records/<kind>', (desk, { params, query }) => {
    const { records } = desk
    const space = query.get('space_id')
    const rows = inOrder(desk, params.kind)
      .filter(matching(query.get('q')))
      .filter(({ data }) => !space || data.space_id === space)
    const { items, total } = pageOf(rows, query)
    return { items: items.map(row => recordView(records, row)), total }
  }),
  on('GET', '/records/<kind>/<id>', ({ records }, { params }) =>
    recordView(records, records.get(params.kind, params.id)),
  ),
  on(
    'POST',
    '/records/<kind>',
    ({ records, userId }, { params, body }) => {
      const { check, keeps, made, status } = kinds[params.kind] ?? {}
      const data = body.data as PlainRecord
      check?.(records, data)
      const row = records.add(params.kind, String(body.name), keeps?.(data) ?? data, { owner: userId, status })
      made?.(records, row, data)
      return recordView(records, row)
    },
    { create: true },
  ),
  on('PUT', '/records/<kind>/<id>', ({ records }, { params, body }) => {
    const row = records.get(params.kind, params.id)
    const { name = row.name, data = row.data } = body as Partial<Pick<Row, 'name' | 'data'>>
    const { check, keeps } = kinds[row.kind] ?? {}
    check?.(records, data, row.id)
    return recordView(records, records.save(row, body.expected_version, { name, data: keeps?.(data, row) ?? data }))
  }),
  on('DELETE', '/records/<kind>/<id>', ({ workspace, records }, { params, query }) => {
    const row = records.get(params.kind, params.id)
    checkVersion(Number(query.get('version')), row.version)
    kinds[row.kind]?.goes?.(records, row, asset => files.remove(workspace, asset))
    records.remove(row)
  }),
]
