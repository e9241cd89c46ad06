/*
 * Connects the real cloud client to a session held in two variables, which a test replaces by
 * signing in again. Client and downloads read it through callbacks, so both see the account of the
 * moment.
 */
import { join } from 'node:path'
import type { AccountSnapshot } from '#common/account.ts'
import { createCloudClient } from '#main/cloud/index.ts'
import { createGeneratedDownloads } from '#main/media/downloads.ts'
import { downloadHosts } from '#main/program/policy.ts'
import type { LocalCloud } from '#platform/cloud/index.ts'

/** The program's real cloud client with a local cloud, and an account that the test can change. No window, no vault. */
export function cloudAccount(cloud: () => LocalCloud, phone = '13800138000') {
  let token = ''
  let now: AccountSnapshot = { generation: 0, user: null, reason: 'initial' }
  // Raises `generation` by one even for the same phone: 1 after the first sign-in, 2 after the
  // next. Token and snapshot change without an `await` between them, so `credentials` never pairs
  // a new token with an old generation.
  function signIn(phone: string) {
    const { access_token, user } = cloud().signIn(phone)
    token = access_token
    now = { generation: now.generation + 1, user, reason: 'login' }
    return user
  }
  // The origin is read once, but `signIn` calls `cloud()` anew: a replacing cloud must keep the
  // URL.
  const client = createCloudClient({
    environment: { DOVREL_DEVELOPMENT: '1', DOVREL_API_ORIGIN: cloud().origin },
    wait: async () => {},
  })
  client.configureAuth({
    snapshot: () => now,
    credentials: async () => ({ token, generation: now.generation }),
    invalidate: async () => now,
  })
  const user = signIn(phone)
  return { client, user, signIn, snapshot: () => now, token: () => token }
}

/** The program's real downloads for this account, saved below `folder`. */
export const downloadsIn = (
  folder: string,
  { client, snapshot }: Pick<ReturnType<typeof cloudAccount>, 'client' | 'snapshot'>,
) =>
  createGeneratedDownloads({
    directory: () => join(folder, 'downloads'),
    recordFile: () => join(folder, 'downloads.json'),
    media: id => client.request({ method: 'GET', path: `/v1/assets/${id}/media` }) as never,
    snapshot,
    allowedHosts: downloadHosts(undefined, client.settings),
  })
