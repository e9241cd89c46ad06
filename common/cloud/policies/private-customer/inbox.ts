import { type Conversation, controlActions } from '../../../console/conversations.ts'
import type { Customer, CustomerColumns, CustomerPage, ExportTask } from '../../../console/customers.ts'
import type { ConsoleRecord } from '../../../console/records.ts'
import { bare } from '../../allow-list/rows.ts'
import {
  anything,
  exactly,
  flag,
  type Guard,
  like,
  list,
  oneOf,
  recordOf,
  text,
  whole,
} from '../../allow-list/rules.ts'
import { trusted } from '../../answers/shapes.ts'
import {
  base64,
  both,
  type ConsoleRows,
  change,
  customerFilter,
  either,
  encoded,
  fileName,
  id,
  idList,
  integer,
  named,
  once,
  optionalId,
  pagingNumbers,
  validCustomerFilter,
  version,
} from './forms.ts'

const sized = (filename: ReturnType<typeof fileName>, most: number) =>
  exactly({ filename, content_base64: base64(most) })

const readCustomer = trusted<Customer>()
const block = { body: exactly({ is_blocked: flag, expected_version: integer(1) }), answer: readCustomer }
const fields = {
  ...change(
    exactly({
      expected_version: integer(1),
      fields: both(recordOf(either(text(0, 2000), list(text(0, 2000), 0, 100)), 1), value => {
        const [name, ...more] = Object.keys(value as object)
        return more.length === 0 && like(/^[a-z][a-z0-9_]{0,79}$/)(name)
      }),
    }),
  ),
  answer: readCustomer,
}
const tags = { ...change(exactly({ expected_version: integer(1), tag_ids: idList(0, 100) })), answer: readCustomer }

const document = exactly({
  filename: fileName('pptx?', 'pdf', 'txt', 'docx?', 'xlsx?', 'csv', 'zip', 'rar', 'gz'),
  media_type: oneOf('file'),
  content_base64: base64(encoded['20 MiB']),
})
const film = exactly({
  filename: fileName('mp4'),
  media_type: oneOf('video'),
  content_base64: base64(encoded['20 MiB']),
})
const upload = exactly({ asset_id: id, expected_version: integer(1) })

/** Each kind of record has members of its own, and the cloud judges them. */
const recordData: Guard<object> = recordOf(anything, Number.POSITIVE_INFINITY)
/** Only the version is examined. */
const recordChange = (value: unknown): value is { name: string; data: object; expected_version: number } =>
  typeof value === 'object' && integer(1)((value as { expected_version?: unknown } | null)?.expected_version)
const readRecord = trusted<ConsoleRecord>()
const readUpload = trusted<{ id: string }>()

/** Records in general, conversations and their customers. */
export const inbox = {
  'POST /records/<record-kind>': { ...once(exactly({ name: named(160), data: recordData })), answer: readRecord },
  'PUT /records/<record-kind>/<id>': { ...change(recordChange), answer: readRecord },
  'DELETE /records/<record-kind>/<id>?version=<version-number>': bare,

  'PUT /customers/<id>/block': block,
  'PUT /conversations/<id>/customer-block': block,
  'PUT /customers/<id>/fields': fields,
  'PUT /conversations/<id>/customer-fields': fields,
  'PUT /customers/<id>/tags': tags,
  'PUT /conversations/<id>/customer-tags': tags,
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
    answer: trusted<CustomerColumns>(),
  },
  'POST /customers/search': {
    ...change(exactly({ ...customerFilter, ...pagingNumbers })),
    answer: trusted<CustomerPage>(),
  },
  'POST /customer-exports': {
    ...once(exactly({ filters: validCustomerFilter, columns: list(text(0, 100), 1, 100) })),
    answer: trusted<ExportTask>(),
  },

  'PUT /conversations/<id>/control': {
    ...change(
      exactly(
        { expected_version: version, action: oneOf(...controlActions) },
        { staff_id: optionalId, member_id: optionalId },
      ),
    ),
    answer: trusted<Conversation>(),
  },
  'POST /conversations/<id>/messages': once(exactly({ expected_version: version, text: named(3000) })),
  'POST /conversations/<id>/quick-reply': once(
    exactly({ expected_version: version, reply_id: id, reply_version: whole(1) }),
  ),
  'POST /conversations/<id>/image-uploads': {
    ...once(sized(fileName('png', 'jpe?g', 'gif'), encoded['10 MiB'])),
    answer: readUpload,
  },
  'POST /conversations/<id>/image-messages': once(upload),
  'POST /conversations/<id>/attachment-uploads': { ...once(either(film, document)), answer: readUpload },
  'POST /conversations/<id>/attachment-messages': once(upload),
} as const satisfies ConsoleRows
