import { strFromU8, type Unzipped, unzipSync } from 'fflate'
import { Failure } from '#common/failure.ts'

/** The parts that tell nothing, or whose elements do. */
const KNOWN_PARTS =
  /^(\[Content_Types\]|_rels\/|docProps\/|docMetadata\/|customXml\/|xl\/(_rels|worksheets|drawings|theme|printerSettings|persons)\/|xl\/(workbook|styles|sharedStrings|calcChain|metadata)\.)/
const PARTS: [RegExp, string][] = [
  [/^xl\/(media\/|cellimages)/, '图片'],
  [/^xl\/(charts|chartsheets)\//, '图表'],
  [/^xl\/(comments|threadedComments)/, '批注'],
  [/^xl\/pivot/, '数据透视表'],
]
const OTHER = '其它设置'

/** Elements of sheets, drawings and the workbook itself that `write` never makes. */
const ELEMENTS: Record<string, string> = {
  f: '公式',
  mergeCell: '合并的单元格',
  conditionalFormatting: '条件格式',
  dataValidation: '下拉选项',
  autoFilter: '筛选',
  hyperlink: '链接',
  sp: '图形',
  definedName: '打印区域等设置',
  pageSetup: '打印设置',
}
const FORMAT = '格式'
/** What else a sheet may have without being more than `write` makes. */
const PLAIN_ELEMENTS = new Set(
  [
    'worksheet sheetPr dimension sheetViews sheetView pane selection sheetFormatPr cols col sheetData row c v is t',
    'pageMargins headerFooter phoneticPr ignoredErrors ignoredError mergeCells dataValidations hyperlinks drawing',
    'legacyDrawing',
  ].flatMap(names => names.split(' ')),
)

const attributeOf = (attributes: string, name: string) => new RegExp(`\\s${name}="([^"]*)"`).exec(attributes)?.[1]
const isOn = (attributes: string, name: string) => /^(1|true)$/.test(attributeOf(attributes, name) ?? '')

/** The elements of one name within another, each with what it contains. */
function childrenOf(xml: string, parent: string, name: string): { attributes: string; inner: string }[] {
  const [, inside = ''] = new RegExp(`<(?:\\w+:)?${parent}\\b[^>]*>(.*?)</(?:\\w+:)?${parent}>`, 's').exec(xml) ?? []
  const child = new RegExp(`<(?:\\w+:)?${name}\\b([^>]*?)(?:/>|>(.*?)</(?:\\w+:)?${name}>)`, 'gs')
  return [...inside.matchAll(child)].map(([, attributes = '', inner = '']) => ({ attributes, inner }))
}

/** By id. 2, "0.00", is missing: with it the user has chosen two decimals for all numbers, which `write` never does. */
const BUILT_IN_FORMATS: Record<string, string> = { 0: 'General', 1: '0', 9: '0%', 10: '0.00%' }
const PLAIN_FORMAT = /^(General|0(\.0+)?%?)$/

/** Tells which cell styles differ from the workbook's usual one by more than `write` does, and which are bold. */
function stylesOf(xml: string): (style: number) => 'plain' | 'bold' | 'other' {
  const formats = new Map(
    childrenOf(xml, 'numFmts', 'numFmt').map(({ attributes }) => [
      attributeOf(attributes, 'numFmtId'),
      attributeOf(attributes, 'formatCode') ?? '',
    ]),
  )
  const [fonts, fills, borders] = [
    childrenOf(xml, 'fonts', 'font'),
    childrenOf(xml, 'fills', 'fill'),
    childrenOf(xml, 'borders', 'border'),
  ]
  const bold = /<(\w+:)?b( val="(1|true)")?\s*\/>/
  const styles = childrenOf(xml, 'cellXfs', 'xf').map(({ attributes, inner }) => {
    const idOf = (name: string) => Number(attributeOf(attributes, name) ?? 0)
    const font = fonts[idOf('fontId')]?.inner ?? ''
    const id = attributeOf(attributes, 'numFmtId') ?? '0'
    return {
      look: [font.replace(bold, ''), fills[idOf('fillId')]?.inner, borders[idOf('borderId')]?.inner, inner].join('\n'),
      isBold: bold.test(font),
      format: formats.get(id) ?? BUILT_IN_FORMATS[id] ?? '',
    }
  })
  return at => {
    const style = styles[at]
    if (!style) return 'plain'
    if (style.look !== styles[0]?.look || !PLAIN_FORMAT.test(style.format)) return 'other'
    return style.isBold ? 'bold' : 'plain'
  }
}

function* lossesIn(part: string, xml: string, styleOf: ReturnType<typeof stylesOf>): Iterable<string> {
  const isSheet = part.startsWith('xl/worksheets/')
  let row = 0
  for (const [, name = '', attributes = ''] of xml.matchAll(/<(?:\w+:)?(\w+)([^>]*)>/g)) {
    const named = ELEMENTS[name]
    if (named) yield named
    else if (isSheet && !PLAIN_ELEMENTS.has(name)) yield FORMAT
    if (!isSheet) continue
    if (isOn(attributes, 'hidden') || attributeOf(attributes, 'outlineLevel')) yield '隐藏的行列'
    if (name === 'row') row = Number(attributeOf(attributes, 'r') ?? row + 1)
    const style = attributeOf(attributes, name === 'col' ? 'style' : 's')
    const kind = style ? styleOf(Number(style)) : 'plain'
    // Only the first row is written in bold.
    if (isOn(attributes, 'customHeight') || kind === 'other' || (kind === 'bold' && !(name === 'c' && row === 1)))
      yield FORMAT
  }
}

const LARGEST_XML = 100 * 1024 * 1024

function unpack(bytes: Uint8Array): { names: string[]; files: Unzipped } {
  const names: string[] = []
  let size = 0
  const files = unzipSync(bytes, {
    filter({ name, originalSize }) {
      names.push(name)
      const isRead = /^xl\/(worksheets\/|drawings\/drawing|workbook\.|styles\.|sharedStrings\.)[^/]*xml$/.test(name)
      size += isRead ? originalSize : 0
      return isRead && size <= LARGEST_XML
    },
  })
  if (size > LARGEST_XML) throw new Failure('The workbook is too large to compare')
  return { names, files }
}

/**
 * What a workbook would lose if another one took its place that `write` has made, in the user's words: everything that
 * `write` doesn't make, and whole sheets. Where this is empty, only the values in the cells can differ.
 */
export function lossesOf(former: Uint8Array, made: Uint8Array): string[] {
  const { names, files } = unpack(former)
  const textOf = (from: Unzipped, name: string) => strFromU8(from[name] ?? new Uint8Array())
  const losses = new Set<string>()
  const styleOf = stylesOf(textOf(files, 'xl/styles.xml'))
  for (const name of Object.keys(files))
    if (/^xl\/(worksheets|drawings|workbook)/.test(name))
      for (const loss of lossesIn(name, textOf(files, name), styleOf)) losses.add(loss)
  for (const name of names) {
    const [, loss] = PARTS.find(([pattern]) => pattern.test(name)) ?? []
    if (loss) losses.add(loss)
    else if (!KNOWN_PARTS.test(name)) losses.add(OTHER)
  }
  // A text whose letters differ in their look.
  if (/<(\w+:)?r>/.test(textOf(files, 'xl/sharedStrings.xml'))) losses.add(FORMAT)

  const sheetsIn = (from: Unzipped) => childrenOf(textOf(from, 'xl/workbook.xml'), 'sheets', 'sheet')
  const kept = new Set(sheetsIn(unpack(made).files).map(({ attributes }) => attributeOf(attributes, 'name')))
  for (const { attributes } of sheetsIn(files)) {
    const name = attributeOf(attributes, 'name') ?? ''
    if (!kept.has(name)) losses.add(`工作表“${name.replaceAll('&amp;', '&')}”`)
    else if (attributeOf(attributes, 'state')) losses.add('隐藏的工作表')
  }
  return [...losses]
}
