/*
 * Runs automatic outreach plans and mass messages from submission to result. A record without a
 * status is submitted when a route first needs its standing, and until the work ends its status
 * comes from the platform work, not from the row. When the work ends, `finish` or `fail` writes
 * the lasting status to the row, and later reads use that. Estimates, deliveries and lists of
 * failures share `audienceOf`, which parts the contacts meant from those reached.
 */
import type { MassSendTask, OutreachKind, OutreachRecord } from '#common/channels/outreach.ts'
import type { Core } from '../../core/core.ts'
import { checkVersion, type Route, refusal } from '../../core/route.ts'
import { audienceOf, contactsOf, wecomTags } from '../conditions.ts'
import { type OnRequest, pageOf, storedUnder } from '../console-route.ts'
import type { Files } from '../files.ts'
import { addMessage } from '../inbox/talks.ts'
import type { PlatformWork } from '../platform-work.ts'
import type { Row, Session } from '../records.ts'

/**
 * Holds just the id and kind, so the row is looked up when the work ends and its data is as it is
 * then, not as it was at submission.
 */
type Task = { record: string; kind: OutreachKind }
type Sending = Row<OutreachKind>
const kinds = ['auto_reach', 'mass_send'] as const

/**
 * The statuses that a record passes through, in order, before its work ends. They are shown by
 * `standing` but not written to the row.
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

/** Messages that the shop sends first: automatic outreach and mass messages. */
export function outreachRoutes(
  on: OnRequest,
  { ledger }: Pick<Core, 'ledger'>,
  files: Files,
  work: PlatformWork,
): Route[] {
  // `done` is the outcome of the work, not of the record: an approved plan becomes `active` in
  // `begin`, while a mass message becomes `completed` in `deliver`.
  const sending = work.kind<Task>('outreach', {
    steps: ({ kind }) => steps[kind],
    done: 'completed',
    failed: 'failed',
    finish(session, { data: { record, kind } }) {
      // The record may have been deleted while the work was under way, so it is looked up with
      // `find`, and nothing happens if it is gone.
      const row = session.records.find(kind, record)
      if (row) kind === 'mass_send' ? deliver(session, row) : begin(session, row)
    },
    // The failure is written to the row, so `standing` returns it from then on and doesn't submit
    // the record again.
    fail({ records }, { data: { record, kind } }) {
      const row = records.find(kind, record)
      if (row) records.touch(row, { status: 'failed' })
    },
  })

  /** Activates an outreach plan that the platform has approved. */
  function begin({ records }: Session, row: Sending) {
    // The counts start at nothing. `active` is also the one status from which `/close` lets a plan
    // be closed.
    const operation = { send_time: '触发后立即', reached_count: 0, lead_count: 0 }
    records.touch(row, { status: 'active', data: { ...row.data, operation } })
  }
  /** Adds a mass message to the conversations of the contacts that it reaches. */
  function deliver(session: Session, row: Sending) {
    // The audience is worked out at delivery, so contacts that changed since the submission count
    // as they are now.
    const { records, now } = session
    const task = row.data as MassSendTask
    const { meant, reached } = audienceOf(session, task)
    for (const customer of reached) {
      // Picks the last listed conversation that the contact has in one of the task's channels. A
      // contact without one gets no message, as none is started here.
      const talk = records
        .list('conversation')
        .findLast(({ data }) => data.customer_id === customer.id && task.channel_ids.includes(data.channel_id ?? ''))
      if (!talk) continue
      if (task.text)
        addMessage(session, talk, { role: 'agent', content: task.text, data: { actor_name: session.me.name } })
      // Each file becomes a message of its own, after the text.
      for (const asset_id of task.media_ids) {
        const { name, size, media_type } = files.get(session.workspace, asset_id)
        const data = { message_type: String(media_type), asset_id, filename: name, bytes: size }
        // The conversation is read again by its id for each file, because `talk` was read before
        // the messages above were added to it.
        addMessage(session, records.get('conversation', talk.id), {
          role: 'agent',
          data: { ...data, actor_name: session.me.name },
        })
      }
    }
    // The contacts not reached count as failed: 10 meant and 7 reached give 3. `now` is in
    // milliseconds and `executed_at` in whole seconds.
    const operation = {
      total_count: meant.length,
      sent_count: reached.length,
      failed_count: meant.length - reached.length,
      executed_at: Math.floor(now / 1000),
    }
    records.touch(row, { status: 'completed', data: { ...row.data, operation } })
  }

  /** Submits a saved record to the platform, once, and returns it with its present status. */
  function standing(session: Session, row: Sending, isAsked = false): Sending {
    // A status on the row is lasting, as `finish`, `fail` and `/close` write it, so the platform
    // work isn't asked.
    if (row.status) return row
    const { kind } = row
    // The key comes from the record's id, so each later call means the same submission.
    const key = `outreach-${row.id}`
    const { status, ended } = isAsked
      ? sending.query(session, key)
      : sending.start(session, key, { record: row.id }, () => ({ record: row.id, kind }))
    // Once the work has ended, the row is read again, as `finish` or `fail` has changed the stored
    // one. Before that, the interim status goes on a copy and is never saved.
    return ended ? session.records.get(row.kind, row.id) : { ...row, status }
  }
  // A row without a status is shown with an empty one.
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
  // The path holds an id without its kind, so both kinds are tried.
  function recordOf({ records }: Session, id: string): Sending {
    const row = records.find('auto_reach', id) ?? records.find('mass_send', id)
    if (!row) throw refusal(404, '记录不存在或已删除')
    return row
  }
  // Returns the channels in the order of the store, not of `ids`, and skips ids that match none.
  // Without `ids` the result is empty.
  const channels = ({ records }: Session, ids: readonly unknown[] = []) =>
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
      on('GET', `/outreach/${kind}`, (session, { query }) => {
        // An absent or empty parameter lets every value through.
        const wanted = (name: string, value: unknown) => !query.get(name) || query.get(name) === value
        // Each row gets its standing before the filter, which needs the present status. Listing
        // therefore submits the records that have none yet, on other pages too.
        const rows = session.records
          .list(kind)
          .reverse()
          .map(row => standing(session, row))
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
      // The page settings come from the body too, as this list is asked for with POST.
      const { channel_ids, q } = body as { channel_ids: string[]; q: string }
      const found = contactsOf(records, channel_ids).filter(({ name }) => name.includes(q))
      return pageOf(
        found.map(({ id, name }) => ({ id, name })),
        body,
      )
    }),
    on('POST', '/outreach/estimate', (session, { body }) => {
      // Uses the same split as `deliver`, so the estimate and the delivery follow one rule.
      const { meant, reached } = audienceOf(session, body as MassSendTask)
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
        // The file name decides, in either case of letters: `clip.MP4` is stored as a video, and
        // other names are handled as pictures. `media_type` stands after the body's fields and so
        // overrides one that was sent.
        const isFilm = /\.mp4$/i.test(String(body.filename))
        return files.view(
          isFilm ? files.file(workspace, { ...body, media_type: 'video' }) : await files.picture(workspace, body),
        )
      },
      { create: true },
    ),
    storedUnder(on, ledger, '/outreach/media', '/outreach/media/uploads/<key>'),
    on('GET', '/outreach/media/<id>', ({ workspace }, { params }) => files.whole(workspace, params.id)),

    on('GET', '/outreach/<id>/detail', (session, { params }) => {
      const { records } = session
      const row = standing(session, recordOf(session, params.id))
      // The two kinds keep different fields. Lists that are absent count as empty, and a record
      // without `channel_ids` is shown with its single `channel_id`.
      const { channel_ids, customer_ids = [], media_ids = [], card_id } = row.data
      // The card may have been deleted since the record was saved. The answer then still has a
      // card, with a substitute name and marked as not available.
      const card = records.find('card', card_id)
      const people = contactsOf(records, channel_ids ?? []).filter(({ id }) => customer_ids.includes(id))
      return {
        record: view(row),
        channels: channels(session, channel_ids ?? [row.data.channel_id]).map(({ name }) => ({ name })),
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
    on('GET', '/outreach/<id>/failures', (session, { params, query }) => {
      const row = recordOf(session, params.id)
      // Before `begin` or `deliver` has written an `operation`, there is no result yet, which a
      // null total tells apart from no failures.
      if (!row.data.operation) return { configured: true, total: null, items: [] }
      const task = row.data as MassSendTask
      // The failures aren't stored by contact but worked out again here. They follow the contacts
      // as they are now, while `failed_count` keeps the number from the delivery.
      const { meant, reached } = audienceOf(session, task)
      const channel = channels(session, task.channel_ids)[0]?.name ?? ''
      const failed = meant.filter(({ id }) => !reached.some(each => each.id === id))
      // A contact that isn't blocked but wasn't reached is given as lost.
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
    on('POST', '/outreach/<id>/query', (session, { params }) => {
      const row = recordOf(session, params.id)
      // Submits the record if that hasn't happened yet, so that the query after it has something
      // to ask about.
      standing(session, row)
      return view(standing(session, row, true))
    }),
    on('POST', '/outreach/<id>/close', (session, { params, body }) => {
      const row = recordOf(session, params.id)
      checkVersion(body.expected_version, row.version)
      // Checked after the version, so a caller with an old copy learns of that first.
      if (row.status !== 'active') throw refusal(409, '只有触达中的计划可以关闭')
      return view(session.records.save(row, row.version, { status: 'closed' }))
    }),
  ]
}
