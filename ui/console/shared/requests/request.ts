import type { CallerOf } from '#common/cloud/contract.ts'
import { type CloudError, type CloudRequest, isCloudError } from '#common/cloud/exchange.ts'
import type { ConsoleRequests } from '#common/cloud/policies/private-customer-policy.ts'
import type { CloudMethod } from '#common/cloud/request-rows.ts'
import { consoleRoot } from '#common/console/access.ts'
import type { ConsoleRecord, RecordKind, RecordPage } from '#common/console/records.ts'
import { statusOf } from '#common/failure.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'

/** Every call of the console goes through here, carrying the enterprise that the user works in. */

/** The cloud refused the request, or nobody knows what became of it: `status` is 0 where none came. */
export class CustomerRequestError extends Error {
  readonly status: number
  /** Set where the trouble was with the sign-in. */
  readonly code: string | undefined
  constructor(message: string, status: number, code?: string) {
    super(message)
    this.name = 'CustomerRequestError'
    this.status = status
    this.code = code
  }
}

const bound = { user: '', workspace: '' }

export function bindUser(id: string): void {
  if (id === bound.user) return
  bound.user = id
  bound.workspace = ''
}
let isFollowing = false
/**
 * Ends the binding with the session, also while another screen is shown: what the console has begun for one account must
 * not go on as the next.
 */
export function followSession(): void {
  if (isFollowing) return
  isFollowing = true
  getDesktopBridge().onSessionChanged(({ user }) => bindUser(user?.id ?? ''))
}
export function bindWorkspace(user: string, workspace: string): void {
  Object.assign(bound, { user, workspace })
}
/** Taken before a flow's first wait and compared after each: another one means that the answer is of no use. */
export const workspaceScopeKey = (): string => `${bound.user}:${bound.workspace}`

export const boundWorkspace = (): string => bound.workspace

export const newRequestKey = (): string => crypto.randomUUID()

const withoutWorkspace = ['/capabilities', '/workspaces']

export type ConsoleCall = CallerOf<ConsoleRequests>

/** Calls the cloud with a request of the console; its path is the one below the console's root. */
export const customerRequest = (async (
  method: CloudMethod,
  path: string,
  body?: unknown,
  idempotencyKey?: string,
): Promise<unknown> => {
  const request: CloudRequest = {
    method,
    path: `${consoleRoot}${path}`,
    ...(bound.workspace && !withoutWorkspace.includes(path) && { workspaceId: bound.workspace }),
    ...(body !== undefined && { body }),
    ...(idempotencyKey && { idempotencyKey }),
  }
  const answer = await getDesktopBridge().privateCustomerRequest(request)
  if (!isCloudError(answer)) return answer
  const { message, status, code } = answer.cloudError
  throw new CustomerRequestError(message, status || 0, code)
}) as ConsoleCall

/** In the order given; what is empty stays away. A name copied from a sheet brings tabs along: they are blanks here. */
export function queryOf(fields: Record<string, string | number | undefined>): '' | `?${string}` {
  const parts = Object.entries(fields)
    .map(([name, value = '']) => [name, `${value}`.replace(/\p{Cc}/gu, ' ')] as const)
    .filter(([, value]) => value !== '')
  return parts.length ? `?${parts.map(([name, value]) => `${name}=${encodeURIComponent(value)}`).join('&')}` : ''
}

export const listRecords = <Row = ConsoleRecord>(
  kind: RecordKind,
  q = '',
  offset = 0,
  spaceId = '',
  limit = 100,
): Promise<RecordPage<Row>> =>
  customerRequest('GET', `/records/${kind}${queryOf({ limit, offset, q, space_id: spaceId })}`) as Promise<
    RecordPage<Row>
  >

export const readRecord = <Data extends object>(kind: RecordKind, id: string) =>
  customerRequest('GET', `/records/${kind}/${id}`) as Promise<ConsoleRecord<Data>>

/** The cloud counts these by itself. */
const counted = ['usage_count']

/** Whether a stored record holds what was sent; the order of the fields says nothing. */
export function holds(stored: unknown, sent: unknown): boolean {
  if (typeof sent !== 'object' || sent === null) return stored === sent
  if (typeof stored !== 'object' || stored === null || Array.isArray(stored) !== Array.isArray(sent)) return false
  if (Array.isArray(sent) && sent.length !== (stored as unknown[]).length) return false
  return Object.entries(sent).every(
    ([name, value]) =>
      value === undefined || counted.includes(name) || holds((stored as Record<string, unknown>)[name], value),
  )
}

