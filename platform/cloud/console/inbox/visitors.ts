import { nameAt } from '../shop/people.ts'
import { exchanges } from '../shop/scripts.ts'
import type { Desk, Row } from '../store/records.ts'
import { hear } from './talks.ts'

const EVERY_MS = 60_000

/** Customers who come while somebody looks at the inbox: each writes an exchange to its end, a line a minute. */
export function createVisitors() {
  let looked = Number.NEGATIVE_INFINITY
  let wrote = Number.NEGATIVE_INFINITY
  let visitor: { customer: Row<'customer'>; lines: string[] } | undefined

  return {
    /** Somebody has the inbox open. */
    look({ now }: Desk) {
      if (now - looked > EVERY_MS) wrote = now - EVERY_MS / 2
      looked = now
    },
    /** Lets the next line come once its time is there. */
    come(desk: Desk) {
      const { records, now } = desk
      const channels = records.list('channel').filter(({ status }) => status === 'authorized')
      if (now - looked > EVERY_MS || now - wrote < EVERY_MS || !channels.length) return
      wrote = now
      if (!visitor?.lines.length) {
        const count = records.list('customer').length
        const channel = channels[count % channels.length]
        const exchange = exchanges[(count * 7) % exchanges.length]
        const phone = `138${String(count).padStart(8, '0')}`
        const data = { channel: String(channel?.data.platform), channel_id: channel?.id, fields: {}, tag_ids: [] }
        const lines = exchange?.lines.filter(({ by }) => by === '客').map(({ text }) => text.replace('〔电话〕', phone))
        visitor = { customer: records.add('customer', nameAt(count), data), lines: lines ?? [] }
      }
      const { customer, lines } = visitor
      hear(desk, { customer, channelId: String(customer.data.channel_id), content: lines.shift() })
    },
  }
}
