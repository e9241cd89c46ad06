/*
 * Serves the routes for auto-reach plans and mass sends, and runs the platform work behind them. A
 * saved record has no status at first; the first list, detail or query request that sees it starts
 * its work through `standing`. That work advances by the clock, and at its end `begin` activates a
 * plan or `deliver` writes a mass send into conversations. Until then the status comes from the
 * work and isn't stored in the record.
 */
import type { MassSendTask, OutreachKind, OutreachRecord } from '#common/channels/outreach.ts'
import type { Core } from '../../core/core.ts'
import { checkVersion, type Route, refusal } from '../../core/route.ts'
import { type On, pageOf, storedUnder } from '../console-route.ts'
import { say } from '../inbox/talks.ts'
import type { PlatformWork } from '../platform-work.ts'
import type { Files } from '../store/files.ts'
import type { Desk, Row } from '../store/records.ts'
import { audienceOf, contactsOf, wecomTags } from './audience.ts'

/**
 * The work stores only the record's id and kind, so the end of the work reads the record as it is
 * then.
 */
type Task = { record: string; kind: OutreachKind }
type Sending = Row<OutreachKind>
const kinds = ['auto_reach', 'mass_send'] as const

/**
 * Durations are in milliseconds and follow one another, so their order matters. A mass send is
 * queued until 800 ms, running until 3800 ms and then done; a plan is done after 6800 ms.
 */
const steps: Record<OutreachKind, readonly (readonly [string, number])[]> = {
  auto_reach: [
    ['queued', 800],
    ['pending', 6000],
  ],
  mass_send: [
    ['queued', 800],
    ['running', 3000],
  ],
}