/**
 * A new record is made once, however often its key is sent. A change names the version that it was based on; what is then
 * told to be out of date may be so by its own first arrival, whose answer was lost, so the record is read.
 */
export async function saveRecord<Data extends object>(
  kind: RecordKind,
  name: string,
  data: Data,
  existing?: Pick<ConsoleRecord, 'id' | 'version'>,
  key = newRequestKey(),
): Promise<ConsoleRecord<Data>> {
  // The stored record holds the data that were sent.
  type Stored = ConsoleRecord<Data>
  if (!existing) return (await customerRequest('POST', `/records/${kind}`, { name, data }, key)) as Stored
  const body = { name, data, expected_version: existing.version }
  try {
    return (await customerRequest('PUT', `/records/${kind}/${existing.id}`, body)) as Stored
  } catch (error) {
    if (!(error instanceof CustomerRequestError && error.status === 409)) throw error
    const stored = await readRecord<Data>(kind, existing.id).catch(() => null)
    if (stored && holds({ name: stored.name, data: stored.data }, { name, data })) return stored
    throw error
  }
}

type Content<Data> = Pick<ConsoleRecord<Data>, 'name' | 'data'>

/** A change that goes on top of a colleague's newer one: `merge` says what is stored then, or null for a refusal. */
export async function saveMerged<Data extends object>(
  kind: RecordKind,
  { name, data }: Content<Data>,
  existing: Pick<ConsoleRecord, 'id' | 'version'>,
  merge: (stored: ConsoleRecord<Data>) => Content<Data> | null,
): Promise<ConsoleRecord<Data>> {
  try {
    return await saveRecord(kind, name, data, existing)
  } catch (error) {
    if (!(error instanceof CustomerRequestError && error.status === 409)) throw error
    const stored = await readRecord<Data>(kind, existing.id).catch(() => null)
    // A refusal that isn't about the version would come again for ever.
    const next = stored && stored.version !== existing.version ? merge(stored) : null
    if (!stored || !next) throw error
    return saveMerged(kind, next, stored, merge)
  }
}

const deleted = new Set<string>()
/** Whether an answer tells of a record that was deleted from this window. */
export const isDeleted = (answer: unknown): boolean =>
  typeof answer === 'object' && answer !== null && 'id' in answer && deleted.has(String(answer.id))

export async function deleteRecord(
  kind: RecordKind,
  { id, version }: Pick<ConsoleRecord, 'id' | 'version'>,
): Promise<void> {
  await customerRequest('DELETE', `/records/${kind}/${id}?version=${version}`)
  deleted.add(id)
}

/** Which failures leave a write's outcome open. Each writer names its rule. */
export type OutcomeRule = 'standard' | 'with time-out' | 'cloud-only' | 'upload' | 'with conflict'

const uploadRefusals = [400, 403, 404, 409, 413, 422]

const isOpen = (status: number) => status === 0 || status >= 500

const unclear: Record<OutcomeRule, (status: number, answered: boolean) => boolean> = {
  standard: (status, answered) => !answered || isOpen(status),
  'with time-out': (status, answered) => !answered || isOpen(status) || status === 408,
  'cloud-only': (status, answered) => answered && isOpen(status),
  upload: (status, answered) => !answered || !uploadRefusals.includes(status),
  'with conflict': (status, answered) => !answered || isOpen(status) || status === 409,
}

/** `error` as it was thrown: only the cloud's own refusals are `CustomerRequestError`s. */
export function isUnclear(rule: OutcomeRule, error: unknown): boolean {
  const answered = error instanceof CustomerRequestError
  return unclear[rule](answered ? error.status : 0, answered)
}

/** The cloud has a newer version, or none any more: whoever is told so wants to see that. */
export const isOutdated = (failure: unknown): boolean => [404, 409].includes(statusOf(failure))

/**
 * For `retry` of a read whose failure takes much from the screen, or that nothing else repeats: what found no answer is
 * asked for once more. After a pause the first requests often meet connections that have ended meanwhile.
 */
export const onceMore = (failures: number, error: Error): boolean => failures === 0 && isUnclear('standard', error)

/** Nobody was let in, or nobody was heard: that says nothing about what the same request did the first time. */
const notHeard = [401, 429]

export const settlesBy =
  (rule: OutcomeRule) =>
  ({ status }: Pick<CloudError, 'status'>, resent: boolean, cause: unknown) =>
    isUnclear(rule, cause) || (resent && notHeard.includes(status)) ? 'unclear' : 'refused'
