/*
 * Builds a small Word package in memory for tests. Paragraphs and clauses are joined into one
 * string, which `wordOf` wraps in the parts that a reader follows from the package root to the
 * text and its numbering.
 */
import { strToU8, zipSync } from 'fflate'

const office = 'http://schemas.openxmlformats.org'
const main = `xmlns:w="${office}/wordprocessingml/2006/main"`
/**
 * The type also serves as the Id, so one list can't hold two relations of the same type.
 */
const relations = (...rows: [type: string, target: string][]) =>
  `<Relationships xmlns="${office}/package/2006/relationships">${rows.map(([type, target]) => `<Relationship Id="${type}" Type="${office}/officeDocument/2006/relationships/${type}" Target="${target}"/>`).join('')}</Relationships>`

/**
 * The text goes into the XML unescaped, so it must not contain "<" or "&".
 */
export const paragraph = (text: string, settings = '') =>
  `<w:p><w:pPr>${settings}</w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`
/** A paragraph that Word counts. */
export const clause = (text: string) => paragraph(text, '<w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr>')

/** A Word document. */
export function wordOf(body: string) {
  const type = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml'
  // A clause refers to number 1, which leads through abstract number 0 to a decimal format at
  // level 0.
  const files = {
    '[Content_Types].xml': `<Types xmlns="${office}/package/2006/content-types"><Override PartName="/word/document.xml" ContentType="${type}"/></Types>`,
    '_rels/.rels': relations(['officeDocument', 'word/document.xml']),
    'word/_rels/document.xml.rels': relations(['numbering', 'numbering.xml']),
    'word/numbering.xml': `<w:numbering ${main}><w:abstractNum w:abstractNumId="0"><w:lvl w:ilvl="0"><w:numFmt w:val="decimal"/></w:lvl></w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`,
    'word/document.xml': `<w:document ${main}><w:body>${body}</w:body></w:document>`,
  }
  return zipSync(Object.fromEntries(Object.entries(files).map(([name, xml]) => [name, strToU8(xml)])))
}
