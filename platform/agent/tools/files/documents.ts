import { strFromU8, type Unzipped, unzipSync, zipSync } from 'fflate'
import { Failure } from '#common/failure.ts'
import { plainSheets, type Sheet, sheetsOf } from '#common/table-text.ts'

/**
 * Unpacks the XML of an office document. Guards against zip bombs: more than `most` declared bytes are refused, and a
 * file that unpacks to more than it declares is cut there.
 */
function onlyXml(bytes: Uint8Array, most: number, refusal: string): Unzipped {
  let size = 0
  try {
    const files = unzipSync(bytes, {
      filter({ name, originalSize }) {
        if (!/\.(xml|rels)$/i.test(name)) return false
        size += originalSize
        return size <= most
      },
    })
    if (size <= most) return files
  } catch (error) {
    throw new Failure('这个文件已损坏，或者不是它名字所说的格式，无法读取', { cause: error })
  }
  throw new Failure(refusal)
}

const packed = (files: Unzipped) => Buffer.from(zipSync(files, { level: 0 }))

/** `mammoth` takes about a second for each megabyte. */
const MOST_WORD_XML = 5 * 1024 * 1024
const MOST_SHEET_XML = 100 * 1024 * 1024

/** The text of a web page with its tables, without images, scripts and navigation. */
export async function htmlText(html: string): Promise<string> {
  const { convert } = await import('html-to-text')
  return convert(html, {
    wordwrap: false,
    limits: { maxInputLength: 3_000_000, ellipsis: '…' },
    selectors: [
      { selector: 'img', format: 'skip' },
      { selector: 'a', options: { ignoreHref: true } },
      { selector: 'table', format: 'dataTable', options: { uppercaseHeaderCells: false, maxColumnWidth: 60 } },
      ...['h1', 'h2', 'h3', 'h4', 'h5', 'h6'].map(selector => ({ selector, options: { uppercase: false } })),
      ...['nav', 'footer', 'script', 'style', 'noscript', 'svg'].map(selector => ({ selector, format: 'skip' })),
    ],
  })
}

/** Text between two numbered clauses ends the list, and the next clause is counted from 1 again. */
const interruptedList = /<\/ol>(?!<\/li>)[\s\S]*<ol>/
const UNSURE_NUMBERS =
  '（这份文档的条款由 Word 自动编号，下面读到的编号不可靠，可能每条都是“1.”。说到“第几条”时，请写出条款的内容，并提醒用户以原文编号为准）\n\n'

export async function wordText(bytes: Uint8Array): Promise<string> {
  const refusal = '这个 Word 文档的内容太多，无法读取。请拆成几份，或者只保留需要的部分再试'
  const buffer = packed(onlyXml(bytes, MOST_WORD_XML, refusal))
  const { default: mammoth } = await import('mammoth')
  try {
    // Images would end up in the text as long data URLs.
    const convertImage = mammoth.images.imgElement(async () => ({ src: '' }))
    const { value: html } = await mammoth.convertToHtml({ buffer }, { convertImage })
    return `${interruptedList.test(html) ? UNSURE_NUMBERS : ''}${await htmlText(html)}`
  } catch (error) {
    throw new Failure('这个 Word 文档已损坏，无法读取', { cause: error })
  }
}

export async function readWorkbook(bytes: Uint8Array): Promise<Sheet[]> {
  const files = onlyXml(bytes, MOST_SHEET_XML, '这个表格展开后过大，无法读取。请只保留需要的部分再试')
  const { default: readExcel } = await import('read-excel-file/node')
  const { 'xl/workbook.xml': workbook = new Uint8Array() } = files
  return plainSheets(await readExcel(packed(files)), strFromU8(workbook))
}

const number = /^(-?(?:0|[1-9]\d*))(?:\.(\d+))?(%?)$/
/** Begins with a function, a cell, a text or a calculation. Other texts may begin with "=", too: "=== 新品 ===". */
const formula = /^=[-+\s(]*(?:[A-Z][A-Z\d.]*\(|(?:[^\s=!]+!)?\$?[A-Z]{1,3}\$?\d+(?![\p{L}\d])|"|[\d.]+%?\s*[-+*/^&])/iu

/** Converts numbers and percentages to numeric cells. Codes with leading zeros and long card numbers stay text. */
function typed(text: string): { value: string | number; format?: string } {
  const trimmed = text.trim()
  const [, whole, decimals = '', percent] = number.exec(trimmed) ?? []
  if (whole === undefined) return { value: text }
  const surplus = `${whole}${decimals}`.replace(/^-?0*/, '').length - 15
  if (surplus > 0) {
    // A share that a script has computed, such as 0.23076923076923078: office programs keep fifteen digits.
    const kept = Math.min(decimals.length - surplus, 100)
    if (kept <= 0) return { value: text }
    return typed(
      `${Number(`${whole}.${decimals}`)
        .toFixed(kept)
        .replace(/\.?0+$/, '')}${percent}`,
    )
  }
  const value = Number(percent ? `${trimmed.slice(0, -1)}e-2` : trimmed)
  // Without a format, office programs round off what has more than eleven characters, or show it as 6.9E+12, and of an
  // item "1.10" they show 1.1.
  const isPlain = trimmed.length <= 11 && !decimals.endsWith('0') && (value === 0 || Math.abs(value) >= 0.0001)
  return !percent && isPlain
    ? { value }
    : { value, format: `0${decimals && '.'}${decimals.replace(/./g, '0')}${percent}` }
}

/** The width of a text in columns: East Asian characters take two. */
const widthOf = (text: string) => [...text].reduce((sum, letter) => sum + (letter > '\u2e7f' ? 2 : 1), 0)

/** Writes a workbook with a bold, sticky first row and columns as wide as their content. */
export async function writeWorkbook(text: string): Promise<Buffer> {
  const sheets = sheetsOf(text).filter(({ rows }) => rows.length)
  if (!sheets.length) throw new Failure('没有可以写进表格的内容')
  const computed = sheets.flatMap(({ rows }) => rows.flat()).find(cell => formula.test(cell.trim()))
  if (computed) throw new Failure(`表格里不能写公式，请把“${computed.trim()}”换成算好的数值`)
  const { default: writeExcel } = await import('write-excel-file/node')
  const used = new Set<string>()
  const nameOf = (wanted: string, index: number) => {
    const name =
      wanted
        .replace(/[[\]:*?/\\]/g, ' ')
        .slice(0, 31)
        .trim() || `Sheet${index + 1}`
    const free = used.has(name.toLowerCase()) ? `${name.slice(0, 27)} ${index + 1}` : name
    used.add(free.toLowerCase())
    return free
  }
  return writeExcel(
    sheets.map(({ name, rows }, index) => ({
      sheet: nameOf(name, index),
      data: rows.map((row, at) =>
        row.map(cell => {
          if (cell === '') return null
          return at === 0 ? { value: cell, fontWeight: 'bold' as const } : typed(cell)
        }),
      ),
      columns: Array.from({ length: Math.max(...rows.map(row => row.length)) }, (_, column) => ({
        width: Math.min(48, Math.max(8, ...rows.slice(0, 500).map(row => widthOf(row[column] ?? '') + 2))),
      })),
      stickyRowsCount: 1,
    })),
  ).toBuffer()
}
