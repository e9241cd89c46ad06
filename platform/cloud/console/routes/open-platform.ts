/*
 * Serves the shop's API key and its webhooks as two lists of routes over the same workspace
 * records. Secrets are made here and kept in a row's data, and an answer holds one only if the
 * request asks with `reveal=true`. Log entries pass through a view that works out the status to
 * show from the stored status and the present time, so filters and pages work on what the user
 * sees.
 */
import type { Webhook, WebhookPushLog } from '#common/channels/open-platform/records.ts'
import { type PushPlatform, pushPlatforms } from '#common/channels/open-platform/vocabulary.ts'
import type { PlainRecord } from '#common/checks.ts'
import { checkVersion, type Route, refusal } from '../../core/route.ts'
import { newId, newToken } from '../../core/secrets.ts'
import { type OnRequest, pageOf } from '../console-route.ts'
import { fieldCatalog } from '../inbox/pushes.ts'
import { publicRecord, type Row } from '../records.ts'

/** The API key of the merchant's own programs. The API that it opens isn't served here. */
export const apiKeyRoutes = (on: OnRequest): Route[] => [
  on('GET', '/api-key', ({ records }, { query }) => ({
    items: records.list('api_key').map(({ name, version, data }) => ({
      app_key: name,
      version,
      ...(query.get('reveal') === 'true' && data),
    })),
  })),
  on('POST', '/api-key', ({ records }) => {
    // An existing key is returned as it is, so repeating the request neither adds a second key nor
    // changes the secret that programs already use.
    const made = records.list('api_key')[0] ?? records.add('api_key', `mk_${newId()}`, { secret_key: newToken() })
    // The secret is left out here. The caller reads it with `GET /api-key?reveal=true`.
    return { app_key: made.name, version: made.version }
  }),
  on('DELETE', '/api-key', ({ records }, { query }) => {
    // With no key stored, the loop does nothing and the request still succeeds.
    for (const row of records.list('api_key')) {
      checkVersion(Number(query.get('version')), row.version)
      records.remove(row)
    }
  }),
]

/**
 * Takes the secret out of the data and adds it back as a field of its own if asked. `data` stands
 * after the spread of `publicRecord`, so that this version without the secret wins.
 */
function view(row: Row, withSecret = false): Webhook {
  const { secret, ...data } = row.data
  // An unknown platform gives undefined here, and the status is then shown as stored.
  const isMissing = pushPlatforms[data.push_platform as PushPlatform]?.staysOff
  return {
    ...publicRecord(row),
    data: { ...data, ...(isMissing && { integration_status: 'not_configured' }) },
    ...(withSecret && { secret: String(secret) }),
  }
}

/**
 * Shows a push as queued until its `due` time, although its success is already stored. With `due`
 * 1000, the entry is queued without a result at 995 and succeeded at 1000. `now` is in seconds.
 */
function entryView({ id, name, created_at, status, data }: Row, now: number): WebhookPushLog {
  const isWaiting = status === 'succeeded' && Number(data.due) > now
  return {
    id,
    name,
    created_at,
    body: data.body,
    event_type: String(data.event_type),
    status: (isWaiting ? 'queued' : status) as WebhookPushLog['status'],
    result: isWaiting ? null : data.result,
    can_retry: status === 'failed',
  }
}

/** Webhooks are stored, and their pushes are only logged. */
export const webhookRoutes = (on: OnRequest): Route[] => [
  on('GET', '/webhooks/field-catalog', ({ records }) => ({ items: fieldCatalog(records) })),
  on('GET', '/webhooks/logs', ({ records, now }, { query }) => {
    // Both ends are inclusive. A missing parameter counts as 0, so callers have to send both.
    const [start, end] = [Number(query.get('start')), Number(query.get('end'))]
    const status = query.get('status')
    // The status filter comes after `entryView` and so compares the shown status: a waiting push
    // is found under `queued`, not under `succeeded`.
    const entries = records
      .list('webhook_log')
      .filter(({ created_at }) => created_at >= start && created_at <= end)
      .map(row => entryView(row, now / 1000))
      .filter(entry => !status || entry.status === status)
      .sort((one, other) => other.created_at - one.created_at)
    return pageOf(entries, query)
  }),
  on('POST', '/webhooks/logs/<id>/retry', ({ records }, { params }) => {
    const entry = records.get('webhook_log', params.id)
    if (entry.status !== 'failed') throw refusal(409, '该记录不能重试')
    // Nothing is sent again: the retry writes a successful result over the failed one and keeps
    // the entry's other data.
    const result = { status: 200, body: { code: 0 } }
    records.touch(entry, { status: 'succeeded', data: { ...entry.data, result } })
  }),
  on('GET', '/webhooks', ({ records }, { query }) => {
    // `filter` has made a new array, so reversing it in place below leaves the list of the store
    // alone.
    const rows = records.list('webhook').filter(({ name }) => name.includes(query.get('q') ?? ''))
    return pageOf(
      rows.reverse().map(row => view(row)),
      query,
    )
  }),
  on('GET', '/webhooks/<id>', ({ records }, { params, query }) =>
    view(records.get('webhook', params.id), query.get('reveal') === 'true'),
  ),
  on(
    'POST',
    '/webhooks',
    ({ records }, { body }) => {
      const { name, ...data } = body
      // The new secret comes last, so that a `secret` in the body can't replace it.
      return view(records.add('webhook', String(name), { ...reachable(data), secret: newToken() }))
    },
    { create: true },
  ),
  on('PUT', '/webhooks/<id>', ({ records }, { params, body }) => {
    const { name, expected_version, ...data } = body
    const row = records.get('webhook', params.id)
    // The stored secret is carried over and put last, so that an edit neither loses it nor sets
    // another.
    const { secret } = row.data
    return view(records.save(row, expected_version, { name: String(name), data: { ...reachable(data), secret } }))
  }),
  on('DELETE', '/webhooks/<id>', ({ records }, { params, query }) => {
    const row = records.get('webhook', params.id)
    checkVersion(Number(query.get('version')), row.version)
    records.remove(row)
  }),
]

/** Refuses webhook URLs that aren't public. */
function reachable(data: PlainRecord): PlainRecord {
  // The dot has to be in the host: `localhost` is refused even if the path after it has one. A
  // webhook without a URL passes.
  if (data.url && !/^https:\/\/[^/\s]+\.[^/\s]+/.test(String(data.url)))
    throw refusal(422, '请输入以 https:// 开头的公开地址')
  return data
}
