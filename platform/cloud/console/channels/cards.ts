/*
 * Lists an account's cards, shows what one holds, and takes operations that create, update or
 * delete them. A POST only starts work: its callback checks the account, open work and the card's
 * version, and returns the task. The card records change in `finish`, which works from that task.
 * Clients follow an operation by its key, through the GET routes or the query route.
 */
import type { ChannelCardContent, ChannelCardOperation, ChannelCardType } from '#common/channels/accounts.ts'
import { checkVersion, type Route, refusal } from '../../core/route.ts'
import type { On } from '../console-route.ts'
import type { PlatformWork, Work } from '../platform-work.ts'
import type { Desk, Row } from '../store/records.ts'

type Task = { channel_id: string; operation: ChannelCardOperation }

/**
 * Longest card name, in UTF-16 units: a trimmed guide of 26 characters gives a name of its first
 * 20.
 */
const NAME = 20

/** A card is called by the beginning of what it says. */
function contentOf(task: Exclude<ChannelCardOperation, { operation: 'delete' }>) {
  // A delete carries no definition, so callers must handle it before they come here.
  const { type, definition } = task
  const guide = definition.guide.trim()
  // Questions are joined into one line, so ['地址', '营业时间'] becomes '地址、营业时间'. A definition without
  // questions gets the fixed text.
  const description = 'questions' in definition ? definition.questions.join('、') : '留下联系方式，店里回电'
  return { name: guide.slice(0, NAME), data: { type, definition, description } }
}

/** The native cards of Douyin accounts, which the platform makes, changes and removes. */
export const channelCardRoutes = (on: On, work: PlatformWork): Route[] => {
  // Looks a card up within one channel. A card of another channel gets a 404, so the channel in
  // the path can't be used to reach it.
  const cardOn = ({ records }: Desk, channel: string, id: string): Row<'card'> => {
    const card = records.get('card', id)
    if (card.data.channel_id !== channel) throw refusal(404, '记录不存在或已删除')
    return card
  }
  const working = work.kind<Task>('card', {
    done: 'completed',
    failed: 'failed',
    messages: {
      processing: '平台正在处理，请稍后查询。',
      unknown: '平台暂时没有回应，请稍后查询。',
      completed: '卡片已更新',
      failed: '平台没有接受这张卡片，请修改后重试。',
    },
    finish(desk, { data: { channel_id, operation } }) {
      const { records } = desk
      if (operation.operation === 'create') {
        const { name, data } = contentOf(operation)
        records.add('card', name, { ...data, channel_id }, { owner: desk.userId })
        return
      }
      // Looked up anew, because the card may have changed or gone since the operation was started.
      const card = cardOn(desk, channel_id, operation.card_id)
      if (operation.operation === 'delete') records.remove(card)
      else {
        const { name, data } = contentOf(operation)
        // Saves against the version the caller named, not the one just read. The old data goes in
        // first because contentOf returns no channel_id, and without it cardOn and the list would
        // lose the card.
        records.save(card, operation.expected_version, { name, data: { ...card.data, ...data } })
      }
    },
  })
  const told = ({ key, status, message }: Work<Task>) => ({ key, status, message })

  return [
    on('GET', '/channels/<id>/cards', ({ records }, { params, query }) => {
      // Without a type in the query this is null, and no card matches. An empty `q` matches every
      // name.
      const type = query.get('type') as ChannelCardType
      const q = query.get('q') ?? ''
      const items = records
        .list('card')
        .filter(({ name, data }) => data.channel_id === params.id && data.type === type && name.includes(q))
        .map(({ id, name, updated_at, version }) => ({ id, name, type, updated_at, version }))
      return { items, configured: records.get('channel', params.id).status === 'authorized' }
    }),
    on('GET', '/channels/<id>/card-definitions/<card>', (desk, { params }) => {
      const { version, data } = cardOn(desk, params.id, params.card)
      const content = { type: data.type, definition: data.definition } as ChannelCardContent
      return { ...content, version }
    }),
    on('GET', '/channels/<id>/card-operations', (desk, { params }) => ({
      items: working
        .open(desk)
        .filter(({ data }) => data.channel_id === params.id)
        .map(told),
    })),
    on('GET', '/channels/<id>/card-operations/<key>', (desk, { params }) => told(working.find(desk, params.key))),
    on('POST', '/channels/<id>/card-operations', (desk, { params, body, key }) =>
      told(
        working.start(desk, key, { ...params, ...body }, () => {
          const operation = body as ChannelCardOperation
          const account = desk.records.get('channel', params.id)
          if (account.status !== 'authorized') throw refusal(422, '该账号的授权已失效，请重新授权后再试')
          // One open operation per account: its outcome can still change the cards that the next
          // one would be checked against.
          const isWaiting = working.open(desk).some(({ data }) => data.channel_id === account.id)
          if (isWaiting) throw refusal(409, '有一项卡片操作的结果尚未确认，请先查询原请求。')
          // A create has neither a card nor a version to compare.
          if (operation.operation !== 'create')
            checkVersion(operation.expected_version, cardOn(desk, account.id, operation.card_id).version)
          return { channel_id: account.id, operation }
        }),
      ),
    ),
    on('POST', '/channels/<id>/card-operations/<key>/query', (desk, { params }) =>
      told(working.query(desk, params.key)),
    ),
  ]
}
