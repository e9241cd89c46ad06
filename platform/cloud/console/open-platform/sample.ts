/*
 * Fills a sample shop with two webhooks and a log of past pushes, one for each known status. The
 * log entries are written straight to the records, without going through push.
 */
import { blankWebhook } from '#common/channels/open-platform/form.ts'
import type { WebhookForm } from '#common/channels/open-platform/records.ts'
import { pushLogStatuses } from '#common/channels/open-platform/vocabulary.ts'
import { newToken } from '../../core/secrets.ts'
import { DAY } from '../days.ts'
import type { Records } from '../store/records.ts'

const answers: Record<string, unknown> = {
  succeeded: { status: 200, body: { code: 0, msg: 'success' } },
  failed: { status: 502, message: 'Bad Gateway' },
  unknown: { status: 200, body: '' },
}

/** The bakery tells its group of new leads, and its own till of what customers change. */
export function connectSystems(records: Records, now: number): void {
  const add = (name: string, form: Partial<WebhookForm>) => {
    // The name is stored on the record itself, so it is taken out of the data. Values in the form
    // override the blank webhook's.
    const { name: _, ...data } = { ...blankWebhook(), ...form }
    records.add('webhook', name, { ...data, secret: newToken() }, { created_at: now - 20 * DAY })
  }
  add('新客资通知到店长群', {
    event_type: 'client_become_resource',
    push_platform: 'FeiShu',
    url: 'https://open.feishu.example/robot/7f1c',
  })
  add('会员系统同步', { event_type: 'update_client_attr', url: 'https://member.xiaoman.example/hook', enabled: false })
  pushLogStatuses.forEach(([status], place) => {
    // The position of the status picks the name, and also the age: the first entry is 60 seconds
    // old, the third 180.
    const body = { 顾客名称: ['周周', '林太太', '阿泽', '小鱼', '老徐', '可可'][place], 渠道: '抖音' }
    records.add(
      'webhook_log',
      '新客资通知到店长群',
      { event_type: 'client_become_resource', body, result: answers[status] ?? null, due: 0 },
      { status, created_at: now - 60 * (place + 1) },
    )
  })
}
