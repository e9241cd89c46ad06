// Writes cake-sales.xlsx: two weeks of a small cake shop, to be added in the helper. node make-sales.mjs
import writeExcel from 'write-excel-file/node'

/**
 * Name, unit price and the usual number sold on a weekday.
 */
const products = [
  ['草莓奶油蛋糕', 128, 5],
  ['巴斯克芝士', 88, 6],
  ['提拉米苏', 38, 9],
  ['海盐可颂', 12, 26],
  ['抹茶千层', 42, 4],
  ['杏仁饼干', 18, 3],
]
const rows = []
// Sales vary from day to day by -2 to +2, and weekends sell 1.6 times as much. The croissants,
// usually 26, sell 24 on the first day and 43 (41.6 + 3 - 2, rounded) on the first Saturday.
for (let day = 0; day < 14; day++) {
  const date = new Date(Date.UTC(2026, 8, 1 + day))
  const weekend = [0, 6].includes(date.getUTCDay())
  products.forEach(([name, price, usual], at) => {
    const count = Math.max(0, Math.round(usual * (weekend ? 1.6 : 1) + ((day * 7 + at * 5) % 5) - 2))
    if (count) rows.push([{ value: date, format: 'yyyy-mm-dd' }, name, price, count, price * count])
  })
}
const head = ['日期', '商品', '单价', '数量', '金额'].map(value => ({ value, fontWeight: 'bold' }))
await writeExcel([head, ...rows], {
  sheet: '九月上半月',
  columns: [{ width: 12 }, { width: 18 }, { width: 8 }, { width: 8 }, { width: 10 }],
  stickyRowsCount: 1,
}).toFile(new URL('cake-sales.xlsx', import.meta.url).pathname)
