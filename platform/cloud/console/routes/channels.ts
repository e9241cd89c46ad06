/*
 * Connects, controls and revokes the shop's channel accounts, and manages the cards on them.
 * Connecting, revoking and changing a card are each a kind of platform work: a POST starts it
 * under the request's key, a query moves it on, and its `finish` writes the result to the records.
 * So the records change when the work ends, not when it is asked for. Checks for a new request sit
 * in the callback given to `start`, and the pages see a reduced view of the work.
 */
import type {
  ChannelAuthorization,
  ChannelAuthorizationMode,
  ChannelCardContent,
  ChannelCardOperation,
  ChannelCardType,
  ChannelContract,
  ChannelPlatform,
} from '#common/channels/accounts.ts'
import type { PlainRecord } from '#common/checks.ts'
import { channelPlatforms } from '#common/console/platforms.ts'
import { authorizationHosts, partnerPage } from '#common/product.ts'
import { codePicture } from '../../core/code-picture.ts'
import { checkVersion, type Route, refusal } from '../../core/route.ts'
import type { OnRequest } from '../console-route.ts'
import type { PlatformWork, Work } from '../platform-work.ts'
import type { Records, Row, Session } from '../records.ts'

/** How accounts are connected; platforms without an entry use OAuth on their own page. */
const modes: Partial<Record<ChannelPlatform, readonly ChannelAuthorizationMode[]>> = {
  bilibili: ['guide'],
  wechat_shop: ['shop'],
  wecom: ['scan', 'manual'],
  wx_video: ['device', 'association'],
  wechat_personal: ['device', 'association'],
}
/**
 * Still listed among the contracts, but an attempt to connect one is refused.
 */
const notSetUp: readonly string[] = ['wechat_mini']
const notRevocable: readonly string[] = ['wechat_mini', 'bilibili']

/** What the local cloud supports of each platform. */
const contracts: readonly ChannelContract[] = channelPlatforms.map(([id, name]) => ({
  id,
  name,
  description: `接入${name}，统一接收与回复顾客消息。`,
  modes: modes[id] ?? ['oauth'],
  configured: !notSetUp.includes(id),
  revoke_configured: !notRevocable.includes(id),
  scan_provinces: id === 'wecom' ? ['浙江省', '上海市', '江苏省', '广东省', '北京市'] : [],
  ...(id === 'bilibili' && { entry_url: partnerPage }),
}))

/**
 * How long an attempt stays pending in the modes that wait for a person.
 */
const AUTHORIZING_MS = 6000
/** Seconds until a platform's authorisation page expires. */
const PAGE_LIFE = 600

/**
 * What is kept of an attempt. `expires_at` is in seconds, while the session's clock runs in
 * milliseconds.
 */
type Attempt = { platform: ChannelPlatform; mode: string; name: string; expires_at: number }

/** Typed credentials are accepted at once; the other modes wait for a scan or a consent. */
const isTyped = (mode: string) => ['manual', 'shop', 'association'].includes(mode)

/**
 * Takes an unchecked value from a request; a platform that isn't known gives undefined.
 */
const contractOf = (platform: unknown) => contracts.find(({ id }) => id === platform)

/** Renews the platform's account that has lost its authorisation, or else adds a new account. */
function connect({ records, userId }: Session, { platform, name }: Attempt) {
  // Accounts of the same platform with any status but 'authorized' qualify, and the first one
  // found is renewed. The name worked out for the attempt is then not used.
  const lost = records.list('channel').find(({ data, status }) => data.platform === platform && status !== 'authorized')
  if (lost) records.save(lost, lost.version, { status: 'authorized', data: { ...lost.data, authorized: true } })
  else {
    // A new account receives at once and belongs to the member who started the attempt.
    const data = { platform, authorized: true, reception_enabled: true }
    records.add('channel', name, data, { status: 'authorized', owner: userId })
  }
}

/**
 * Manual credentials bring their own name, an association takes over the name of the partner
 * account, and the other modes get a numbered one. The partner must still be authorised, or
 * nothing is started.
 */
function nameFor(records: Records, platform: unknown, mode: unknown, form: PlainRecord): string {
  if (mode === 'manual') return String(form.name).trim()
  if (mode === 'association') {
    const partner = records.get('channel', form.channel_id)
    if (partner.status !== 'authorized') throw refusal(422, '关联账号的授权已失效，请重新选择')
    return partner.name
  }
  // Counts the platform's accounts whatever their status. The first gets no number; with one
  // already there, the next ends in 2.
  const count = records.list('channel').filter(({ data }) => data.platform === platform).length
  return `${contractOf(platform)?.name} · 小满${count ? ` ${count + 1}` : ''}`
}

