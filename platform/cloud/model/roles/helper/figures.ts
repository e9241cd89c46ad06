/*
 * Turns the text of a sales table into totals by product and by day. Sheets are tried in order,
 * and the first with usable columns and at least one countable row gives the result. Its rows
 * become lines, which `grouped` merges twice: once by product and once by day.
 */
import { type Cell, sheetsOf } from '#common/table-text.ts'

/**
 * Also used for days, where `name` holds the day.
 */
export type Line = { name: string; quantity: number; amount: number }
export type Figures = {
  rows: number
  quantity: number
  amount: number
  /** The best first. */
  products: Line[]
  /** By day, the earliest first; empty where the table has no dates. */
  days: Line[]
  /** Rows that couldn't be counted. */
  skipped: number
}

const heads = {
  name: /商品|产品|品名|菜品|款式|项目|名称|品类/,
  amount: /金额|销售额|营业额|实收|收入|总价|小计/,
  quantity: /数量|销量|件数|份数|个数/,
  price: /单价|售价|价格/,
  day: /日期|时间|下单/,
}

/**
 * "¥1,280元" becomes 1280. An empty cell must be NaN, because `Number('')` is 0 and the row would
 * count as a sale of nothing.
 */
const numberOf = (cell: Cell | undefined) => {
  const text = String(cell ?? '').replace(/[¥￥,，\s元件份个]/g, '')
  return text === '' ? Number.NaN : Number(text)
}

const cents = (value: number) => Math.round(value * 100) / 100

function grouped(lines: Line[]): Line[] {
  const groups = new Map<string, Line>()
  for (const { name, quantity, amount } of lines) {
    const group = groups.get(name) ?? { name, quantity: 0, amount: 0 }
    // Rounding after each addition keeps binary fractions from piling up: 0.1 + 0.2 is stored as
    // 0.3.
    groups.set(name, { name, quantity: group.quantity + quantity, amount: cents(group.amount + amount) })
  }
  return [...groups.values()]
}

/** Adds up a table of sales as `read` gives it; null where it has no products or no money. */
export function figuresOf(text: string): Figures | null {
  for (const { rows } of sheetsOf(text)) {
    // Rows above the heading are ignored. Without a heading, `top` is -1, `head` is empty and each
    // column is -1, so the sheet is passed over below.
    const top = rows.findIndex(row => row.some(cell => heads.name.test(cell)))
    const head = rows[top] ?? []
    const column = (pattern: RegExp) => head.findIndex(cell => pattern.test(cell))
    const [name, amount, quantity, price, day] = [
      ...[column(heads.name), column(heads.amount), column(heads.quantity), column(heads.price), column(heads.day)],
    ] as [number, number, number, number, number]
    if (name < 0 || (amount < 0 && (price < 0 || quantity < 0))) continue
    const lines: (Line & { day: string })[] = []
    let skipped = 0
    for (const row of rows.slice(top + 1)) {
      const label = row[name]?.trim() ?? ''
      // Total rows would count the sales twice. They are left out without adding to `skipped`.
      if (/^(合计|总计|小计|总和)/.test(label || (row[0] ?? ''))) continue
      const count = quantity < 0 ? 1 : numberOf(row[quantity])
      // Without an amount column the money is worked out: 3 pieces at 12.5 make 37.5.
      const money = amount < 0 ? count * numberOf(row[price]) : numberOf(row[amount])
      if (!label || Number.isNaN(count) || Number.isNaN(money)) skipped++
      else
        lines.push({ name: label, quantity: count, amount: money, day: day < 0 ? '' : (row[day]?.slice(0, 10) ?? '') })
    }
    if (!lines.length) continue
    const products = grouped(lines).sort((a, b) => b.amount - a.amount)
    const sum = (key: 'quantity' | 'amount') => cents(lines.reduce((total, line) => total + line[key], 0))
    // The day takes the place of the product name, so that `grouped` can merge by day.
    const dated = lines.filter(line => line.day).map(line => ({ ...line, name: line.day }))
    const days = grouped(dated).sort((a, b) => a.name.localeCompare(b.name))
    return { rows: lines.length, quantity: sum('quantity'), amount: sum('amount'), products, days, skipped }
  }
  return null
}

export const money = (value: number) => `${value.toLocaleString('zh-CN', { maximumFractionDigits: 2 })} 元`
