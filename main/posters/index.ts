/*
 * Runs poster actions by name: `execute` checks the arguments, opens a scope for the account
 * signed in at that moment, and calls the matching entry of `actions`, through a queue if the
 * action has one. Orders, receipts, plan bindings and the saved workspace share one folder per
 * account, while pictures come from the sources in the options. The scope is tested again when a
 * queued action gets its turn, because the account can change during the wait. A caller that names
 * an `owner` gets its plans tied to its conversation and its answers stripped of private fields.
 */
import { join } from 'node:path'
import type { SessionScope, SnapshotSource } from '#common/account.ts'
import type { SaveOutcome } from '#common/bridge/index.ts'
import { isId, isKey, isRecord, type PlainRecord } from '#common/checks.ts'
import { codeOf, Failure } from '#common/failure.ts'
import { serialQueue } from '#common/queues.ts'
import type { CloudClient } from '../cloud/index.ts'
import type { GeneratedDownloads } from '../media/downloads.ts'
import { sha256 } from '../sha256.ts'
import { createOrders } from './orders.ts'
import { createPictures, type PictureSources } from './pictures.ts'
import { createPlanBindings } from './plan-bindings.ts'
import { createReceipts } from './receipts.ts'
import { checkSendable, openScope, type PosterContext, type Scope } from './scope.ts'
import { createWorkspaceFile } from './workspace-file.ts'

export type { PosterContext } from './scope.ts'

export type PosterServiceOptions = PictureSources & {
  /** Contains one folder per account. */
  root: string
  snapshot: SnapshotSource
  request: CloudClient['request']
  downloads: Pick<GeneratedDownloads, 'save'>
  exportFile(input: { name: unknown; dataUrl: unknown }, expected: SessionScope): Promise<SaveOutcome>
  warn?(message: string, error: unknown): void
}

/**
 * `args` is known to be a record and no more, so an action has to check the values that it uses.
 */
type Action = (scope: Scope, args: PlainRecord) => unknown

const unavailable = {
  enabled: false,
  reason: 'service_unavailable',
  user_note: '海报生成服务暂不可用，可以先整理需求和素材；请稍后再检查。',
  retry_automatically: false,
}

/**
 * Ids become part of request paths, so a value such as `../../etc` must fail here, before a path
 * is built.
 */
function idOf(value: unknown): string {
  if (!isId(value)) throw new Failure('海报编号无效')
  return value
}
function keyOf(value: unknown): string {
  if (!isKey(value)) throw new Failure('海报请求标识无效')
  return value
}

/**
 * True for a code that starts with `AUTH_`, and for the status 401 or 403 even without such a
 * code.
 */
const isSignInTrouble = (error: unknown) =>
  codeOf(error)?.startsWith('AUTH_') || (isRecord(error) && (error.status === 401 || error.status === 403))

