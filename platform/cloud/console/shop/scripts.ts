import { afterwards, cakes, dealings, everyday, gifts, orders, questions } from './exchanges.ts'

/** 客 is the customer, 店 whoever answers for the shop, and 我 the person who uses the program. */
export type Line = { by: '客' | '店' | '我'; text: string }
/** Stands for the customer's own number. */
export const NUMBER = '〔电话〕'

export type Exchange = { topic: string; impressions: string[]; summary: string; lines: Line[] }

export function readExchange(text: string): Exchange {
  const [head = '', ...rows] = text.trim().split('\n')
  const [topic = '', impressions = '', summary = ''] = head.replace(/^# /, '').split('｜')
  const lines = rows.map(row => ({ by: row[0] as Line['by'], text: row.slice(2) }))
  return { topic, impressions: impressions.split('、').filter(Boolean), summary, lines }
}

export const exchanges: readonly Exchange[] = [cakes, everyday, orders, gifts, afterwards, questions, dealings].flatMap(
  text => text.trim().split('\n\n').map(readExchange),
)
