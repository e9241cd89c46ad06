/*
 * Describes the requests that search, edit, share and export customers. Edits are possible through
 * the customer's own path or through a conversation's, and both paths share one rule object, so a
 * change to it affects both. Searches and exports use the same filter. Shares and exports need an
 * idempotency key when they are created; edits name the version they are based on instead.
 */
import type { HistoryPage } from '../../../console/conversations.ts'
import type {
  Customer,
  CustomerColumns,
  CustomerPage,
  CustomerResources,
  CustomerShare,
  ExportFile,
  ExportTask,
} from '../../../console/customers.ts'
import type { RecordPage } from '../../../console/records.ts'
import { trusted } from '../../answers/shapes.ts'
import { exactly, flag, like, list, recordOf, text } from '../../request-checks.ts'
import { bare } from '../../request-rows.ts'
import {
  both,
  type ConsoleRows,
  change,
  customerFilter,
  either,
  id,
  idList,
  integer,
  once,
  paging,
  pagingNumbers,
  parameters,
  validCustomerFilter,
} from './forms.ts'

const customer = { answer: trusted<Customer>() }
const columns = { answer: trusted<CustomerColumns>() }
const share = { answer: trusted<CustomerShare>() }

/**
 * The version must be at least 1, whereas the column settings also accept 0.
 */
const block = { body: exactly({ is_blocked: flag, expected_version: integer(1) }), ...customer }
/**
 * Changes one field per request: `{ phone: ['1', '2'] }` passes, while `{ phone: '1', name: '2' }`
 * is refused. A value is a text or a list of up to 100 texts.
 */
const fields = {
  ...change(
    exactly({
      expected_version: integer(1),
      fields: both(recordOf(either(text(0, 2000), list(text(0, 2000), 0, 100)), 1), value => {
        // The cast holds because `both` stops at the first check that fails, so this one sees only
        // values that passed `recordOf`. The name must begin with a lowercase letter, so `Phone`
        // is refused.
        const [name, ...more] = Object.keys(value as object)
        return more.length === 0 && like(/^[a-z][a-z0-9_]{0,79}$/)(name)
      }),
    }),
  ),
  ...customer,
}
/**
 * An empty list passes, but one that names the same tag twice doesn't.
 */
const tags = { ...change(exactly({ expected_version: integer(1), tag_ids: idList(0, 100) })), ...customer }

/** Customers: search, edit, export, and shared histories. */
export const customers = {
  'GET /customer-resources': { ...bare, answer: trusted<CustomerResources>() },
  'GET /customer-columns': { ...bare, ...columns },
  'PUT /customer-columns': {
    ...change(
      exactly({
        expected_version: integer(0),
        items: list(
          exactly({ key: both(text(0, 90), like(/^[a-z][a-z0-9_]*(?::[a-z0-9_]+)?$/)), visible: flag }),
          3,
          1000,
        ),
      }),
    ),
    ...columns,
  },
  'POST /customers/search': {
    ...change(exactly({ ...customerFilter, ...pagingNumbers })),
    answer: trusted<CustomerPage>(),
  },

  'PUT /customers/<id>/block': block,
  'PUT /conversations/<id>/customer-block': block,
  'PUT /customers/<id>/fields': fields,
  'PUT /conversations/<id>/customer-fields': fields,
  'PUT /customers/<id>/tags': tags,
  'PUT /conversations/<id>/customer-tags': tags,

  'GET /customers/<id>/history': {
    ...parameters({ before_id: id, conversation_id: id, limit: paging.limit }),
    answer: trusted<HistoryPage>(),
  },
  'POST /customers/<id>/shares': { ...once(exactly({})), ...share },
  'GET /customers/<id>/shares/requests/<key>': { ...bare, ...share },
  'DELETE /customers/<id>/shares/<id>': bare,

  'GET /customer-exports': { ...parameters(paging), answer: trusted<RecordPage<ExportTask>>() },
  'POST /customer-exports': {
    ...once(exactly({ filters: validCustomerFilter, columns: list(text(0, 100), 1, 100) })),
    answer: trusted<ExportTask>(),
  },
  'GET /customer-exports/<id>/download': { ...bare, answer: trusted<ExportFile>() },
} as const satisfies ConsoleRows