/** The one way to posters, for the poster page, the agent and the articles. */
export function createPosterService(options: PosterServiceOptions) {
  const { root, downloads, exportFile, warn = console.warn } = options
  // The same account leads to the same folder after a restart, which is how earlier receipts and
  // plans are found again.
  const folderOf = (ownerId: string) => join(root, sha256(ownerId))
  const bindings = createPlanBindings(ownerId => join(folderOf(ownerId), 'plans'))
  const receipts = createReceipts(ownerId => join(folderOf(ownerId), 'requests'), warn)
  const orders = createOrders({ receipts, bindings })
  const pictures = createPictures(options)
  const workspace = createWorkspaceFile(folderOf)

  // Without an owner no binding is written, and `orders.generate` skips its check under the same
  // condition. The two must stay in step, or orders would fail for want of a record.
  const ownsPlan = ({ context }: Scope) => context.owner !== undefined

  const actions: Readonly<Record<string, Action>> = {
    async capabilities(scope) {
      try {
        return await scope.call('GET', '/v1/posters/capabilities')
      } catch (error) {
        // Trouble with the sign-in must reach the caller. Other failures, such as a 503, become an
        // ordinary answer that says the service is off.
        if (isSignInTrouble(error)) throw error
        return unavailable
      }
    },
    load: workspace.load,
    save: (scope, { state }) => workspace.save(scope, state),
    'remove-work': (scope, { project_id, asset_ids }) => workspace.removeWork(scope, project_id, asset_ids),

    async brand_assets(scope) {
      const answer: unknown = await scope.call('GET', '/v1/brand-assets')
      // An answer without a list counts as an empty library, and entries that aren't records are
      // dropped: `[row, null]` gives one item.
      const rows = isRecord(answer) && Array.isArray(answer.items) ? answer.items.filter(isRecord) : []
      return { items: rows.map(({ id, asset_id, name, category }) => ({ id, asset_id, name, category })) }
    },
    upload: pictures.upload,
    image: (scope, { asset_id }) => pictures.image(scope, idOf(asset_id)),

    async prepare(scope, { key: wanted, body }) {
      const key = keyOf(wanted)
      // Throws for a body that can't be sent, before the request goes out.
      checkSendable('/v1/posters/plans', body, key)
      const plan = await scope.call('POST', '/v1/posters/plans', body, key)
      if (ownsPlan(scope)) await bindings.bind(scope, plan.id, key)
      return plan
    },
    async plan_status(scope, { key: wanted }) {
      const key = keyOf(wanted)
      const plan = await scope.call('GET', `/v1/posters/plans/by-key/${key}`)
      const { status, result } = plan
      // When the answer to `prepare` got lost, nothing was bound there. Binding the finished plan
      // here lets it be ordered after all.
      if (ownsPlan(scope) && status === 'succeeded' && isRecord(result)) await bindings.bind(scope, result.id, key)
      return plan
    },
    generate: (scope, { key, body, resend }) => orders.generate(scope, keyOf(key), body, { resend: resend === true }),
    // A job id takes precedence; an invalid key beside it is dropped, not refused. Without a job
    // id the key is required. A valid key also helps `lookUp` to find a receipt that has no job id
    // yet.
    status: (scope, { job_id, key }) =>
      orders.lookUp(scope, job_id ? { jobId: idOf(job_id), key: isKey(key) ? key : undefined } : { key: keyOf(key) }),
    recover: (scope, { job_id, recompose }) =>
      scope.call('POST', `/v1/posters/jobs/${idOf(job_id)}/recover`, recompose ? { recompose: true } : {}),

    result: (scope, { asset_id }) =>
      scope.during(() =>
        downloads.save({
          ownerId: scope.account.ownerId,
          artifactId: idOf(asset_id),
          kind: 'image',
          automatic: false,
        }),
      ),
    // Exporting needs no request to the cloud, so the scope is checked by hand before the file is
    // written for its account.
    export(scope, { name, dataUrl }) {
      scope.check()
      return exportFile({ name, dataUrl }, scope.account)
    },
  }

  // Three separate queues, so that an open file chooser holds up neither orders nor the saving of
  // drafts.
  const ordering = serialQueue()
  const drafting = serialQueue()
  const choosing = serialQueue()
  /** Actions of one queue are serialised; those without a queue start at once. */
  const queues = new Map([
    ...['generate', 'recover'].map(name => [name, ordering] as const),
    ...['save', 'remove-work'].map(name => [name, drafting] as const),
    ['upload', choosing] as const,
  ])

  return {
    async execute(args: unknown, context: PosterContext = {}): Promise<unknown> {
      if (!isRecord(args)) throw new Failure('海报操作无效')
      const name = String(args.action)
      // The own-property test keeps names like `constructor` from reaching what the object
      // inherits.
      const action = Object.hasOwn(actions, name) ? actions[name] : undefined
      if (!action) throw new Failure('不支持的海报操作')
      // Opened before queueing, so that the scope belongs to the account that asked, not to the
      // one signed in when the turn comes.
      const scope = openScope(options, context)
      const run = async () => {
        // Nothing was sent yet, so unlike a later change of account this leaves nothing open.
        if (!scope.holds()) throw new Failure('登录账号已变化，本次没有提交', { status: 409 })
        return action(scope, args)
      }
      // A queue returns a promise, never null, so the right side runs just for actions without a
      // queue and nothing runs twice.
      const answer = await (queues.get(name)?.(run) ?? run())
      return context.owner === undefined ? answer : publicView(answer)
    },
  }
}

export type PosterService = ReturnType<typeof createPosterService>

/**
 * Fields that are removed for agents and documents: signed URLs, secrets and details of providers. The model's
 * name stays, since the articles store it.
 */
const privateFields: ReadonlySet<string> = new Set([
  ...['url', 'urls', 'signed_url', 'download_url', 'upload_url', 'thumbnail_url', 'headers'],
  ...['provider', 'provider_id', 'provider_job_id', 'provider_task_id', 'provider_request_id', 'provider_response'],
  ...['endpoint', 'request_id', 'trace_id', 'raw', 'raw_request', 'raw_response', 'system_prompt', 'debug'],
  ...['token', 'secret', 'api_key', 'authorization', 'idempotency_key'],
])

/** A copy without the private fields. */
function publicView(value: unknown): unknown {
  // Lists and records are copied at any depth, so a `url` inside `items` goes, too. Strings,
  // numbers and null are returned as they are.
  if (Array.isArray(value)) return value.map(publicView)
  if (!isRecord(value)) return value
  const shown = Object.entries(value).filter(([name]) => !privateFields.has(name))
  return Object.fromEntries(shown.map(([name, entry]) => [name, publicView(entry)]))
}
