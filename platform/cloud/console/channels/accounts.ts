/*
 * Connects a shop's accounts on other platforms, switches their settings and revokes them, all as
 * records of the desk. Connecting and revoking are kinds of platform work, started under a request
 * key and queried later by that key. Their `finish` and `fail` callbacks are what changes the
 * account records; the routes start the work and show its state. An account carries a
 * `revocation_key` while its revocation is open, which keeps a second one from starting.
 */
import type { ChannelAuthorization, ChannelPlatform } from '#common/channels/accounts.ts'
import type { PlainRecord } from '#common/checks.ts'
import { authorizationHosts } from '#common/product.ts'
import { codePicture } from '../../core/code-picture.ts'
import { checkVersion, type Route, refusal } from '../../core/route.ts'
import type { On } from '../console-route.ts'
import type { PlatformWork, Work } from '../platform-work.ts'
import type { Desk, Records } from '../store/records.ts'
import { contracts } from './contracts.ts'

/**
 * In milliseconds, unlike the page life below, which is in seconds.
 */
const AUTHORIZING_MS = 6000
/** How long a platform's page can be opened, in seconds. */
const PAGE_LIFE = 600

/**
 * `expires_at` is in seconds since the epoch.
 */
type Attempt = { platform: ChannelPlatform; mode: string; name: string; expires_at: number }

/** What was typed is judged at once; elsewhere somebody has to scan or agree first. */
const isTyped = (mode: string) => ['manual', 'shop', 'association'].includes(mode)

/**
 * Gives undefined for an unknown platform, which the authorisation route refuses together with one
 * that is not configured.
 */
const contractOf = (platform: unknown) => contracts.find(({ id }) => id === platform)

/** Renews the platform's account that has lost its authorisation, if there is one; otherwise the shop has a new one. */
function connect({ records, userId }: Desk, { platform, name }: Attempt) {
  // Takes the first account of the platform that is not authorised, a revoked one included. It
  // keeps its id and its name, so the name of the attempt is used only for a new account.
  const lost = records.list('channel').find(({ data, status }) => data.platform === platform && status !== 'authorized')
  if (lost) records.save(lost, lost.version, { status: 'authorized', data: { ...lost.data, authorized: true } })
  else {
    const data = { platform, authorized: true, reception_enabled: true }
    records.add('channel', name, data, { status: 'authorized', owner: userId })
  }
}

/**
 * The name depends on the mode: typed in the form, taken from a partner account that must still be
 * authorised, or numbered. With two accounts already on the platform the third ends in `小满 3`,
 * while the first has no number.
 */
function nameFor(records: Records, platform: unknown, mode: unknown, form: PlainRecord): string {
  if (mode === 'manual') return String(form.name).trim()
  if (mode === 'association') {
    const partner = records.get('channel', form.channel_id)
    if (partner.status !== 'authorized') throw refusal(422, '关联账号的授权已失效，请重新选择')
    return partner.name
  }
  const count = records.list('channel').filter(({ data }) => data.platform === platform).length
  return `${contractOf(platform)?.name} · 小满${count ? ` ${count + 1}` : ''}`
}

/**
 * Shows an attempt without its name. The link or the QR code, both made from the attempt's id, are
 * given only while it is open, so an ended attempt offers nothing more to open.
 */
function attemptView({ id, status, message, ended, data }: Work<Attempt>): ChannelAuthorization {
  const { platform, mode, expires_at } = data
  const host = authorizationHosts[platform]?.[0]
  const isScanned = mode === 'scan' || mode === 'device'
  return {
    status,
    message,
    platform,
    mode,
    expires_at,
    ...(!ended && mode === 'oauth' && { authorization_url: `https://${host}/authorize?state=${id}` }),
    ...(!ended && isScanned && { qr_url: `data:image/png;base64,${codePicture(id).toString('base64')}` }),
  }
}