/**
 * The page or the code to scan is offered only while the attempt is open. Both carry the id of the
 * work, not the request key under which the attempt is looked up.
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

/** The shop's accounts on the platforms. No platform is contacted: an authorisation succeeds after a few seconds. */
export const channelRoutes = (on: OnRequest, work: PlatformWork): Route[] => {
  const authorizing = work.kind<Attempt>('authorization', {
    // Without steps the attempt succeeds within the request that starts it, which is how manual
    // credentials are answered.
    steps: ({ mode }) => (isTyped(mode) ? [] : [['pending', AUTHORIZING_MS]]),
    done: 'succeeded',
    failed: 'failed',
    messages: {
      pending: '请在平台上同意授权，完成后回到这里查询。',
      unknown: '平台暂时没有回应，请稍后查询。',
      succeeded: '账号已接入，可以接待顾客了。',
      failed: '平台拒绝了这次授权，请重新发起。',
    },
    finish: (session, { data }) => connect(session, data),
  })
  // While a revocation is open, its key stands in the account's data as `revocation_key`. It is
  // set by the route below and taken out by both endings, so that a later revocation can start.
  const revoking = work.kind<{ channel_id: string }>('revocation', {
    done: 'revoked',
    failed: 'failed',
    messages: {
      processing: '平台正在取消授权，请稍后查询。',
      unknown: '平台暂时没有回应，请稍后查询。',
      revoked: '授权已取消。',
      failed: '平台没有取消授权，账号仍可使用。',
    },
    // Reads the account again, since it may have changed while the platform was working. The key
    // is removed by leaving it out of the new data.
    finish({ records }, { data }) {
      const account = records.get('channel', data.channel_id)
      const { revocation_key: _, ...left } = account.data
      records.save(account, account.version, { status: 'revoked', data: { ...left, authorized: false } })
    },
    // The account stays as it was apart from the key. `touch` doesn't raise the version, so a page
    // that has the account open can still save or try again.
    fail({ records }, { data }) {
      const account = records.get('channel', data.channel_id)
      const { revocation_key: _, ...left } = account.data
      records.touch(account, { data: left })
    },
  })
  // Keeps the key and the work's data out of the answer.
  const told = ({ status, message }: Work) => ({ status, message })

  return [
    on('GET', '/channels', ({ records }) => ({
      contracts,
      items: records.list('channel').map(({ owner: _, position: __, ...account }) => account),
    })),
    on('PUT', '/channels/<id>/controls', ({ records }, { params, body }) => {
      // The old data is spread first, because the object given here takes its place as a whole.
      // The version comes from the page, so a switch made from an outdated view is a conflict.
      const account = records.get('channel', params.id)
      const { operation, value, expected_version } = body
      const key = operation === 'reception' ? 'reception_enabled' : String(operation)
      return records.save(account, expected_version, { data: { ...account.data, [key]: value } })
    }),

    on('POST', '/channels/<id>/revocations', (session, { params, body, key }) => {
      const { records } = session
      // The path's id is part of the request, so a key can't be used again for another account.
      // The version and the open revocation are checked in the callback: checked earlier, they
      // would refuse a repetition of the very request that set the key.
      const revocation = revoking.start(session, key, { ...params, ...body }, () => {
        const account = records.get('channel', params.id)
        checkVersion(body.expected_version, account.version)
        if (account.data.revocation_key) throw refusal(409, '该账号有一项撤销尚未确认，请先查询原请求')
        return { channel_id: account.id }
      })
      // Read after the start, which may already have finished the work and changed the account.
      // Marking an ended revocation would put back the key that its ending has just removed, and
      // block the next one.
      const account = records.get('channel', params.id)
      if (!revocation.ended) records.touch(account, { data: { ...account.data, revocation_key: revocation.key } })
      return told(revocation)
    }),
    on('POST', '/channels/<id>/revocations/<key>/query', (session, { params }) =>
      told(revoking.query(session, params.key)),
    ),

    on('POST', '/channel-authorizations', (session, { body, key }) => {
      const { platform, mode } = body
      // An unknown platform and one that isn't set up get the same refusal.
      const attempt = authorizing.start(session, key, body, () => {
        const contract = contractOf(platform)
        if (!contract?.configured) throw refusal(409, '该平台的授权服务尚未开通')
        const name = nameFor(session.records, platform, mode, body.form as PlainRecord)
        // Milliseconds become whole seconds first: at 1700000000500 the attempt expires at
        // 1700000600.
        const expires_at = Math.floor(session.now / 1000) + PAGE_LIFE
        // Of the typed form nothing but a name can reach the attempt, so the credentials don't
        // become part of the stored work.
        return { platform: contract.id, mode: String(mode), name, expires_at }
      })
      return attemptView(attempt)
    }),
    on('GET', '/channel-authorizations/<key>', (session, { params }) =>
      attemptView(authorizing.find(session, params.key)),
    ),
    on('POST', '/channel-authorizations/<key>/query', (session, { params }) =>
      attemptView(authorizing.query(session, params.key)),
    ),
  ]
}

/**
 * The whole operation is kept until the platform has answered, as its content is needed to write
 * the card.
 */
type Task = { channel_id: string; operation: ChannelCardOperation }

/**
 * The longest name of a card, in characters.
 */
const NAME = 20

