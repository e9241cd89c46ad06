import { cakes, everyday, orders } from './exchanges.ts'

export type Line = { fromCustomer: boolean; text: string }
export type Exchange = { topic: string; impressions: string[]; summary: string; lines: Line[] }

export function readExchange(text: string): Exchange {
  const [head = '', ...rows] = text.trim().split('\n')
  const [topic = '', impressions = '', summary = ''] = head.replace(/^# /, '').split('｜')
  const lines = rows.map(row => ({ fromCustomer: row.startsWith('客：'), text: row.slice(2) }))
  return { topic, impressions: impressions.split('、'), summary, lines }
}

export const exchanges: readonly Exchange[] = [cakes, everyday, orders].flatMap(text =>
  text.trim().split('\n\n').map(readExchange),
)