/** What the shop sends first. */
export function outreachRoutes(on: On, { ledger }: Pick<Core, 'ledger'>, files: Files, work: PlatformWork): Route[] {
  // Registered while the routes are built, because stored work of an unregistered kind is never
  // settled.
  const sending = work.kind<Task>('outreach', {
    steps: ({ kind }) => steps[kind],
    done: 'completed',
    failed: 'failed',
    finish(desk, { data: { record, kind } }) {
      // The record may have been deleted while the work ran; then there is nothing to update and
      // the work still ends as completed.
      const row = desk.records.find(kind, record)
      if (row) kind === 'mass_send' ? deliver(desk, row) : begin(desk, row)
    },
    fail({ records }, { data: { record, kind } }) {
      const row = records.find(kind, record)
      // With a status stored, `standing` returns the record as it is and no longer asks the work.
      if (row) records.touch(row, { status: 'failed' })
    },
  })

  /** A plan is looked at by the platform, and then waits for people. */
  function begin({ records }: Desk, row: Sending) {
    const operation = { send_time: '触发后立即', reached_count: 0, lead_count: 0 }
    records.touch(row, { status: 'active', data: { ...row.data, operation } })
  }
  /** A task stands in the conversations of those whom it has reached. */
  function deliver(desk: Desk, row: Sending) {
    const { records, now } = desk
    const task = row.data as MassSendTask
    const { meant, reached } = audienceOf(desk, task)
    for (const customer of reached) {
      // Takes the last listed conversation that this customer has in one of the task's accounts.
      // Someone who only stands in the address book may have none: they are skipped here but still
      // count in `sent_count`.
      const talk = records
        .list('conversation')
        .findLast(({ data }) => data.customer_id === customer.id && task.channel_ids.includes(data.channel_id ?? ''))
      if (!talk) continue
      if (task.text) say(desk, talk, { role: 'agent', content: task.text, data: { actor_name: desk.me.name } })
      for (const asset_id of task.media_ids) {
        const { name, size, media_type } = files.get(desk.workspace, asset_id)
        const data = { message_type: String(media_type), asset_id, filename: name, bytes: size }
        // Each file is a message of its own. The conversation is read anew for it, since `talk` is
        // the row from before the preceding messages.
        say(desk, records.get('conversation', talk.id), { role: 'agent', data: { ...data, actor_name: desk.me.name } })
      }
    }
    // With 230 people meant and 8 of them lost or blocked, this gives 230 in total, 222 sent and 8
    // failed.
    const operation = {
      total_count: meant.length,
      sent_count: reached.length,
      failed_count: meant.length - reached.length,
      executed_at: Math.floor(now / 1000),
    }
    records.touch(row, { status: 'completed', data: { ...row.data, operation } })
  }

  /** What was saved goes to the platform, and stands as that says. */
  function standing(desk: Desk, row: Sending, isAsked = false): Sending {
    // Only the end of the work, or closing a plan, stores a status on a new record, so a row that
    // has one needs no work.
    if (row.status) return row
    const { kind } = row
    // The key follows from the record's id, so repeated reads find the same work instead of
    // sending twice.
    const key = `outreach-${row.id}`
    const { status, ended } = isAsked
      ? sending.query(desk, key)
      : sending.start(desk, key, { record: row.id }, () => ({ record: row.id, kind }))
    // Once the work has ended, `finish` or `fail` has rewritten the record and `row` is out of
    // date, so it is read again. Before that, the status is only laid over a copy.
    return ended ? desk.records.get(row.kind, row.id) : { ...row, status }
  }
  const view = ({ id, name, version, kind, created_at, updated_at, status = '', data }: Sending): OutreachRecord => ({
    id,
    name,
    version,
    kind,
    created_at,
    updated_at,
    status,
    data,
  })
  // The path doesn't tell the kind, so both are tried.
  function recordOf({ records }: Desk, id: string): Sending {
    const row = records.find('auto_reach', id) ?? records.find('mass_send', id)
    if (!row) throw refusal(404, '记录不存在或已删除')
    return row
  }
  // Ids without a channel drop out, and the result follows the order of the channel list, not of
  // `ids`.
  const channels = ({ records }: Desk, ids: readonly unknown[] = []) =>
    records.list('channel').filter(({ id }) => ids.includes(id))

  return [
    on('GET', '/outreach/resources', ({ records }) => ({
      channel: records.list('channel').map(({ id, name, data }) => ({ id, name, platform: data.platform })),
      tag: records.list('tag').map(({ id, name }) => ({ id, name })),
      wecom_tag: wecomTags,
    })),
    on('GET', '/outreach/card-catalog', ({ records }, { query }) => {
      const channel = records.get('channel', query.get('channel_id'))
      const cards = records.list('card').filter(({ data }) => data.channel_id === channel.id)
      return {
        configured: channel.status === 'authorized',
        items: cards
          .filter(({ data }) => data.type === 'appointment_card')
          .map(({ id, name, data }) => ({ id, name, description: data.description })),
      }
    }),
    ...kinds.map(kind =>
      on('GET', `/outreach/${kind}`, (desk, { query }) => {
        // A filter that is missing or empty in the query lets every row pass.
        const wanted = (name: string, value: unknown) => !query.get(name) || query.get(name) === value
        // `standing` runs before the filter, because the status filter has to see the work's
        // current status.
        const rows = desk.records
          .list(kind)
          .reverse()
          .map(row => standing(desk, row))
          .filter(
            ({ name, status, data }) =>
              name.includes(query.get('q') ?? '') &&
              wanted('plan_type', data.plan_type) &&
              wanted('channel_id', data.channel_id) &&
              wanted('status', status),
          )
        return pageOf(rows.map(view), query)
      }),
    ),
    on('POST', '/outreach/contacts', ({ records }, { body }) => {
      const { channel_ids, q } = body as { channel_ids: string[]; q: string }
      const found = contactsOf(records, channel_ids).filter(({ name }) => name.includes(q))
      return pageOf(
        found.map(({ id, name }) => ({ id, name })),
        body,
      )
    }),
    on('POST', '/outreach/estimate', (desk, { body }) => {
      // Uses the same selection as `deliver`, so the estimate holds as long as the records don't
      // change in between.
      const { meant, reached } = audienceOf(desk, body as MassSendTask)
      return {
        estimated_count: meant.length,
        sendable_count: reached.length,
        non_sendable_count: meant.length - reached.length,
      }
    }),
    on(
      'POST',
      '/outreach/media',
      async ({ workspace }, { body }) => {
        // Only the file name decides, in either case: "A.MP4" is stored as a video, and everything
        // else is handled as a picture.
        const isFilm = /\.mp4$/i.test(String(body.filename))
        return files.view(
          isFilm ? files.file(workspace, { ...body, media_type: 'video' }) : await files.picture(workspace, body),
        )
      },
      { create: true },
    ),
    storedUnder(on, ledger, '/outreach/media', '/outreach/media/uploads/<key>'),
    on('GET', '/outreach/media/<id>', ({ workspace }, { params }) => files.whole(workspace, params.id)),

    on('GET', '/outreach/<id>/detail', (desk, { params }) => {
      const { records } = desk
      const row = standing(desk, recordOf(desk, params.id))
      // A mass send has a list of accounts, a plan a single `channel_id`; the defaults let one
      // answer serve both.
      const { channel_ids, customer_ids = [], media_ids = [], card_id } = row.data
      const card = records.find('card', card_id)
      const people = contactsOf(records, channel_ids ?? []).filter(({ id }) => customer_ids.includes(id))
      return {
        record: view(row),
        channels: channels(desk, channel_ids ?? [row.data.channel_id]).map(({ name }) => ({ name })),
        customers: people.map(({ name }) => ({ name })),
        tags: [...records.list('tag').map(({ id, name }) => ({ id, name })), ...wecomTags],
        media: media_ids.map(id => ({ id })),
        ...(card_id && {
          card: {
            name: card?.name ?? '卡片已删除',
            description: card && (card.data.description ?? ''),
            available: card !== undefined && !card.data.ended,
          },
        }),
      }
    }),
    on('GET', '/outreach/<id>/failures', (desk, { params, query }) => {
      const row = recordOf(desk, params.id)
      // A null total tells a record that has no result yet from one with zero failures.
      if (!row.data.operation) return { configured: true, total: null, items: [] }
      const task = row.data as MassSendTask
      // The delivery stores counts but no names, so the failures are worked out from today's
      // records and can differ from the stored `failed_count`.
      const { meant, reached } = audienceOf(desk, task)
      const channel = channels(desk, task.channel_ids)[0]?.name ?? ''
      // `audienceOf` drops people for two reasons only, so whoever isn't blocked here must be
      // lost.
      const failed = meant.filter(({ id }) => !reached.some(each => each.id === id))
      const { items, total } = pageOf(
        failed.map(({ id, name, data }) => ({
          customer_id: id,
          name,
          channel,
          reason: data.is_blocked ? '已被拉黑' : '客户已流失',
        })),
        query,
      )
      return { configured: true, total, items }
    }),
    on('POST', '/outreach/<id>/query', (desk, { params }) => {
      const row = recordOf(desk, params.id)
      // `query` refuses an unknown key with 404, so this first call makes sure that the work
      // exists.
      standing(desk, row)
      return view(standing(desk, row, true))
    }),
    on('POST', '/outreach/<id>/close', (desk, { params, body }) => {
      const row = recordOf(desk, params.id)
      checkVersion(body.expected_version, row.version)
      // Checks the stored status, which becomes "active" only when the work has ended.
      if (row.status !== 'active') throw refusal(409, '只有触达中的计划可以关闭')
      return view(desk.records.save(row, row.version, { status: 'closed' }))
    }),
  ]
}