/** The shop's accounts on the platforms. Nobody outside is asked: whoever waits a moment is connected. */
export const channelRoutes = (on: On, work: PlatformWork): Route[] => {
  const authorizing = work.kind<Attempt>('authorization', {
    steps: ({ mode }) => (isTyped(mode) ? [] : [['pending', AUTHORIZING_MS]]),
    done: 'succeeded',
    failed: 'failed',
    messages: {
      pending: '请在平台上同意授权，完成后回到这里查询。',
      unknown: '平台暂时没有回应，请稍后查询。',
      succeeded: '账号已接入，可以接待顾客了。',
      failed: '平台拒绝了这次授权，请重新发起。',
    },
    // The account appears only here, once the attempt has succeeded; a failed attempt leaves the
    // records as they were.
    finish: (desk, { data }) => connect(desk, data),
  })
  const revoking = work.kind<{ channel_id: string }>('revocation', {
    done: 'revoked',
    failed: 'failed',
    messages: {
      processing: '平台正在取消授权，请稍后查询。',
      unknown: '平台暂时没有回应，请稍后查询。',
      revoked: '授权已取消。',
      failed: '平台没有取消授权，账号仍可使用。',
    },
    finish({ records }, { data }) {
      const account = records.get('channel', data.channel_id)
      // Dropping the key here and in `fail` lets the account be revoked again later; a key left
      // behind would block it with a 409.
      const { revocation_key: _, ...left } = account.data
      records.save(account, account.version, { status: 'revoked', data: { ...left, authorized: false } })
    },
    fail({ records }, { data }) {
      const account = records.get('channel', data.channel_id)
      const { revocation_key: _, ...left } = account.data
      // After a failure only the key goes: status and `authorized` stay, so the account remains
      // usable.
      records.touch(account, { data: left })
    },
  })
  const told = ({ status, message }: Work) => ({ status, message })

  return [
    on('GET', '/channels', ({ records }) => ({
      contracts,
      items: records.list('channel').map(({ owner: _, position: __, ...account }) => account),
    })),
    on('PUT', '/channels/<id>/controls', ({ records }, { params, body }) => {
      const account = records.get('channel', params.id)
      const { operation, value, expected_version } = body
      // Reception is stored under a longer name; any other operation is itself the name of the
      // field.
      const key = operation === 'reception' ? 'reception_enabled' : String(operation)
      return records.save(account, expected_version, { data: { ...account.data, [key]: value } })
    }),

    on('POST', '/channels/<id>/revocations', (desk, { params, body, key }) => {
      const { records } = desk
      // The version and the open revocation are checked in the callback, before the work gets its
      // data, so a refusal here throws out of `start`.
      const revocation = revoking.start(desk, key, { ...params, ...body }, () => {
        const account = records.get('channel', params.id)
        checkVersion(body.expected_version, account.version)
        if (account.data.revocation_key) throw refusal(409, '该账号有一项撤销尚未确认，请先查询原请求')
        return { channel_id: account.id }
      })
      // Read again, because a revocation that ended at once has already changed the record. The
      // key is noted only while the work is open: written after its end, nothing would remove it.
      const account = records.get('channel', params.id)
      if (!revocation.ended) records.touch(account, { data: { ...account.data, revocation_key: revocation.key } })
      return told(revocation)
    }),
    on('POST', '/channels/<id>/revocations/<key>/query', (desk, { params }) => told(revoking.query(desk, params.key))),

    on('POST', '/channel-authorizations', (desk, { body, key }) => {
      const { platform, mode } = body
      const attempt = authorizing.start(desk, key, body, () => {
        const contract = contractOf(platform)
        if (!contract?.configured) throw refusal(409, '该平台的授权服务尚未开通')
        // The name is settled at the start, so an association with a partner that lost its
        // authorisation is refused before any attempt exists.
        const name = nameFor(desk.records, platform, mode, body.form as PlainRecord)
        // `now` is in milliseconds: 1,000,500 becomes 1000 seconds, and the page ends at 1600.
        const expires_at = Math.floor(desk.now / 1000) + PAGE_LIFE
        return { platform: contract.id, mode: String(mode), name, expires_at }
      })
      return attemptView(attempt)
    }),
    on('GET', '/channel-authorizations/<key>', (desk, { params }) => attemptView(authorizing.find(desk, params.key))),
    on('POST', '/channel-authorizations/<key>/query', (desk, { params }) =>
      attemptView(authorizing.query(desk, params.key)),
    ),
  ]
}
