/*
 * Accepts reads and writes of console records whose kind is part of the path, so one row can serve
 * several kinds. Creating goes through `once` and sends a name with its data, updating goes
 * through `change` with the expected version in the body, and deleting names the version in the
 * query.
 */
import type { ConsoleRecord, RecordPage } from '../../../console/records.ts'
import { trusted } from '../../answers/shapes.ts'
import { anything, exactly, type Guard, recordOf } from '../../request-checks.ts'
import { bare } from '../../request-rows.ts'
import { type ConsoleRows, change, id, integer, named, once, paging, parameters, search } from './forms.ts'

/** The members depend on the kind of record. The cloud validates them. */
const recordData: Guard<object> = recordOf(anything, Number.POSITIVE_INFINITY)
/** Only the version is checked here. */
const recordChange = (value: unknown): value is { name: string; data: object; expected_version: number } =>
  typeof value === 'object' && integer(1)((value as { expected_version?: unknown } | null)?.expected_version)

/**
 * Reading, creating and updating a record share this answer.
 */
const record = { answer: trusted<ConsoleRecord>() }
/**
 * Both lists answer with this page, though one of them also takes a `space_id`.
 */
const page = { answer: trusted<RecordPage>() }

/** Generic access to records of all kinds. */
export const records = {
  'GET /records/knowledge_document': { ...parameters({ ...search, ...paging, space_id: id }), ...page },
  'GET /records/<listed-record-kind>': { ...parameters({ ...search, ...paging }), ...page },
  'GET /records/<record-kind>/<id>': { ...bare, ...record },
  'POST /records/<record-kind>': { ...once(exactly({ name: named(160), data: recordData })), ...record },
  'PUT /records/<record-kind>/<id>': { ...change(recordChange), ...record },
  'DELETE /records/<record-kind>/<id>?version=<version-number>': bare,
} as const satisfies ConsoleRows