/** A card is named after the first characters of its guide text. */
function contentOf(task: Exclude<ChannelCardOperation, { operation: 'delete' }>) {
  // The guide is trimmed before it is cut, so leading spaces use up none of the name. A guide of
  // six characters such as 想了解什么？ is the whole name.
  const { type, definition } = task
  const guide = definition.guide.trim()
  // Questions are joined into one line, ['价格', '地址'] giving 价格、地址; a card without questions gets a
  // fixed text.
  const description = 'questions' in definition ? definition.questions.join('、') : '留下联系方式，店里回电'
  return { name: guide.slice(0, NAME), data: { type, definition, description } }
}

/** The native cards of Douyin accounts. The platform creates, changes and deletes them, so each request is polled. */
export const channelCardRoutes = (on: OnRequest, work: PlatformWork): Route[] => {
  // Finding a card by id isn't enough, since the id may belong to another account's card. Such a
  // card is answered with a 404, as if it didn't exist.
  const cardOn = ({ records }: Session, channel: string, id: string): Row<'card'> => {
    const card = records.get('card', id)
    if (card.data.channel_id !== channel) throw refusal(404, '记录不存在或已删除')
    return card
  }
  // No steps are given, so an operation can be completed by its first request unless the platform
  // holds it or gives no answer.
  const working = work.kind<Task>('card', {
    done: 'completed',
    failed: 'failed',
    messages: {
      processing: '平台正在处理，请稍后查询。',
      unknown: '平台暂时没有回应，请稍后查询。',
      completed: '卡片已更新',
      failed: '平台没有接受这张卡片，请修改后重试。',
    },
    // Runs when the platform has accepted the operation. Changing a card compares the expected
    // version once more, because the card may have been saved since the request was checked.
    finish(session, { data: { channel_id, operation } }) {
      const { records } = session
      if (operation.operation === 'create') {
        const { name, data } = contentOf(operation)
        // The content knows nothing of the account, so a new card has to be given its channel
        // here; `cardOn` relies on it.
        records.add('card', name, { ...data, channel_id }, { owner: session.userId })
        return
      }
      const card = cardOn(session, channel_id, operation.card_id)
      if (operation.operation === 'delete') records.remove(card)
      else {
        const { name, data } = contentOf(operation)
        // The old data stays underneath, which keeps the card's channel_id.
        records.save(card, operation.expected_version, { name, data: { ...card.data, ...data } })
      }
    },
  })
  // The key is included here, so that a page that finds an open operation in the list can query
  // it.
  const told = ({ key, status, message }: Work<Task>) => ({ key, status, message })

  return [
    on('GET', '/channels/<id>/cards', ({ records }, { params, query }) => {
      const type = query.get('type') as ChannelCardType
      const q = query.get('q') ?? ''
      // An empty search matches every name, and upper and lower case are distinct.
      const items = records
        .list('card')
        .filter(({ name, data }) => data.channel_id === params.id && data.type === type && name.includes(q))
        .map(({ id, name, updated_at, version }) => ({ id, name, type, updated_at, version }))
      // Cards of an account that has lost its authorisation are still listed; `configured` tells
      // the page that they can't be changed now.
      return { items, configured: records.get('channel', params.id).status === 'authorized' }
    }),
    on('GET', '/channels/<id>/card-definitions/<card>', (session, { params }) => {
      const { version, data } = cardOn(session, params.id, params.card)
      const content = { type: data.type, definition: data.definition } as ChannelCardContent
      return { ...content, version }
    }),
    on('GET', '/channels/<id>/card-operations', (session, { params }) => ({
      items: working
        .open(session)
        .filter(({ data }) => data.channel_id === params.id)
        .map(told),
    })),
    on('GET', '/channels/<id>/card-operations/<key>', (session, { params }) => told(working.find(session, params.key))),
    on('POST', '/channels/<id>/card-operations', (session, { params, body, key }) =>
      told(
        working.start(session, key, { ...params, ...body }, () => {
          // The checks run from the account to the card: it must be authorised, have no open
          // operation, and the card must still have the version the page saw.
          const operation = body as ChannelCardOperation
          const account = session.records.get('channel', params.id)
          if (account.status !== 'authorized') throw refusal(422, '该账号的授权已失效，请重新授权后再试')
          // Open work of other accounts doesn't count, so two accounts can be worked on side by
          // side.
          const isWaiting = working.open(session).some(({ data }) => data.channel_id === account.id)
          if (isWaiting) throw refusal(409, '有一项卡片操作的结果尚未确认，请先查询原请求。')
          // A new card has no version to compare. For the others `cardOn` also refuses a card of
          // another account.
          if (operation.operation !== 'create')
            checkVersion(operation.expected_version, cardOn(session, account.id, operation.card_id).version)
          return { channel_id: account.id, operation }
        }),
      ),
    ),
    on('POST', '/channels/<id>/card-operations/<key>/query', (session, { params }) =>
      told(working.query(session, params.key)),
    ),
  ]
}
