/*
 * Checks which losses are named when a new workbook would replace an existing one. Each case
 * alters the parts inside a freshly written workbook and compares the result with an unaltered one
 * made from the same text. An empty list means that nothing would be lost.
 */
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { writeWorkbook } from './documents.ts'
import { lossesOf } from './workbook-loss.ts'

/**
 * The cases rely on this exact content: the price 20 is the cell B2, and 95% brings in the format
 * `0%`.
 */
const prices = '【工作表：价目】\n商品,价格,折扣\n拿铁,20,95%\n条码 6901234567892,3.5,0.38%'

/** A written workbook with further parts, or with a text in its first sheet or its styles replaced. */
async function changed(changes: [part: string, from: string, to: string][]): Promise<Uint8Array> {
  const files = unzipSync(await writeWorkbook(prices))
  for (const [part, from, to] of changes) {
    // A part that the workbook lacks starts as an empty text, so a change can also add one.
    const text = strFromU8(files[part] ?? new Uint8Array())
    // Otherwise a replacement that finds nothing would leave the workbook as it was, and the case
    // would test nothing.
    if (!text.includes(from)) throw new Error(`${part} has no ${from}`)
    files[part] = strToU8(text.replace(from, to))
  }
  return zipSync(files)
}

const sheet = 'xl/worksheets/sheet1.xml'
const styles = 'xl/styles.xml'

// The order of the expected losses counts too. The second case guards against false alarms:
// without it, a workbook that was merely saved again by an office program could seem to lose
// something.
test.each<[what: string, changes: [part: string, from: string, to: string][], losses: string[]]>([
  ['nothing more', [], []],
  [
    'what office programs add when they save it',
    [
      ['xl/theme/theme1.xml', '', '<theme/>'],
      ['docProps/app.xml', '', '<Properties/>'],
      [sheet, '<sheetData>', '<sheetFormatPr defaultRowHeight="14.25"/><sheetData>'],
      [sheet, '</sheetData>', '</sheetData><phoneticPr fontId="1" type="noConversion"/><pageMargins left="0.7"/>'],
      [styles, '<xf ></xf>', '<xf numFmtId="0"></xf>'],
    ],
    [],
  ],
  ['a formula', [[sheet, '<v>20</v>', '<f>A1*2</f><v>20</v>']], ['公式']],
  [
    'a picture and a chart',
    [
      ['xl/media/image1.png', '', 'x'],
      ['xl/charts/chart1.xml', '', '<chart/>'],
      ['xl/drawings/drawing1.xml', '', '<xdr:wsDr><xdr:pic/><xdr:graphicFrame/></xdr:wsDr>'],
      [sheet, '</sheetData>', '</sheetData><drawing r:id="rId1"/>'],
    ],
    ['图片', '图表'],
  ],
  ['a colour', [[styles, '<xf numFmtId', '<xf fillId="1" numFmtId']], ['格式']],
  ['a price as money', [[styles, 'formatCode="0%"', 'formatCode="¥0.00"']], ['格式']],
  ['a sum in bold', [[sheet, '<c r="B2"', '<c r="B2" s="1"']], ['格式']],
  ['a hidden row', [[sheet, '<row r="2"', '<row r="2" hidden="1"']], ['隐藏的行列']],
  [
    'another sheet',
    [['xl/workbook.xml', '</sheets>', '<sheet r:id="rId9" sheetId="2" name="库存"/></sheets>']],
    ['工作表“库存”'],
  ],
  ['a part of an unknown kind', [['xl/slicers/slicer1.xml', '', '<slicers/>']], ['其它设置']],
])('what a new workbook lacks of one with %s', async (_, changes, losses) => {
  expect(lossesOf(await changed(changes), await writeWorkbook(prices))).toEqual(losses)
})
