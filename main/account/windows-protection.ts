/*
 * Encrypts and decrypts the session file by handing bytes to a PowerShell script that uses the
 * data protection of Windows. `windowsCredentialProtection` turns text into bytes, puts the header
 * in front of what `dpapi` returns, and checks and strips that header before decryption. `dpapi`
 * checks its input, sends it as base64 JSON and accepts nothing but plain base64 back. Failures of
 * the script surface as one `Failure`, whose code differs only for the retired format.
 */
import { Failure } from '#common/failure.ts'
import { product } from '#common/product.ts'
import { readText, runPowerShell, type Spawn, silence, windowsPowerShell, writeAnswer } from '#platform/node/index.ts'
import { type EncryptionBackend, RETIRED_FORMAT } from './vaults.ts'

/**
 * Reads {operation, data} with base64 data, encrypts or decrypts it for the current Windows user and writes base64. Any
 * failure ends it with exit code 1 and no output.
 */
const protectionScript = `${silence}
$code = 1
$data = $null
$result = $null
try {
${readText}
  $request = ConvertFrom-Json $text
  $data = [Convert]::FromBase64String($request.data)
  if ($data.Length -gt 65536) { throw 'size' }

  Add-Type -AssemblyName System.Security
  $entropy = [Text.Encoding]::UTF8.GetBytes('${product.sealEntropy}')
  $scope = [Security.Cryptography.DataProtectionScope]::CurrentUser
  if ($request.operation -ceq 'protect') {
    $result = [Security.Cryptography.ProtectedData]::Protect($data, $entropy, $scope)
  } elseif ($request.operation -ceq 'unprotect') {
    $result = [Security.Cryptography.ProtectedData]::Unprotect($data, $entropy, $scope)
  } else {
    throw 'operation'
  }

  $answer = [Convert]::ToBase64String($result)
${writeAnswer}
  $code = 0
} catch {
  $code = 1
} finally {
  if ($null -ne $data) { [Array]::Clear($data, 0, $data.Length) }
  if ($null -ne $result) { [Array]::Clear($result, 0, $result.Length) }
}
exit $code
`

/**
 * Equals the limit inside the script and holds for input and result alike. Encoded, 65,536 bytes
 * take 87,384 characters, so a full answer stays below `MAX_OUTPUT_BYTES`.
 */
const MAX_DATA_BYTES = 65_536
const MAX_OUTPUT_BYTES = 131_072

/** Begins every sealed file: the format's name and version. */
const HEADER = Buffer.from('MVDPAPI\x00\x01', 'latin1')

/**
 * `more` is spread last, so a given `code` replaces the general one.
 */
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
  // The types don't hold at run time, so the operation and the data are checked again before a
  // process is started.
  if (platform !== 'win32' || !known || !(data instanceof Uint8Array) || data.length > MAX_DATA_BYTES) throw refused()

  // `data` may be a view into a larger buffer. Offset and length keep the neighbouring bytes out
  // of the request, and no extra copy of the bytes is made.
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
  // Node skips invalid characters when it decodes base64, so the whole answer is matched first. A
  // mismatch becomes an empty buffer, which the next check refuses.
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
        // The `await` has to stay inside the `try`: returning the bare promise would let `finally`
        // clear `plain` while it may still be in use.
        return Buffer.concat([HEADER, await protect('protect', plain)])
      } finally {
        plain.fill(0)
      }
    },

    async decryptStringAsync(bytes) {
      const sealed = Buffer.from(bytes)
      // Written by earlier versions with the desktop shell's encryption. The user has to sign in again.
      if (['v10', 'v11'].includes(sealed.toString('latin1', 0, 3))) throw refused({ code: RETIRED_FORMAT })
      // Input shorter than the nine header bytes gives a shorter slice, which is unequal and
      // refused too.
      if (!sealed.subarray(0, HEADER.length).equals(HEADER)) throw refused()
      const plain = await protect('unprotect', sealed.subarray(HEADER.length))
      try {
        // The string is decoded before `finally` overwrites the bytes, so it stays intact.
        return { result: Buffer.from(plain.buffer, plain.byteOffset, plain.length).toString(), shouldReEncrypt: false }
      } finally {
        plain.fill(0)
      }
    },
  }
}
