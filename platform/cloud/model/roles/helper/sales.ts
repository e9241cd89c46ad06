/*
 * Analyses an attached sales table over several passes. `sales` asks for pages until the last
 * result names no further offset, joins them and passes the text to `figuresOf`. The figures then
 * go two ways: `workbookText` lays them out for the new file, and `explained` puts them into
 * words. They are worked out again on each pass, because only the calls in `talk` carry over from
 * one pass to the next.
 */
import { type Cell, sheetsOf } from '#common/table-text.ts'
import { call, type Flow, lastCall, mayCall, reasonOf, type Talk, writtenAs } from '../../talk.ts'
import type { Answer } from '../../writer.ts'

/**
 * Serves for products and for days; for a day, `name` holds the date text.
 */
type Line = { name: string; quantity: number; amount: number }
type Figures = {
  rows: number
  quantity: number
  amount: number
  /** The best first. */
  products: Line[]
  /** By day, the earliest first; empty where the table has no dates. */
  days: Line[]
  /** The number of rows with missing values. */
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
 * Strips currency signs, separators and counting words, so "12 件" is 12. Text that still isn't a
 * number gives NaN, and the caller skips the row.
 */
const numberOf = (cell: Cell | undefined) => {
  const text = String(cell ?? '').replace(/[¥￥,，\s元件份个]/g, '')
  return text === '' ? Number.NaN : Number(text)
}

const cents = (value: number) => Math.round(value * 100) / 100

/**
 * The map keeps the order in which names first appear, which the stable sorts later use to settle
 * ties.
 */
function grouped(lines: Line[]): Line[] {
  const groups = new Map<string, Line>()
  for (const { name, quantity, amount } of lines) {
    const group = groups.get(name) ?? { name, quantity: 0, amount: 0 }
    groups.set(name, { name, quantity: group.quantity + quantity, amount: cents(group.amount + amount) })
  }
  return [...groups.values()]
}

/** Sums up a sales table as the `read` tool returns it; null without columns for products and money. */
export function figuresOf(text: string): Figures | null {
  for (const { rows } of sheetsOf(text)) {
    const top = rows.findIndex(row => row.some(cell => heads.name.test(cell)))
    const head = rows[top] ?? []
    const column = (pattern: RegExp) => head.findIndex(cell => pattern.test(cell))
    const [name, amount, quantity, price, day] = [
      ...[column(heads.name), column(heads.amount), column(heads.quantity), column(heads.price), column(heads.day)],
    ] as [number, number, number, number, number]
    // A sheet needs product names plus either an amount column or both price and quantity.
    // Otherwise the next sheet is tried.
    if (name < 0 || (amount < 0 && (price < 0 || quantity < 0))) continue
    const lines: (Line & { day: string })[] = []
    let skipped = 0
    for (const row of rows.slice(top + 1)) {
      const label = row[name]?.trim() ?? ''
      // The first cell is checked when the product cell is empty, since a total's label often
      // stands at the row's start.
      if (/^(合计|总计|小计|总和)/.test(label || (row[0] ?? ''))) continue
      // Without a quantity column each row counts as one piece sold.
      const count = quantity < 0 ? 1 : numberOf(row[quantity])
      const money = amount < 0 ? count * numberOf(row[price]) : numberOf(row[amount])
      if (!label || Number.isNaN(count) || Number.isNaN(money)) skipped++
      else
        lines.push({ name: label, quantity: count, amount: money, day: day < 0 ? '' : (row[day]?.slice(0, 10) ?? '') })
    }
    // A sheet with headings but no countable rows doesn't end the search.
    if (!lines.length) continue
    const products = grouped(lines).sort((a, b) => b.amount - a.amount)
    const sum = (key: 'quantity' | 'amount') => cents(lines.reduce((total, line) => total + line[key], 0))
    const dated = lines.filter(line => line.day).map(line => ({ ...line, name: line.day }))
    // Days are compared as text, which gives calendar order for year-first dates with padded
    // months and days.
    const days = grouped(dated).sort((a, b) => a.name.localeCompare(b.name))
    return { rows: lines.length, quantity: sum('quantity'), amount: sum('amount'), products, days, skipped }
  }
  return null
}

const money = (value: number) => `${value.toLocaleString('zh-CN', { maximumFractionDigits: 2 })} 元`

/**
 * Captures the file's name and its path from the attachment mark in the message. The extension may
 * be in capitals.
 */
const attached = /\[文件：([^\n]+?\.(?:xlsx|xlsm|csv))，路径 ([^\]\n]+)\]/i

export const hasTable = ({ words, tools }: Talk) => attached.test(words) && tools.includes('read')

/**
 * CSV quoting: a name with a comma, quote or line break is wrapped and its quotes doubled, so it
 * stays in one column.
 */
