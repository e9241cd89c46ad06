import { requestTimeLimit, validateRequest } from '#common/cloud/allow-list/index.ts'
import type { CloudPath } from '#common/cloud/contract.ts'
import type { CloudRequest } from '#common/cloud/exchange.ts'
import { cloudSettings } from '#common/cloud/origins.ts'
import { Failure } from '#common/failure.ts'
import { product, productionApiOrigin } from '#common/product.ts'
import { pause } from '#common/waiting.ts'
import type { CredentialSource } from '../account/credentials.ts'
import { createAssistantStream } from './assistant-stream.ts'
import { createExchange, type ExpectedSession, sessionNow } from './exchange.ts'
import { createPairFiles } from './pair-files.ts'
import { createUploads } from './uploads.ts'

/** The request that also sends the supported template standard. */
const TEMPLATES: CloudPath<'GET'> = '/v1/packaging-templates'

/** How long the program's end waits for a change, from its sending on. */
const LAST_CHANGES_MS = 3_000
/** What the cloud may take longer for is looked up by its key at the next start, and isn't waited for. */
const SHORT_MS = 30_000
/** Upload speed of a slow line, in characters a millisecond. The time limit of a request grows with its body. */
const SLOW_UPLOAD = 128

export type CloudClientOptions = {
  environment: Readonly<Record<string, string | undefined>>
  fetcher?: typeof fetch
  /** The desktop shell's own network stack, for the model stream. */
  shellFetch?: typeof fetch
  clock?: () => number
  wait?: (ms: number) => Promise<void>
}

/** The main process's one client of the cloud API. It fails to be created with an API origin that isn't the product's. */
export function createCloudClient({
  environment,
  fetcher = fetch,
  shellFetch = fetcher,
  clock = Date.now,
  wait = pause,
}: CloudClientOptions) {
  const development = environment.DOVREL_DEVELOPMENT === '1'
  const settings = cloudSettings(environment.DOVREL_API_ORIGIN || productionApiOrigin, development)
  if (!settings) throw new Failure('云端地址配置无效')
  const { apiOrigin } = settings

  let manager = tokenOnly((development && environment.DOVREL_API_TOKEN) || null)
  const account = () => manager
  const snapshot = () => manager.snapshot()

  const exchange = createExchange({ apiOrigin, account, fetcher })
  const pairFiles = createPairFiles({ snapshot, clock })
  const changes = new Set<Promise<unknown>>()

  return {
    origin: apiOrigin,
    settings,
    mediaOrigins: product.mediaOrigins,

    /** Installs the account session, once it has been restored. */
    configureAuth(source: CredentialSource): void {
      manager = source
    },

    /** Returns the cloud's value or an error envelope; fails only when nothing may be sent or handed out. */
    async request(input: CloudRequest, expectedSession?: ExpectedSession): Promise<unknown> {
      validateRequest(input)
      const { method, path, body, idempotencyKey, workspaceId } = input
      const headers = {
        'Content-Type': 'application/json',
        ...(path === TEMPLATES && { 'X-Morvia-Template-Standard': '1' }),
        ...(idempotencyKey && { 'Idempotency-Key': idempotencyKey }),
        ...(workspaceId && { 'X-Private-Customer-Workspace': workspaceId }),
      }
      const text = body ? JSON.stringify(body) : undefined
      const limit = requestTimeLimit(path)
      const sending = Math.floor((text?.length ?? 0) / SLOW_UPLOAD)
      const answer = exchange(path, { method, headers, body: text, limit: limit + sending }, expectedSession)
      if (method === 'GET' || limit > SHORT_MS) return answer
      const settled = () => void changes.delete(change)
      const change = Promise.race([answer, pause(LAST_CHANGES_MS)]).then(settled, settled)
      changes.add(change)
      return answer
    },

    /** Resolves when the changes that were sent in the last moments are answered, or have taken too long. */
    async whenIdle(): Promise<void> {
      await Promise.all(changes)
    },

    upload: createUploads({ exchange, session: () => sessionNow(manager), pairFiles, clock, wait }),
    prepareAvatarPair: pairFiles.prepare,
    releaseAvatarPair: pairFiles.release,
    assistantStream: createAssistantStream({ apiOrigin, account, fetcher: shellFetch }),
  }
}

export type CloudClient = ReturnType<typeof createCloudClient>

/** The credentials before the account session is restored: no user, but a development run may set a token. */
function tokenOnly(token: string | null): CredentialSource {
  const snapshot = { generation: 0, user: null, reason: 'initial' } as const
  return {
    snapshot: () => snapshot,
    credentials: async () => ({ token, generation: 0 }),
    invalidate: async () => snapshot,
  }
}
