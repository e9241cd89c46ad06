import { Failure } from '#common/failure.ts'
import { checkPacked } from './tables.ts'

/** Text of a page, with its tables and without what only looks good. */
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

export async function wordText(bytes: Buffer): Promise<string> {
  checkPacked(bytes)
  const { default: mammoth } = await import('mammoth')
  try {
    return await htmlText((await mammoth.convertToHtml({ buffer: bytes })).value)
  } catch (error) {
    throw new Failure('这个 Word 文档已损坏，无法读取', { cause: error })
  }
}
