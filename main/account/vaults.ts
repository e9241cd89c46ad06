import { mkdtemp, open, readFile, rename, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { isRecord } from '#common/checks.ts'
import { codeOf, Failure } from '#common/failure.ts'
import { within } from '#common/waiting.ts'
import { ifExists, privateFolder, retryWhileLocked, syncName } from '#platform/node/index.ts'
import { type CredentialVault, isText, type StoredCredential } from './credentials.ts'

/** The encryption of the session file. `shouldReEncrypt`: the text must be encrypted again before it is used. */
export type EncryptionBackend = {
  isAsyncEncryptionAvailable(): Promise<boolean> | boolean
  encryptStringAsync(text: string): Promise<Uint8Array>
  decryptStringAsync(bytes: Uint8Array): Promise<{ result: string; shouldReEncrypt: boolean }>
}

/** A file that an earlier encryption left behind: never opened, never converted. */
export const RETIRED_FORMAT = 'AUTH_RETIRED_CREDENTIAL_FORMAT'

type Stage =
  | 'availability'
  | 'encrypt'
  | 'decrypt'
  | 'decrypt-check'
  | 'directory'
  | 'temporary'
  | 'write'
  | 'rename'
  | 'read'
  | 'decode'
  | 'migrate'

export type VaultDiagnostic = { stage: Stage; reason: string }

/** The codes that diagnostics may contain; a message or a path could reveal more. */
const knownReasons = [
  'EACCES',
  'EPERM',
  'ENOSPC',
  'EIO',
  'ENOENT',
  'AUTH_STORAGE_UNAVAILABLE',
  'OS_TIMEOUT',
  'OS_CRYPTO_UNAVAILABLE',
]

const PROBE = 'morvia-login-storage-check'

const failed = (code: string) => new Failure('登录暂未完成，请稍后重试。', { code, status: 503 })

/** Keeps the session in one sealed file, so that it outlives the program. */
export function encryptedVault(
  backend: EncryptionBackend,
  filename: string,
  options: { timeoutMs?: number; onDiagnostic?(diagnostic: VaultDiagnostic): void } = {},
) {
  const { timeoutMs = 20_000, onDiagnostic } = options
  let kept: Partial<StoredCredential> | null = null

  /** Runs one step. Its failure is reported by code and thrown as the vault's general sentence. */
  async function at<T>(stage: Stage, work: () => Promise<T> | T): Promise<T> {
    try {
      return await work()
    } catch (error) {
      const code = codeOf(error)
      try {
        onDiagnostic?.({ stage, reason: code && knownReasons.includes(code) ? code : 'OPERATION_FAILED' })
      } catch {
        // A failing observer must not change the outcome.
      }
      throw failed('AUTH_STORAGE_UNAVAILABLE')
    }
  }

  const timed = <T>(work: () => Promise<T> | T) => within(timeoutMs, (async () => work())(), () => failed('OS_TIMEOUT'))

  const checkAvailable = () =>
    at('availability', async () => {
      if (!(await timed(() => backend.isAsyncEncryptionAvailable()))) throw failed('OS_CRYPTO_UNAVAILABLE')
    })

  async function seal(text: string) {
    await checkAvailable()
    return at('encrypt', () => timed(() => backend.encryptStringAsync(text)))
  }

  /**
   * Writes the session file atomically. A probe does everything but the last rename, so the real file stays as it is.
   */
  async function writeSealed(bytes: Uint8Array, probe = false) {
    const folder = dirname(filename)
    await at('directory', () => privateFolder(folder))
    const temporary = await at('temporary', () => mkdtemp(join(folder, '.morvia-session-')))
    try {
      const staged = join(temporary, 'credential')
      await at('write', async () => {
        const file = await open(staged, 'wx', 0o600)
        try {
          await file.writeFile(bytes)
          await file.sync()
        } finally {
          await file.close()
        }
      })
      await at('rename', async () => {
        await retryWhileLocked(() => rename(staged, probe ? join(temporary, 'checked') : filename))
        await syncName(filename)
      })
    } finally {
      await rm(temporary, { recursive: true, force: true }).catch(() => {})
    }
  }

  async function save(record: Partial<StoredCredential>) {
    await writeSealed(await seal(JSON.stringify(record)))
    kept = record
  }

  return {
    async prepare() {
      const sealed = await seal(PROBE)
      await at('decrypt-check', async () => {
        const opened = await timed(() => backend.decryptStringAsync(sealed))
        if (opened.result !== PROBE) throw new Error('The probe came back changed')
      })
      await writeSealed(sealed, true)
    },

    async load() {
      if (kept) return kept
      const sealed = await at('read', () => ifExists(readFile(filename)))
      if (!sealed) return null
      await checkAvailable()
      const opened = await at('decrypt', () =>
        timed(() => backend.decryptStringAsync(sealed)).catch(error => {
          if (codeOf(error) === RETIRED_FORMAT) return null
          throw error
        }),
      )
      if (!opened) return null
      const record = await at('decode', () => decoded(opened.result))
      if (opened.shouldReEncrypt) await at('migrate', () => save(record))
      kept = record
      return record
    },

    save,

    async clear() {
      kept = null
      await rm(filename, { force: true })
      await rm(`${filename}.tmp`, { force: true })
    },
  } satisfies CredentialVault
}

function decoded(text: string): Partial<StoredCredential> {
  const record: unknown = JSON.parse(text)
  if (!isRecord(record) || !isText(record.refresh_token)) throw new Error('No refresh token in the record')
  return record
}

/** Keeps the session for this run of the program only. */
export function processVault(): CredentialVault {
  let kept: Partial<StoredCredential> | null = null
  return {
    load: async () => kept,
    async save(record) {
      kept = record
    },
    async clear() {
      kept = null
    },
  }
}
