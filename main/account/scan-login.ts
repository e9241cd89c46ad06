/*
 * Signs a user in by a code that is shown on the screen and confirmed on a phone. `startScan`
 * fetches the code, the caller then repeats `scanStatus`, and the poll that reads 'confirmed'
 * fetches the tokens and commits them itself. One variable holds the running scan. After each
 * answer of the cloud it is compared with the scan that the request was sent for, and the work
 * stops if that one was replaced or cancelled.
 */
import type { AccountSnapshot } from '#common/account.ts'
import { isId, isRecord } from '#common/checks.ts'
import type { SignInBodies } from '#common/cloud/unlisted.ts'
import { Failure } from '#common/failure.ts'
import { webSiteOrigins } from '#common/product.ts'
import { invalidAnswer, loginReceipt, sessionChanged, unavailable } from './credentials.ts'
import { exclusively, type SignInHost } from './sign-in.ts'

export type ScanStatus = { status: string; session?: AccountSnapshot }

type ScanKeys = SignInBodies['/v1/auth/scan/status']
/** A code that the phone app scans; `keys` is missing until the cloud has created it. */
type Scan = { keys?: ScanKeys; poll?: Promise<ScanStatus> }

/** Signing in by a code on the screen that the phone app opens. */
export function createScanLogin(host: SignInHost) {
  let current: Scan | null = null

  const checkCurrent = (scan: Scan) => {
    // Compares objects rather than ids, so it works even before the cloud has given an id.
    if (current !== scan) throw sessionChanged()
  }
  const checkIdle = () => {
    if (host.changing()) throw new Failure('登录正在确认，请稍候', { code: 'AUTH_STATE_CHANGING', status: 409 })
  }

  async function poll(scan: Scan, keys: ScanKeys): Promise<ScanStatus> {
    const answer = await host.post('/v1/auth/scan/status', keys)
    checkCurrent(scan)
    if (!isRecord(answer) || typeof answer.status !== 'string') throw invalidAnswer()
    // Any other status, such as 'scanned', goes to the caller as it is.
    if (answer.status !== 'confirmed') return { status: answer.status }
    return exclusively(host, sessionChanged, async () => {
      await host.prepareStorage()
      const receipt = loginReceipt(await host.post('/v1/auth/scan/finish', keys))
      // `drop` doesn't wait for an idle session, so the scan may vanish while the finish request
      // is open.
      checkCurrent(scan)
      await host.accept(receipt)
      return { status: 'signed_in', session: host.snapshot() }
    })
  }

  return {
    async startScan(): Promise<{ qr_url: string; expires_at: number }> {
      checkIdle()
      const scan: Scan = {}
      // Set before the request, so the newest start wins even if an older one is answered later.
      current = scan
      const answer = await host.post('/v1/auth/scan/start', { device: process.platform })
      checkCurrent(scan)
      // Keeps the polling token here; the caller gets only `qr_url` and `expires_at`.
      const { keys, ...shown } = scanStart(answer)
      scan.keys = keys
      return shown
    },

    async scanStatus(): Promise<ScanStatus> {
      const scan = current
      if (!scan?.keys) return { status: 'cancelled' }
      // Calls during an open poll get the same promise. It is removed once settled, so the next
      // call asks again.
      scan.poll ??= poll(scan, scan.keys).finally(() => {
        delete scan.poll
      })
      return scan.poll
    },

    cancelScan() {
      checkIdle()
      current = null
    },

    /** Cancels the running scan: an answer that still arrives for it is dropped. */
    drop() {
      current = null
    },

    // Ignores a failed poll, which its own caller hears of. After a drop there is nothing to wait
    // for.
    whenIdle: async () => void (await current?.poll?.catch(() => {})),
  }
}

function scanStart(answer: unknown) {
  // An answer that isn't a record gives four undefined values, which then fail the checks.
  const { id, polling_token, qr_url, expires_at } = isRecord(answer) ? answer : {}
  const fits =
    isId(id) &&
    typeof polling_token === 'string' &&
    /^[0-9a-f]{48}$/.test(polling_token) &&
    typeof expires_at === 'number' &&
    Number.isFinite(expires_at) &&
    typeof qr_url === 'string' &&
    URL.canParse(qr_url) &&
    new URL(qr_url).href === `${webSiteOrigins[0]}/v1/public/sales/registration/qr?login=${id}`
  if (!fits) throw unavailable()
  return { keys: { id, polling_token }, qr_url, expires_at }
}
