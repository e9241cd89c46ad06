/*
 * Searches comments and sends the shop's replies, likes and favourites. An action is platform
 * work: the request notes its key on the comment, and the comment's state changes when the work
 * ends. A query needs just the comment's id, since it finds the work through that key. Every route
 * checks the member's permission for the comment's platform before it reads or starts anything.
 */
import type { CommentAct, CommentData, CommentFilter, CommentItem } from '#common/channels/comments.ts'
import { checkVersion, type Route, refusal } from '../../core/route.ts'
import { type OnRequest, pageOf } from '../console-route.ts'
import { DAY } from '../days.ts'
import type { StoredComment } from '../inbox/talks.ts'
import { type Access, menusOf } from '../permissions.ts'
import type { PlatformWork, Work } from '../platform-work.ts'
import type { Row, Session } from '../records.ts'

type Task = { comment: string; action: CommentAct; text: string }
const storedOf = ({ data }: Row) => data as StoredComment

/** A comment that is unanswered for a day is late. */
function view({ id, version, data }: Row, now: number): CommentItem {
  // The link to the customer and the key of the last action stay inside the cloud.
  const { customer_id: _, last: __, ...comment } = data as StoredComment
  // The comment's time is in seconds and the clock in milliseconds. At exactly one DAY a comment
  // isn't late yet.
  const isLate = comment.reply_state === 'unreplied' && now / 1000 - comment.comment_at > DAY
  // Lateness is worked out at each reading and isn't written to the record, which stays
  // 'unreplied'.
  return { id, version, data: { ...comment, reply_state: isLate ? 'timeout' : comment.reply_state } }
}

/**
 * What a comment gains once the platform has accepted the action. An entry with a reply_state
 * counts as a reply and raises the version.
 */
const done: Record<CommentAct, Partial<CommentData>> = {
  public_reply: { reply_state: 'replied', public_replied: true },
  private_reply: { reply_state: 'replied', private_replied: true },
  fav: { fav_status: true },
  like: { like_status: true },
}

/** Comments, and the shop's replies and likes. */
export const commentRoutes = (on: OnRequest, work: PlatformWork, access: Access): Route[] => {
  const answering = work.kind<Task>('comment', {
    steps: () => [['processing', 1500]],
    done: 'succeeded',
    failed: 'failed',
    // Looks the comment up again: it may be gone by now, in which case nothing is written, or it
    // may have gained a like that must be kept.
    finish({ records }, { data: { comment, action } }) {
      const row = records.find('comment', comment)
      const data = { ...row?.data, ...done[action] }
      // A reply raises the version, so that a colleague with an older view can't send it again; a like doesn't.
      if (row && 'reply_state' in done[action]) records.save(row, row.version, { data })
      else if (row) records.touch(row, { data })
    },
  })
  const receipt = ({ status }: Work<Task>) => ({ status })
  /** A role's permission for comments may cover one platform only. */
  function check(session: Session, platform: unknown) {
    // The platform is part of the menu's name, so a role with comments_wx_video sees the comments
    // of wx_video and no others through it.
    if (!menusOf(session, access).includes(`comments_${platform}`)) throw refusal(403, '你的角色没有这项权限')
  }
  function accounts(session: Session, platform: string) {
    check(session, platform)
    return session.records.list('channel').filter(({ data }) => data.platform === platform)
  }
  function get(session: Session, id: string): Row {
    // The platform is known only through the comment's account, so the comment is read first and
    // the permission checked before it is handed on.
    const row = session.records.get('comment', id)
    check(session, session.records.find('channel', row.data.channel_id)?.data.platform)
    return row
  }

  return [
    on('GET', '/comments/resources/<platform>', (session, { params }) => ({
      items: accounts(session, params.platform).map(({ id, name }) => ({ id, name })),
    })),
    on('POST', '/comments/search', (session, { body }) => {
      const { platform, q, start, end, channel_ids, states } = body as CommentFilter
      // Checks the permission and limits the search to accounts of this platform, even if
      // channel_ids names others.
      const ids = accounts(session, platform).map(({ id }) => id)
      // Empty lists and a start or end of 0 set no limit; otherwise both ends of the period are
      // included.
      const matches = ({ channel_id, source_title = '', customer_name, comment_at, reply_state }: CommentData) =>
        ids.includes(channel_id) &&
        `${source_title}\n${customer_name}`.includes(q) &&
        (!start || comment_at >= start) &&
        (!end || comment_at <= end) &&
        (!channel_ids.length || channel_ids.includes(channel_id)) &&
        (!states.length || states.includes(reply_state))
      // The view is made before filtering, so that 'timeout' can be searched for and 'unreplied'
      // leaves out late comments. Newest come first.
      const found = session.records
        .list('comment')
        .map(row => view(row, session.now))
        .filter(({ data }) => matches(data))
        .sort((one, other) => other.data.comment_at - one.data.comment_at)
      return pageOf(found, body)
    }),
    on('GET', '/comments/<id>/customer', (session, { params }) => {
      const { records } = session
      const { customer_id, customer_name: name } = storedOf(get(session, params.id))
      // Without the customers menu the answer still has the name and the conversation, but no
      // customer data.
      const customer = menusOf(session, access).includes('customers')
        ? records.find('customer', customer_id)
        : undefined
      // The last conversation in the records' order is the one to open.
      const talk = records.list('conversation').findLast(({ data }) => data.customer_id === customer_id)
      // Ids become names, and a tag that no longer exists is dropped.
      const tags = customer?.data.tag_ids?.flatMap(id => records.find('tag', id)?.name ?? [])
      return { name, conversation_id: talk?.id, customer: customer && { data: { ...customer.data, tags } } }
    }),
    on('POST', '/comments/<id>/actions', (session, { params, body, key }) => {
      const row = get(session, params.id)
      return receipt(
        answering.start(session, key, { ...params, ...body }, () => {
          const action = body.action as CommentAct
          const { public_replied, private_replied } = storedOf(row)
          // Public and private replies are counted apart, and a like or favourite is never a
          // second reply. After a public reply, a first private one passes with the old version,
          // but another public one must show the current version.
          const isSecond = action === 'public_reply' ? public_replied : action === 'private_reply' && private_replied
          // The first reply raises the version only once the platform has it, after the page has read the list again.
          if (isSecond) checkVersion(body.expected_version, row.version)
          // Remembers the key for the query route. It is touched rather than saved, so that
          // sending the action doesn't itself make the page's version outdated.
          session.records.touch(row, { data: { ...row.data, last: key } })
          return { comment: row.id, action, text: String(body.text) }
        }),
      )
    }),
    on('POST', '/comments/<id>/query', (session, { params }) => {
      // Just the most recent action can be queried this way, as each new one replaces the key.
      const { last } = storedOf(get(session, params.id))
      if (!last) throw refusal(404, '这条评论还没有提交过操作')
      return receipt(answering.query(session, last))
    }),
  ]
}
