import type { Talk } from '../../talk.ts'
import type { Answer } from '../../writer.ts'
import { type Figures, figuresOf, money } from './figures.ts'
import { call, type Flow, lastCall, mayCall, reasonOf } from './flow.ts'

const attached = /\[文件：([^\n]+?\.(?:xlsx|xlsm|csv))，路径 ([^\]\n]+)\]/i

export const hasTable = ({ words, tools }: Talk) => attached.test(words) && tools.includes('read')

const quoted = (cell: string) => (/[",\n]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell)

function workbookText({ products, days, amount }: Figures): string {
  const share = (part: number) => (amount ? `${((part / amount) * 100).toFixed(1)}%` : '0%')
  const lines = products.map(line => [quoted(line.name), line.quantity, line.amount, share(line.amount)].join(','))
  const daily = days.map(line => [line.name, line.quantity, line.amount].join(','))
  return [
    ...['【工作表：按商品】', '商品,数量,金额,占比', ...lines],
    ...(days.length ? ['【工作表：按日期】', '日期,数量,金额', ...daily] : []),
  ].join('\n')
}

function explained(figures: Figures, saved: string): Answer {
  const { products, days, amount, quantity, rows, skipped } = figures
  const [best] = products
  const worst = products.at(-1)
  if (!best || !worst) return { text: '这张表里没有能统计的行。' }
  const share = amount ? Math.round((best.amount / amount) * 100) : 0
  const top = days.toSorted((a, b) => b.amount - a.amount)[0]
  const shown = products.length > 8 ? [...products.slice(0, 5), ...products.slice(-3)] : products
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

/** Reads the table to its end, adds it up, writes a workbook and explains it. */
export const sales: Flow = talk => {
  const [, name = '', path = ''] = attached.exec(talk.words) ?? []
  const reads = talk.done.filter(entry => entry.name === 'read')
  const last = reads.at(-1)
  if (!last) return call('read', { path }, '我先看看这张表。')
  if (last.failed) return { text: `这张表没能读出来。${reasonOf(last)}` }
  const [, offset] = /继续读取请用 offset (\d+)）\s*$/.exec(last.result) ?? []
  if (offset) return call('read', { path, offset: Number(offset) })

  const text = reads.map(({ result }) => result.replace(/\n?（(共 \d+ 行，)?以上是第 [^（）]*）\s*$/, '')).join('\n')
  const figures = figuresOf(text)
  if (!figures)
    return {
      text: '这张表我读到了，但没有找到商品和金额这两列，算不出销售情况。\n\n请确认表头里有“商品”和“金额”（或“单价”和“数量”），改好再发给我。',
    }
  const target = `${name.replace(/\.\w+$/, '')}-汇总.xlsx`
  if (mayCall(talk, 'write'))
    return call('write', { path: target, content: workbookText(figures) }, '算好了，我把汇总整理成一张新表。')
  const written = lastCall(talk, 'write')
  if (written && !written.failed && mayCall(talk, 'present')) return call('present', { path: target, title: target })
  const trouble = written?.failed ? `汇总表没能保存。${reasonOf(written)}` : ''
  return explained(figures, written && !written.failed ? '完整的汇总在上面的表格里，原表没有改动。' : trouble)
}
