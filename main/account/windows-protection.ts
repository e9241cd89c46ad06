import { Failure } from '#common/failure.ts'
import { runPowerShell, type Spawn, windowsPowerShell } from '#platform/node/index.ts'
import { type EncryptionBackend, RETIRED_FORMAT } from './vaults.ts'
import { protectionScript } from './windows/protection-script.ts'

const MAX_DATA_BYTES = 65_536
const MAX_OUTPUT_BYTES = 131_072

/** Begins every sealed file: the format's name and version. */
const HEADER = Buffer.from('MVDPAPI\x00\x01', 'latin1')

const refused = (more: { code?: string; cause?: unknown } = {}) =>
  new Failure('登录存储暂不可用，请稍后重试。', { code: 'AUTH_STORAGE_UNAVAILABLE', status: 503, ...more })

/** Seals or opens bytes for the current Windows user. */
export async function dpapi(
  operation: 'protect' | 'unprotect',
  data: Uint8Array,
  options: { timeoutMs?: number; platform?: string; spawn?: Spawn } = {},
): Promise<Uint8Array> {
  const { timeoutMs = 20_000, platform = process.platform, spawn } = options
  const known = operation === 'protect' || operation === 'unprotect'
  if (platform !== 'win32' || !known || !(data instanceof Uint8Array) || data.length > MAX_DATA_BYTES) throw refused()

  const output = await runPowerShell({
    program: windowsPowerShell(process.env.SystemRoot ?? 'C:\\Windows').program,
    script: protectionScript,
    input: { operation, data: Buffer.from(data.buffer, data.byteOffset, data.length).toString('base64') },
    timeoutMs,
    maxOutput: MAX_OUTPUT_BYTES,
    spawn,
  }).catch(cause => {
    throw refused({ cause })
  })
  const result = Buffer.from(/^[A-Za-z0-9+/]+={0,2}$/.test(output) ? output : '', 'base64')
  if (result.length === 0 || result.length > MAX_DATA_BYTES) throw refused()
  return result
}

/** Seals the session file with the data protection of Windows. */
export function windowsCredentialProtection({
  protect = dpapi,
  platform = process.platform,
}: {
  protect?(operation: 'protect' | 'unprotect', data: Uint8Array): Promise<Uint8Array>
  platform?: string
} = {}): EncryptionBackend {
  return {
    isAsyncEncryptionAvailable: () => platform === 'win32',

    async encryptStringAsync(text) {
      const plain = Buffer.from(text)
      try {
        return Buffer.concat([HEADER, await protect('protect', plain)])
      } finally {
        plain.fill(0)
      }
    },

    async decryptStringAsync(bytes) {
      const sealed = Buffer.from(bytes)
      // The desktop shell's own storage wrote these before; the user signs in anew instead.
      if (['v10', 'v11'].includes(sealed.toString('latin1', 0, 3))) throw refused({ code: RETIRED_FORMAT })
      if (!sealed.subarray(0, HEADER.length).equals(HEADER)) throw refused()
      const plain = await protect('unprotect', sealed.subarray(HEADER.length))
      try {
        return { result: Buffer.from(plain.buffer, plain.byteOffset, plain.length).toString(), shouldReEncrypt: false }
      } finally {
        plain.fill(0)
      }
    },
  }
}
