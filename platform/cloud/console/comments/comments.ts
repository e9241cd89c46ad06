/*
 * Searches comments, shows who wrote them and starts replies, likes and favourites. Each route
 * first checks that the caller's role has the menu of the comment's platform. An action is started
 * as platform work, and `finish` later writes its effect into the comment. The key of the latest
 * action is kept in the comment as `last`, which the query route uses to find that work again.
 */
import type { CommentAct, CommentData, CommentFilter, CommentItem } from '#common/channels/comments.ts'
import { checkVersion, type Route, refusal } from '../../core/route.ts'
import { type On, pageOf } from '../console-route.ts'
import { DAY } from '../days.ts'
import type { PlatformWork, Work } from '../platform-work.ts'
import type { Access } from '../store/access.ts'
import type { Desk, Records, Row } from '../store/records.ts'
import { menusOf } from '../team/permissions.ts'

type Task = { comment: string; action: CommentAct; text: string }
/** `last` is the key of what was last asked for below it. */
type Stored = CommentData & { customer_id: string; last?: string }

const storedOf = ({ data }: Row) => data as Stored

/** What somebody wrote and nobody has answered within a day is late. */
function view({ id, version, data }: Row, now: number): CommentItem {
  // The customer's id and the work key stay on the server; the client gets the remaining fields.
  const { customer_id: _, last: __, ...comment } = data as Stored
  // `now` is in milliseconds and comment_at in seconds. A comment exactly one DAY old is still in
  // time.
  const isLate = comment.reply_state === 'unreplied' && now / 1000 - comment.comment_at > DAY
  // 'timeout' exists in the view alone; the stored state stays 'unreplied'.
  return { id, version, data: { ...comment, reply_state: isLate ? 'timeout' : comment.reply_state } }
}

export function writeComment(
  records: Records,
  customer: Row<'customer'>,
  comment: Pick<CommentData, 'channel_id' | 'text' | 'source_title' | 'comment_at'> & Partial<CommentData>,
): void {
  // `comment` is spread last so that a caller can override the defaults, such as writing one that
  // is already replied.
  const data: Stored = {
    customer_name: customer.name,
    customer_id: customer.id,
    reply_state: 'unreplied',
    ...comment,
  }
  records.add('comment', customer.name, data)
}

/**
 * What an act changes once it succeeds. An entry with reply_state also makes `finish` save with a
 * version instead of touching the row.
 */
const done: Record<CommentAct, Partial<CommentData>> = {
  public_reply: { reply_state: 'replied', public_replied: true },
  private_reply: { reply_state: 'replied', private_replied: true },
  fav: { fav_status: true },
  like: { like_status: true },
}

/** Comments, and what the shop does about them. */
export const commentRoutes = (on: On, work: PlatformWork, access: Access): Route[] => {
  const answering = work.kind<Task>('comment', {
    steps: () => [['processing', 1500]],
    done: 'succeeded',
    failed: 'failed',
    finish({ records }, { data: { comment, action } }) {
      // `find` allows for a comment that has gone in the meantime; then nothing is written.
      const row = records.find('comment', comment)
      // Merged into the current data, so a private reply after a public one leaves public_replied
      // true.
      const data = { ...row?.data, ...done[action] }
      // What was answered isn't answered again by a colleague who hasn't seen it; a like is in nobody's way.
      if (row && 'reply_state' in done[action]) records.save(row, row.version, { data })
      else if (row) records.touch(row, { data })
    },
  })
  const receipt = ({ status }: Work<Task>) => ({ status })
  /** A role may open the comments of one platform only. */
  function check(desk: Desk, platform: unknown) {
    if (!menusOf(desk, access).includes(`comments_${platform}`)) throw refusal(403, '你的角色没有这项权限')
  }
  function accounts(desk: Desk, platform: string) {
    check(desk, platform)
    return desk.records.list('channel').filter(({ data }) => data.platform === platform)
  }
  function get(desk: Desk, id: string): Row {
    const row = desk.records.get('comment', id)
    // The platform comes from the comment's account. If that account isn't found, the menu asked
    // for is `comments_undefined`.
    check(desk, desk.records.find('channel', row.data.channel_id)?.data.platform)
    return row
  }

  return [
    on('GET', '/comments/resources/<platform>', (desk, { params }) => ({
      items: accounts(desk, params.platform).map(({ id, name }) => ({ id, name })),
    })),
    on('POST', '/comments/search', (desk, { body }) => {
      const { platform, q, start, end, channel_ids, states } = body as CommentFilter
      // Accounts of the permitted platform limit the search, so channel_ids from the client can
      // narrow the result but not widen it.
      const ids = accounts(desk, platform).map(({ id }) => id)
      // Both time bounds are inclusive. A bound of 0 and an empty list set no limit. The line
      // break keeps `q` from matching across the end of the title and the start of the name.
      const matches = ({ channel_id, source_title = '', customer_name, comment_at, reply_state }: CommentData) =>
        ids.includes(channel_id) &&
        `${source_title}\n${customer_name}`.includes(q) &&
        (!start || comment_at >= start) &&
        (!end || comment_at <= end) &&
        (!channel_ids.length || channel_ids.includes(channel_id)) &&
        (!states.length || states.includes(reply_state))
      // Viewed before filtering, so that a late comment is found under 'timeout' and no longer
      // under 'unreplied'.
      const found = desk.records
        .list('comment')
        .map(row => view(row, desk.now))
        .filter(({ data }) => matches(data))
        .sort((one, other) => other.data.comment_at - one.data.comment_at)
      return pageOf(found, body)
    }),
    on('GET', '/comments/<id>/customer', (desk, { params }) => {
      const { records } = desk
      const { customer_id, customer_name: name } = storedOf(get(desk, params.id))
      // Without the customers menu the caller still gets the name and the conversation, but not
      // the customer's data.
      const customer = menusOf(desk, access).includes('customers') ? records.find('customer', customer_id) : undefined
      const talk = records.list('conversation').findLast(({ data }) => data.customer_id === customer_id)
      // A tag that no longer exists yields an empty array, which flatMap drops.
      const tags = customer?.data.tag_ids?.flatMap(id => records.find('tag', id)?.name ?? [])
      return { name, conversation_id: talk?.id, customer: customer && { data: { ...customer.data, tags } } }
    }),
    on('POST', '/comments/<id>/actions', (desk, { params, body, key }) => {
      // Fetched outside the callback, so the role is checked before the work is started or found.
      const row = get(desk, params.id)
      return receipt(
        answering.start(desk, key, { ...params, ...body }, () => {
          checkVersion(body.expected_version, row.version)
          // Remembers the key for the query route; a later action replaces it.
          desk.records.touch(row, { data: { ...row.data, last: key } })
          return { comment: row.id, action: body.action as CommentAct, text: String(body.text) }
        }),
      )
    }),
    on('POST', '/comments/<id>/query', (desk, { params }) => {
      const { last } = storedOf(get(desk, params.id))
      if (!last) throw refusal(404, '这条评论还没有提交过操作')
      return receipt(answering.query(desk, last))
    }),
  ]
}
