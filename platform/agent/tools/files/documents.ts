import { Failure } from '#common/failure.ts'
import { onlyXml } from './packed.ts'

/** The reader takes about a second for each megabyte. */
const MOST_XML = 5 * 1024 * 1024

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

export async function wordText(bytes: Uint8Array): Promise<string> {
  const buffer = onlyXml(bytes, MOST_XML, '这个 Word 文档的内容太多，无法读取。请拆成几份，或者只保留需要的部分再试')
  const { default: mammoth } = await import('mammoth')
  try {
    // As text a photo would take the place of the words behind it.
    const convertImage = mammoth.images.imgElement(async () => ({ src: '' }))
    return await htmlText((await mammoth.convertToHtml({ buffer }, { convertImage })).value)
  } catch (error) {
    throw new Failure('这个 Word 文档已损坏，无法读取', { cause: error })
  }
}
