/*
 * Checks reading and writing of office files, mostly by round trips: a workbook is zipped by hand
 * or written from text, read back, and compared as plain rows. Where the reader would hide a
 * detail, such as a cell's number format, the written XML is unzipped and searched instead. Word
 * documents come from the fixture and are compared as text.
 */
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { afterEach, expect, test, vi } from 'vitest'
import { parseRows, sheetsText } from '#common/table-text.ts'
import { readWorkbook, wordText, writeWorkbook } from './documents.ts'
import { clause, paragraph, wordOf } from './fixture.ts'

// The time zone is set through the environment, so it would leak into the next test if left in
// place.
afterEach(() => vi.unstubAllEnvs())

const office = 'http://schemas.openxmlformats.org'
/**
 * The place of a format in this list is also its style index in the workbook, so each format used
 * in a cell has to stand here.
 */
const formats = ['General', 'yyyy/m/d;@', 'h:mm', 'yyyy-mm-dd h:mm', '[h]:mm']

/**
 * A workbook with the same row twice, each cell given by its format and the number that is stored, and with a chart on a
 * sheet of its own.
 */
function workbookOf(cells: readonly (readonly [format: string, stored: number])[], settings = '') {
  const row = (at: number) =>
    `<row r="${at}">${cells.map(([format, stored], column) => `<c r="${String.fromCharCode(65 + column)}${at}" s="${formats.indexOf(format)}"><v>${stored}</v></c>`).join('')}</row>`
  // The chart sheet is listed before the sheet with cells, so a reader that matched sheets to
  // their data by position alone would go wrong.
  const files = {
    'xl/workbook.xml': `<workbook xmlns:r="r"><workbookPr ${settings}/><sheets><sheet name="走势" sheetId="2" r:id="r2"/><sheet name="预约" sheetId="1" r:id="r1"/></sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': `<Relationships><Relationship Id="r1" Type="${office}/officeDocument/2006/relationships/worksheet" Target="sheet.xml"/><Relationship Id="r2" Type="${office}/officeDocument/2006/relationships/chartsheet" Target="chart.xml"/></Relationships>`,
    'xl/styles.xml': `<styleSheet><numFmts>${formats.map((format, at) => `<numFmt numFmtId="${200 + at}" formatCode="${format}"/>`).join('')}</numFmts><cellXfs>${formats.map((_, at) => `<xf numFmtId="${200 + at}"/>`).join('')}</cellXfs></styleSheet>`,
    'xl/sheet.xml': `<worksheet><sheetData>${row(1)}${row(2)}</sheetData></worksheet>`,
  }
  return zipSync(Object.fromEntries(Object.entries(files).map(([name, xml]) => [name, strToU8(xml)])))
}

/**
 * Each entry holds a format, the stored number and what is read. Whole days count dates and
 * fractions are times: 46174 is 2026-06-01, and 10 / 24 of a day is 10:00. A moment 0.2 seconds
 * before midnight rounds up to the next day, and 7.5 days are 180 hours.
 */
const moments = [
  ['yyyy/m/d;@', 46174, '2026-06-01'],
  ['yyyy-mm-dd h:mm', 46174 + 10 / 24, '2026-06-01 10:00'],
  ['yyyy-mm-dd h:mm', 46174 + (24 * 3600 - 0.2) / 86400, '2026-06-02'],
  ['h:mm', 10 / 24, '10:00'],
  ['h:mm', 0, '00:00'],
  ['h:mm', 105 / 86400, '00:01:45'],
  ['[h]:mm', 7.5, '180:00'],
  ['[h]:mm', -1.5 / 24, '-01:30'],
  ['yyyy/m/d;@', 6901234567892, '######'],
  ['General', 0.5, 0.5],
  ['General', 1.1 * 3, 3.3],
] as const

// Day counts that start in 1904 are 1462 lower for the same date. The zones lie on both sides of
// UTC, where a date converted through local time could slip by a day.
test.each([
  ['1900', '', 0, 'Asia/Shanghai'],
  ['1904', 'date1904="1"', 1462, 'America/New_York'],
  ['1904, as other office programs write it', 'date1904="true"', 1462, 'UTC'],
])('dates, times and lengths of a workbook are read as they stand there: %s', async (_, settings, later, zone) => {
  vi.stubEnv('TZ', zone)
  // Only dates move with the starting year: 46174 becomes 44712, while times and lengths such as
  // 7.5 stay as they are.
  const cells = moments.map(([format, stored]) => [format, stored > 366 ? stored - later : stored] as const)
  // If the zone had not taken effect, the cases would pass without testing it.
  expect(Intl.DateTimeFormat().resolvedOptions().timeZone).toBe(zone)
  const sheets = await readWorkbook(workbookOf(cells, settings))
  const texts = moments.map(([, , text]) => text)
  expect(sheets).toEqual([{ name: '预约', rows: [texts, texts] }])
  // The helper changes a workbook by writing down what it has read, the first row as a heading.
  const [again] = await readWorkbook(await writeWorkbook(sheetsText(sheets)))
  // Headings are written as text, so 0.5 comes back as "0.5" in the first row but as a number in
  // the second.
  expect(again).toEqual({ name: '预约', rows: [texts.map(String), texts] })
})

test.each([
  ['a comma in a quoted cell', '"亲，早上好，欢迎光临",5', [['亲，早上好，欢迎光临', '5']]],
  ['more "，" than separators', '亲，早上好，欢迎光临\t5', [['亲，早上好，欢迎光临', '5']]],
  ['quoted commas between semicolons', '"1,5";"2,5\n";"a ""b"", c"', [['1,5', '2,5\n', 'a "b", c']]],
  ['sentences below a head of one cell', '话术\n亲，早上好', [['话术'], ['亲，早上好']]],
  [
    'no other separator in the head',
    '名称，价格\n电视，1,299元',
    [
      ['名称', '价格'],
      ['电视', '1,299元'],
    ],
  ],
  [
    'the name of a section below the head',
    '名称，价格\n面包类\n可颂，9元',
    [['名称', '价格'], ['面包类'], ['可颂', '9元']],
  ],
  [
    'a title with "，" above them',
    '六月销售，单位元\n\n"品名,口味"\t"价格，元"\n可颂\t9',
    [['六月销售，单位元'], ['品名,口味', '价格，元'], ['可颂', '9']],
  ],
])('the cells of a row are told apart: %s', (_, text, rows) => expect(parseRows(text)).toEqual(rows))

test('a list of phrases keeps its cells when a workbook is written anew', async () => {
  const sheets = [{ name: '话术', rows: [['亲，早上好，欢迎光临'], ['您好；请坐\t喝茶;吃糖']] }]
  expect(await readWorkbook(await writeWorkbook(sheetsText(sheets)))).toEqual(sheets)
})

/** The stored value of each cell in the second row, with its number format. */
async function writtenCells(row: string) {
  // The first row is written as headings and never converted, so the values under test go below a
  // made-up one. They can't contain commas themselves.
  const files = unzipSync(await writeWorkbook(`${row.replace(/[^,]+/g, '列')}\n${row}`))
  const xml = (name: string) => strFromU8(files[name] ?? new Uint8Array())
  const formats = new Map(
    [...xml('xl/styles.xml').matchAll(/numFmtId="(\d+)" formatCode="(.+?)"/g)].map(([, id, code]) => [id, code]),
  )
  // Cells name their style by position, so an entry without a number format must still match and
  // take up its place.
  const styles = [...xml('xl/styles.xml').matchAll(/<xf ?(?:numFmtId="(\d+)")?/g)].map(([, id]) => formats.get(id))
  return [...xml('xl/worksheets/sheet1.xml').matchAll(/<c r="[A-Z]+2"(?: s="(\d+)")?( t="s")?><v>(.+?)</g)].map(
    ([, style, text, value]) => (text ? 'text' : [value, style && styles[Number(style)]]),
  )
}

// Fifteen digits are kept: 0.23076923076923078 has seventeen, so two decimals are rounded off. A
// format is expected where a plain number could be shown shortened, as with thirteen characters or
// values below 0.0001.
test('numbers and percentages show all their digits; codes stay text', async () => {
  expect(
    await writtenCells(
      '6901234567892,1234567890.12,0.00005,19.9,0,0.23076923076923078,100.0000000000000001%,0.38%,7%,-12.50%',
    ),
  ).toEqual([
    ['6901234567892', '0'],
    ['1234567890.12', '0.00'],
    ['0.00005', '0.00000'],
    ['19.9', undefined],
    ['0', undefined],
    ['0.230769230769231', '0.000000000000000'],
    ['1', '0%'],
    ['0.0038', '0.00%'],
    ['0.07', '0%'],
    ['-0.125', '0.00%'],
  ])
  expect(await writtenCells('1.10')).toEqual([['1.1', '0.00']])
  // A leading zero, nineteen digits without decimals and a second point each rule out a number.
  expect(await writtenCells('007,6222021234567890123,1.5.2')).toEqual(['text', 'text', 'text'])
})

test.each(['=SUM(B2:B3)', '=B2*C2', "='一月'!B2", '=一月!$B$2', '=-(A1+2)', '=12.5*3', '=sum(b2:b3)'])(
  'a formula is refused, and its value asked for: %s',
  formula => expect(writeWorkbook(`商品,合计\n桃,"${formula}"`)).rejects.toThrow(`请把“${formula}”换成算好的数值`),
)

// What follows the sign decides: "= 5 元" has no operator after its number, so it isn't a
// calculation.
test('a text may begin with a sign of equality', async () => {
  const rows = [['=== 新品 ==='], ['=> 见背面'], ['= 5 元']]
  expect(await readWorkbook(await writeWorkbook(sheetsText([{ name: '价格', rows }])))).toEqual([
    { name: '价格', rows },
  ])
})

// The plain paragraph splits the list in two, and the second clause would be read as number 1
// again.
test('clause numbers that Word counts past other text are marked as unreliable', async () => {
  const [first, second] = [clause('甲方按月付款'), clause('乙方按时送货')]
  expect(await wordText(wordOf(first + second))).toBe(' 1. 甲方按月付款\n 2. 乙方按时送货')
  expect(await wordText(wordOf(first + paragraph('遇节假日顺延') + second))).toMatch(/^（.*编号不可靠.*）\n/)
})
