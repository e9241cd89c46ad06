import { searchedText } from '#common/checks.ts'
import type { CallerOf } from '#common/cloud/contract.ts'
import { BODY_TOO_LARGE, type CloudError, type CloudRequest, isCloudError } from '#common/cloud/exchange.ts'
import type { ConsoleRequests } from '#common/cloud/policies/private-customer-policy.ts'
import type { CloudMethod } from '#common/cloud/request-rows.ts'
import { consoleRoot } from '#common/console/access.ts'
import type { ConsoleRecord, RecordKind, RecordPage } from '#common/console/records.ts'
import { messageOf, statusOf, withoutTransportPrefix } from '#common/failure.ts'
import { settlementBy, usualSettling } from '#common/send-once.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'

/** All requests of the console are sent from here, with the id of the open enterprise. */

/** An error answer to a request. A lost connection has status 503. */
export class CustomerRequestError extends Error {
  readonly status: number
  /** Set for errors of the sign-in. */
  readonly code: string | undefined
  constructor(message: string, status: number, code?: string) {
    super(message)
    this.name = 'CustomerRequestError'
    this.status = status
    this.code = code
  }
}

const bound = { user: '', workspace: '' }

/** The bodies of writes that are under way or whose answers were lost, by idempotency key or else by path. */
const openWrites = new Map<string, unknown>()

/** What may have been stored although no answer says so. Read it before the next sign-in. */
export const openBodies = (): readonly unknown[] => [...openWrites.values()]

export function bindUser(id: string): void {
  if (id === bound.user) return
  if (id) openWrites.clear()
  bound.user = id
  bound.workspace = ''
}
let isFollowing = false
/**
 * Unbinds the enterprise when the session ends, also while another screen is shown: work of one account must not
 * continue as the next one.
 */
export function followSession(): void {
  if (isFollowing) return
  isFollowing = true
  getDesktopBridge().onSessionChanged(({ user }) => bindUser(user?.id ?? ''))
}
export function bindWorkspace(user: string, workspace: string): void {
  Object.assign(bound, { user, workspace })
}
/** Identifies account and enterprise. Compare it before and after a wait: if it has changed, the answer is useless. */
export const workspaceScopeKey = (): string => `${bound.user}:${bound.workspace}`

/** The signed-in user; empty as soon as the session has ended. */
export const boundUser = (): string => bound.user
export const boundWorkspace = (): string => bound.workspace

export const newRequestKey = (): string => crypto.randomUUID()

const withoutWorkspace = ['/capabilities', '/workspaces']

export type ConsoleCall = CallerOf<ConsoleRequests>

async function send(
  workspace: string,
  method: CloudMethod,
  path: string,
  body?: unknown,
  idempotencyKey?: string,
): Promise<unknown> {
  const request: CloudRequest = {
    method,
    path: `${consoleRoot}${path}`,
    ...(workspace && !withoutWorkspace.includes(path) && { workspaceId: workspace }),
    ...(body !== undefined && { body }),
    ...(idempotencyKey && { idempotencyKey }),
  }
  if (method === 'GET' || body === undefined) return answerTo(request)
  const write = idempotencyKey ?? path
  openWrites.set(write, body)
  try {
    const answer = await answerTo(request)
    openWrites.delete(write)
    return answer
  } catch (error) {
    if (settlementBy(usualSettling, error) === 'refused') openWrites.delete(write)
    throw error
  }
}

type Call = [method: CloudMethod, path: string, body?: unknown, idempotencyKey?: string]

/** Sends a request of the console; `path` is relative to the console's root. */
export const customerRequest = ((...call: Call) => send(bound.workspace, ...call)) as ConsoleCall

/** The same for the enterprise that is open now, also after another one was opened. */
export function requestsOfThisWorkspace(): ConsoleCall {
  const { workspace } = bound
  return ((...call: Call) => send(workspace, ...call)) as ConsoleCall
}

async function answerTo(request: CloudRequest): Promise<unknown> {
  const answer = await getDesktopBridge()
    .privateCustomerRequest(request)
    .catch((error: unknown) => {
      // The console's screens show an error's message as it is.
      if (error instanceof Error) error.message = withoutTransportPrefix(error.message)
      // As the cloud would refuse it: what was never sent has no unclear outcome, and its form can be shortened.
      throw messageOf(error) === BODY_TOO_LARGE ? new CustomerRequestError(BODY_TOO_LARGE, 413) : error
    })
  if (!isCloudError(answer)) return answer
  const { message, status, code } = answer.cloudError
  throw new CustomerRequestError(message, status || 0, code)
}

/** Builds a query string in the given order, without empty values. */
export function queryOf(fields: Record<string, string | number | undefined>): '' | `?${string}` {
  const parts = Object.entries(fields)
    .map(([name, value = '']) => [name, searchedText(`${value}`)] as const)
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

/** Counters that the cloud updates by itself. */
const counted = ['usage_count']

/** Whether a stored record contains what was sent, regardless of the order of its properties. */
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
 * Creates a record, deduplicated by its idempotency key, or updates `existing`. An update names the version that it is
 * based on. If it is refused as outdated, its own first attempt may have been stored while the answer got lost, so the
 * record is compared.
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

/**
 * Updates a record that a colleague may have changed: `merge` returns what to store on top of the newer version, or
 * null for a conflict.
 */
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
    // If the version hasn't changed, the refusal has another reason and a retry would loop forever.
    const next = stored && stored.version !== existing.version ? merge(stored) : null
    if (!stored || !next) throw error
    return saveMerged(kind, next, stored, merge)
  }
}

const deleted = new Set<string>()
/** Whether the answer is a record that was deleted from this window. */
export const isDeleted = (answer: unknown): boolean =>
  typeof answer === 'object' && answer !== null && 'id' in answer && deleted.has(String(answer.id))

export async function deleteRecord(
  kind: RecordKind,
  { id, version }: Pick<ConsoleRecord, 'id' | 'version'>,
): Promise<void> {
  await customerRequest('DELETE', `/records/${kind}/${id}?version=${version}`)
  deleted.add(id)
}

/** How a writer decides which failures leave the outcome of a write unclear. */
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

/** Pass `error` as it was thrown: what isn't a `CustomerRequestError` has no status to go by. */
export function isUnclear(rule: OutcomeRule, error: unknown): boolean {
  const answered = error instanceof CustomerRequestError
  return unclear[rule](answered ? error.status : 0, answered)
}

/** The record has a newer version or was deleted, so the screen should be refreshed. */
export const isOutdated = (failure: unknown): boolean => [404, 409].includes(statusOf(failure))

/**
 * For `retry` of important queries: retries once if no answer came. After a pause the first requests often meet
 * connections that have been closed meanwhile.
 */
export const onceMore = (failures: number, error: Error): boolean => failures === 0 && isUnclear('standard', error)

/** Signed out or rate-limited: the request wasn't processed, which leaves open what its first attempt has done. */
const notHeard = [401, 429]

export const settlesBy =
  (rule: OutcomeRule) =>
  ({ status }: Pick<CloudError, 'status'>, resent: boolean, cause: unknown) =>
    isUnclear(rule, cause) || (resent && notHeard.includes(status)) ? 'unclear' : 'refused'
