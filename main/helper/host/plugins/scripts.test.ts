/*
 * Runs the command-line scripts of the skills as child processes and checks their exit status,
 * their printed lines and the files that they draw. The stock calculator comes first, with results
 * and refusals, then the charts. All runs share one temporary folder as working directory, so
 * plain file names in the tests land there, and the folder is removed at the end. The chart tests
 * use different letters for their files to stay out of each other's way.
 */
import { spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'

const folder = mkdtempSync(join(tmpdir(), 'scripts-'))
afterAll(() => rmSync(folder, { recursive: true }))

function run(skill: string, words: readonly string[]) {
  const file = join(import.meta.dirname, skill)
  const { status, stdout, stderr } = spawnSync(process.execPath, [file, ...words], { cwd: folder, encoding: 'utf8' })
  // Keeps only the stream that matters for the outcome, so a refusal printed to stdout would not
  // be seen by the tests.
  return { status, said: (status === 0 ? stdout : stderr).trim().split('\n') }
}

const stock = (words: string) =>
  run('merchant-advisor/skills/corvane-profit-cashflow/scripts/stock.mjs', words.split(' '))

// First row: 12 a day for 2 + 3 + 2 days is 84, less 24 in stock is 60, and 60 at 8 each cost 480.
// In the row with boxes the mean of 10 and 14 is 12; 84 less 24 and 10 leaves 50, which takes
// three boxes of 24. That row gives no 富余 and fits a default of two days.
test.each([
  ['每天=12 到货=2 间隔=3 富余=2 现有=24 进价=8', ['该备：60 份', '要花货款：480 元', '下单时间：今天']],
  // Goods in transit count; boxes are rounded up.
  ['每天=10,14 到货=2 间隔=3 现有=24 在途=10 整箱=24 单位=瓶', ['该备：72 瓶']],
  // 0.1 + 0.2 must not cost a whole box.
  ['每天=0.1 到货=1 间隔=1 富余=1 现有=0 整箱=1', ['该备：1 份']],
  ['每天=0.3 到货=10 间隔=0 富余=0 现有=0', ['该备：3 份']],
  // Nothing is ordered that would spoil.
  ['每天=10 到货=1 间隔=7 现有=15 保质=3', ['该备：25 份', /^提醒：按销量要 85 份/]],
  ['每天=10 到货=5 现有=20', [/^提醒：到货前会断货约 3 天/]],
  ['每天=10 到货=1 现有=500', ['该备：0 份', /^下单时间：不急，剩到 30 份/]],
])('stock: %s', (words, lines) => {
  const { status, said } = stock(words)
  expect(status).toBe(0)
  // A string must equal a whole line, a pattern may match part of one. Order and further lines
  // don't matter.
  for (const line of lines) expect(said).toContainEqual(typeof line === 'string' ? line : expect.stringMatching(line))
})

test.each([
  ['每天=12 到货=3', '还缺“现有”'],
  ['每天=多 到货=3 现有=1', '“每天=多”不对'],
  ['每天=0 到货=3 现有=1', '不用备货'],
  ['每天=1 到货=3 现有=1 颜色=红', '不认识“颜色=红”'],
])('stock refuses %s', (words, sentence) => {
  const { status, said } = stock(words)
  expect([status, said.join()]).toEqual([1, expect.stringContaining(sentence)])
})

const chart = (...words: string[]) => run('productivity-skills/skills/smart-charts/scripts/chart.mjs', words)
const table = (name: string, text: string) => writeFileSync(join(folder, name), text)

test('a chart shows every row of the table and nothing that could run or load, and replaces no file', () => {
  table('a.svg', '我画的')
  table('a (1).svg', '上次的图')
  // One table with a byte order mark, a quoted cell with comma and doubled quotes, a currency
  // sign, markup as a name, a negative number, an empty cell and a sum row. 九月 adds up to 1200 -
  // 300 = 900.
  table('a.csv', '\ufeff商品,九月,十月\n"蛋糕, ""大""","¥1,200",900\n<script>x</script>,-300,\n合计,900,900\n')
  expect(chart('柱', 'a.csv', 'a.svg', '标题=A & B', '单位=元')).toEqual({
    status: 0,
    said: [
      '已画好：a (2).svg（2 行）',
      '没有画合计行：1 行',
      '九月：合计 900，最高是“蛋糕, "大"” 1200',
      '十月：合计 900，最高是“蛋糕, "大"” 900',
    ],
  })
  const [own, last, drawn] = ['a.svg', 'a (1).svg', 'a (2).svg'].map(name => readFileSync(join(folder, name), 'utf8'))
  expect([own, last]).toEqual(['我画的', '上次的图'])
  expect(drawn).toContain('A &amp; B')
  expect(drawn).not.toMatch(/<script|NaN|undefined|href/)
  // One square in the legend and two bars, all in the colour of the first series.
  expect(drawn?.match(/<rect[^>]+rx="3" fill="#ff6a00"/g)).toHaveLength(1 + 2)
})

test('a line has a gap where a day has no number; a pie adds up small parts', () => {
  table('b.csv', '日期,销量\n1日,3\n2日,\n3日,5\n4日,6\n')
  expect(chart('线', 'b.csv', 'b.svg').status).toBe(0)
  const [, way = ''] = /<path d="([^"]+)" fill="none"/.exec(readFileSync(join(folder, 'b.svg'), 'utf8')) ?? []
  // The first day starts the line, the third starts it again after the gap, and only the fourth is
  // joined to its predecessor.
  expect(way.replace(/[^ML]/g, '')).toBe('MML')

  table('c.csv', `渠道,金额\n${Array.from({ length: 12 }, (_, at) => `渠道${at},${100 - at}`).join('\n')}`)
  expect(chart('饼', 'c.csv', 'c.svg').status).toBe(0)
  const pie = readFileSync(join(folder, 'c.svg'), 'utf8')
  const shares = [...pie.matchAll(/>([\d.]+)%</g)].map(([, share]) => Number(share))
  expect([pie.includes('其他'), shares.length]).toEqual([true, 8])
  // Eight shares rounded to one decimal are off by 0.4 at most together, which is within the 0.5
  // that this precision allows.
  expect(shares.reduce((sum, share) => sum + share, 0)).toBeCloseTo(100, 0)
})

test('what can’t be drawn is said in a sentence, and no file is touched', () => {
  table('d.csv', '商品,金额\n蛋糕,待定\n')
  table('e.csv', '商品,金额\n蛋糕,-1\n')
  table('f.csv', '商品,金额\n蛋糕,1.2万\n曲奇,8000\n')
  for (const [words, sentence] of [
    [['柱', 'd.csv', 'd.svg'], '“蛋糕”这一行的“金额”写着“待定”，不是数字'],
    [['饼', 'e.csv', 'd.svg'], '不能有负数'],
    [['柱', 'f.csv', 'd.svg'], '请换成同一个单位'],
    [['柱', 'none.csv', 'd.svg'], '没有找到文件：none.csv'],
    [['柱', 'd.csv', 'd.csv'], '以 .svg 结尾'],
  ] as const)
    expect(chart(...words)).toEqual({ status: 1, said: [expect.stringContaining(sentence)] })
  // The last case names the table itself as the target, so its content shows that the refusal came
  // before any writing.
  expect(readFileSync(join(folder, 'd.csv'), 'utf8')).toContain('待定')
})