const quoted = (cell: string) => (/[",\n]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell)

function workbookText({ products, days, amount }: Figures): string {
  // 25 out of 200 gives "12.5%". A total of 0 would divide by zero, hence the fixed "0%".
  const share = (part: number) => (amount ? `${((part / amount) * 100).toFixed(1)}%` : '0%')
  const lines = products.map(line => [quoted(line.name), line.quantity, line.amount, share(line.amount)].join(','))
  const daily = days.map(line => [line.name, line.quantity, line.amount].join(','))
  // Each sheet starts with a marker line that names it, then its headings. The sheet by day is
  // added only if the table had dates.
  return [
    ...['【工作表：按商品】', '商品,数量,金额,占比', ...lines],
    ...(days.length ? ['【工作表：按日期】', '日期,数量,金额', ...daily] : []),
  ].join('\n')
}

function explained(figures: Figures, saved: string): Answer {
  const { products, days, amount, quantity, rows, skipped } = figures
  const [best] = products
  // With a single product this is the same object as `best`; the comparisons below rely on that to
  // leave out the worst seller and change the advice.
  const worst = products.at(-1)
  if (!best || !worst) return { text: '这张表里没有能统计的行。' }
  const share = amount ? Math.round((best.amount / amount) * 100) : 0
  // `toSorted` copies, so `days` keeps its date order. On equal amounts the earlier day wins.
  const top = days.toSorted((a, b) => b.amount - a.amount)[0]
  // Up to eight products are all shown. With nine, the first five and last three appear and the
  // sixth is left out.
  const shown = products.length > 8 ? [...products.slice(0, 5), ...products.slice(-3)] : products
  // A pipe in a name would start a new table cell.
  const table = shown.map(line => `| ${line.name.replaceAll('|', '/')} | ${line.quantity} | ${money(line.amount)} |`)
  return {
    text: [
      `这张表共 **${rows} 笔**，卖出 **${quantity} 件**，合计 **${money(amount)}**。`,
      ['| 商品 | 数量 | 金额 |', '| --- | ---: | ---: |', ...table].join('\n'),
      [
        `- **卖得最好**：${best.name}，${money(best.amount)}，占 ${share}%`,
        ...(worst === best
          ? []
          : [`- **卖得最少**：${worst.name}，${money(worst.amount)}，只卖了 ${worst.quantity} 件`]),
        ...(top && days.length > 1 ? [`- **生意最好的一天**：${top.name}，${money(top.amount)}`] : []),
        ...(skipped ? [`- 有 ${skipped} 行缺商品名或数字，没有计入，请核对`] : []),
      ].join('\n'),
      worst === best
        ? '只有一款商品，先把它的日销量记满两周，再看要不要加新品。'
        : `可以先做一件事：把“${worst.name}”和“${best.name}”配成一份试卖一周。卖不动，就把它的位置让给别的商品。`,
      saved,
    ]
      .filter(Boolean)
      .join('\n\n'),
  }
}

/** Analyses an attached sales table: reads it to its end, writes a workbook with the totals and explains them. */
export const sales: Flow = talk => {
  const [, name = '', path = ''] = attached.exec(talk.words) ?? []
  const reads = talk.done.filter(entry => entry.name === 'read')
  const last = reads.at(-1)
  if (!last) return call('read', { path }, '我先看看这张表。')
  // A failure on any page ends the work, so totals aren't given for half a table.
  if (last.failed) return { text: `这张表没能读出来。${reasonOf(last)}` }
  // The reader's closing note names the next offset while rows remain; its absence means the end
  // was reached.
  const [, offset] = /继续读取请用 offset (\d+)）\s*$/.exec(last.result) ?? []
  if (offset) return call('read', { path, offset: Number(offset) })

  // The note at the end of each page is cut off before joining, or it would land among the table's
  // rows.
  const text = reads.map(({ result }) => result.replace(/\n?（(共 \d+ 行，)?以上是第 [^（）]*）\s*$/, '')).join('\n')
  const figures = figuresOf(text)
  if (!figures)
    return {
      text: '这张表我读到了，但没有找到商品和金额这两列，算不出销售情况。\n\n请确认表头里有“商品”和“金额”（或“单价”和“数量”），改好再发给我。',
    }
  // "a.csv" leads to "a-汇总.xlsx", so the summary has a name of its own beside the source.
  const target = writtenAs(talk, `${name.replace(/\.\w+$/, '')}-汇总.xlsx`)
  if (mayCall(talk, 'write'))
    return call('write', { path: target, content: workbookText(figures) }, '算好了，我把汇总整理成一张新表。')
  const written = lastCall(talk, 'write')
  if (written && !written.failed && mayCall(talk, 'present')) return call('present', { path: target, title: target })
  const trouble = written?.failed ? `汇总表没能保存。${reasonOf(written)}` : ''
  // Without a write call `trouble` is empty, and `explained` filters the empty paragraph out.
  return explained(figures, written && !written.failed ? '完整的汇总在上面的表格里，原表没有改动。' : trouble)
}
