import { hasExactly, hasOnly, isId, isKey } from '#common/checks.ts'
import type { GenerationKind, GenerationRequest } from '#common/creation/jobs.ts'
import { Failure } from '#common/failure.ts'
import type { MirroredStorage } from '#ui/kit/storage/mirrored-storage.ts'
import { storageKeys } from '../model/projects/storage.ts'
import { isGenerationRequest } from '../model/requests/checks.ts'

/** An order whose end isn't known yet. */
export type PendingGenerationEntry = {
  key: string
  /** The `orderFingerprint` of the workflow that it was made from. */
  fingerprint: string
  body: GenerationRequest
  /** `body` as it goes out, every time. */
  serialized: string
  /** Once an answer has named the job. */
  jobId?: string
}

const MOST_ENTRIES = 20
const MOST_BYTES = 1_048_576

export const storageFailure = (cause?: unknown) =>
  new Failure('无法保存或读取待确认生成请求，请检查本地存储后重试', { cause })

const isEntry = (value: unknown, kind: GenerationKind): value is PendingGenerationEntry =>
  hasOnly(value, ['key', 'fingerprint', 'body', 'serialized', 'jobId']) &&
  isKey(value.key) &&
  value.key.length >= 16 &&
  typeof value.fingerprint === 'string' &&
  isGenerationRequest(value.body, kind) &&
  value.serialized === JSON.stringify(value.body) &&
  (value.jobId === undefined || isId(value.jobId))

const areDifferent = (values: readonly string[]) => new Set(values).size === values.length

/**
 * The orders of one kind that are open for one user and project. A list that breaks a rule is never written, and one
 * that is found broken stops its kind: whatever it held may have been paid for.
 */
export function createPendingEntries({
  storage,
  owner,
  kind,
}: {
  storage: MirroredStorage
  owner: string
  kind: GenerationKind
}) {
  const place = storageKeys.generation(owner, kind)

  function parse(text: string | null): PendingGenerationEntry[] {
    if (text === null) return []
    const record: unknown = new TextEncoder().encode(text).length <= MOST_BYTES && JSON.parse(text)
    const isOurs =
      hasExactly(record, ['version', 'owner', 'kind', 'entries']) &&
      record.version === 1 &&
      record.owner === owner &&
      record.kind === kind
    const entries: unknown = isOurs && record.entries
    if (!Array.isArray(entries) || entries.length > MOST_ENTRIES) throw storageFailure()
    const fit = entries.every(entry => isEntry(entry, kind))
    if (!fit || !areDifferent(entries.map(({ key }) => key)) || !areDifferent(entries.map(entry => entry.fingerprint)))
      throw storageFailure()
    return entries
  }

  function written(entries: readonly PendingGenerationEntry[]): string | null {
    if (entries.length === 0) return null
    const text = JSON.stringify({ version: 1, owner, kind, entries })
    parse(text)
    return text
  }

  return {
    read(): PendingGenerationEntry[] {
      try {
        return parse(storage.get(place))
      } catch (cause) {
        throw storageFailure(cause)
      }
    },
    /** Resolves once the new list would survive a kill. */
    async change(next: (entries: PendingGenerationEntry[]) => readonly PendingGenerationEntry[]): Promise<void> {
      try {
        await storage.update(place, text => written(next(parse(text))))
      } catch (cause) {
        throw storageFailure(cause)
      }
    },
  }
}
