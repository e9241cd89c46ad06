/*
 * Writes the sample automation rules and webhooks into the records, dated backwards from the
 * caller's time. The rules refer to channels, tags, cards and members by id, and those ids are
 * looked up by name, so addFlows has to run after those rows exist. Rules and webhooks are written
 * as small overrides laid over a blank form, so a field that isn't stated keeps its default. The
 * webhook log is built from the list of push statuses, with a matching reply for each status that
 * has one.
 */
import {
  assignNode,
  automationCondition,
  ifNode,
  newAutomationFlow,
  newAutomationNode,
  sendTextNode,
  waitNode,
} from '#common/channels/flows/factories.ts'
import type { AutomationFlowData } from '#common/channels/flows/records.ts'
import { MESSAGE_FIELD } from '#common/channels/flows/vocabularies.ts'
import { blankWebhook } from '#common/channels/open-platform/form.ts'
import type { WebhookForm } from '#common/channels/open-platform/records.ts'
import { pushLogStatuses } from '#common/channels/open-platform/vocabulary.ts'
import { newToken } from '../../core/secrets.ts'
import { DAY } from '../days.ts'
import type { Records } from '../records.ts'

/** Adds the bakery's automation rules; two of them are enabled. */
export function addFlows(records: Records, { owner, now }: { owner: string; now: number }): void {
  // Takes the first row with this name. An unknown name gives an empty id instead of an error, so
  // renaming a tag, card or member in materials.ts silently unlinks the rule that uses it.
  const idOf = (kind: string, name: string) => records.list(kind).find(row => row.name === name)?.id ?? ''
  const accountOn = (platform: string) =>
    records.list('channel').find(({ data }) => data.platform === platform)?.id ?? ''
  // The names on the left must stay in the order of the platforms on the right; the cast hides a
  // mismatch from the type checker.
  const [douyin, redbook, wecom] = ['douyin', 'xiaohongshu', 'wecom'].map(accountOn) as [string, string, string]
  const says = (...words: string[]) => ({
    mode: 'any' as const,
    items: [automationCondition(MESSAGE_FIELD, 'contain', words)],
  })

  // Keys are the rules' display names, and their order sets the dates below. Schedule times are
  // seconds from midnight: 20 * 3600 + 1800 is 20:30, the shop's closing time.
  const flows: Record<string, Partial<AutomationFlowData>> = {
    企微新对话欢迎语: {
      enabled: true,
      channel_scope: 'selected',
      channel_ids: [wecom],
      trigger: { event: 'conversation_opened', first_only: false, mode: 'any', initiators: ['customer'] },
      nodes: [
        { ...sendTextNode('您好，这里是小满面包房。订蛋糕请告诉我日期和尺寸，茶歇请告诉我份数。'), skip_spoken: true },
      ],
    },
    问到茶歇就打标签: {
      enabled: true,
      execution_limit: 1,
      trigger: {
        event: 'customer_message',
        first_only: false,
        mode: 'custom',
        conditions: says('茶歇', '团购', '下午茶', '开发票'),
      },
      nodes: [{ ...newAutomationNode('tag'), tag_ids: [idOf('tag', '企业茶歇')] }],
    },
    十分钟没留电话就发留资卡: {
      execution_limit: 1,
      channel_scope: 'selected',
      channel_ids: [douyin],
      trigger: { event: 'conversation_opened', first_only: false, mode: 'any' },
      nodes: [
        waitNode(600),
        {
          ...ifNode(
            [automationCondition('is_resource', 'eq', false)],
            [
              sendTextNode('留个电话吧，店长回电跟您确认口味和取货时间。'),
              {
                ...sendTextNode(),
                message_type: 'lead_card',
                skip_closed: true,
                cards: [{ channel_id: douyin, card_id: idOf('card', '预约生日蛋糕') }],
              },
            ],
          ),
          no: [{ ...newAutomationNode('tag'), tag_ids: [idOf('tag', '待回电')] }],
        },
      ],
    },
    忙不过来转给同事: {
      schedule: [1, 2, 3, 4, 5, 6].map(day => ({ day, start: 8 * 3600, end: 20 * 3600 + 1800 })),
      trigger: {
        event: 'agent_no_reply',
        first_only: false,
        mode: 'any',
        timeout_seconds: 600,
        frequency: 'once',
      },
      nodes: [
        {
          ...assignNode('assigned', 'load'),
          member_ids: [idOf('member', '阿南'), idOf('member', '周周')],
        },
      ],
    },
    小红书评论发私信: {
      execution_limit: 1,
      channel_scope: 'selected',
      channel_ids: [redbook],
      trigger: {
        event: 'xhs_comment',
        first_only: false,
        mode: 'custom',
        conditions: says('多少钱', '怎么买', '地址'),
      },
      nodes: [
        waitNode(),
        { ...newAutomationNode('xhs_reply'), text: '您好，价格和地址都发您啦，想要哪款直接告诉我。' },
      ],
    },
  }
  for (const [place, [name, flow]] of Object.entries(flows).entries()) {
    // Rules are five days apart: the first is 30 days old, the fifth 30 - 4 * 5 = 10 days.
    const at = now - (30 - place * 5) * DAY
    // The spread is shallow, so a rule's trigger replaces the default trigger whole and has to be
    // complete.
    const data = { ...newAutomationFlow(), ...flow }
    records.add('automation', name, data, { owner, created_at: at, updated_at: at })
  }
}

/**
 * Keyed by push status; a status without an entry here is logged with a null result.
 */
const answers: Record<string, unknown> = {
  succeeded: { status: 200, body: { code: 0, msg: 'success' } },
  failed: { status: 502, message: 'Bad Gateway' },
  unknown: { status: 200, body: '' },
}

/** Adds the bakery's two webhooks, and an entry of each status to their log. */
export function addWebhooks(records: Records, now: number): void {
  const add = (name: string, form: Partial<WebhookForm>) => {
    // The name is stored on the record itself, so it is taken out of the data.
    const { name: _, ...data } = { ...blankWebhook(), ...form }
    records.add('webhook', name, { ...data, secret: newToken() }, { created_at: now - 20 * DAY })
  }
  // The log entries below repeat this name, so change both together.
  add('新客资通知到店长群', {
    event_type: 'client_become_resource',
    push_platform: 'FeiShu',
    url: 'https://open.feishu.example/robot/7f1c',
  })
  add('会员系统同步', { event_type: 'update_client_attr', url: 'https://member.xiaoman.example/hook', enabled: false })
  // Entries go back one minute at a time: the first is 60 seconds old, the third 180.
  pushLogStatuses.forEach(([status], place) => {
    const body = { 顾客名称: ['周周', '林太太', '阿泽', '小鱼', '老徐', '可可'][place], 渠道: '抖音' }
    records.add(
      'webhook_log',
      '新客资通知到店长群',
      { event_type: 'client_become_resource', body, result: answers[status] ?? null, due: 0 },
      { status, created_at: now - 60 * (place + 1) },
    )
  })
}
