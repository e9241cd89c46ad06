/*
 * Turns report data into the bytes of an xlsx workbook. `createReportWorkbook` maps the sheets
 * that `reportSheets` lays out to bordered cells under a bold, grey heading row, and passes them
 * to the library together with a feature that adds the document properties. The import here is of
 * a type and vanishes at run time, so loading this module doesn't load the library.
 */
import type writeXlsxFile from 'write-excel-file/node'
import { type ReportData, reportSheets } from '#common/console/figures.ts'
import { product } from '#common/product.ts'

/**
 * Taken from the library's own signature, so that a change to its options shows up here as a type
 * error.
 */
type Options = NonNullable<Parameters<typeof writeXlsxFile>[1]>
type Feature = NonNullable<Options['features']>[number]

const author = product.documentAuthor

/** The workbook's author and times, in the file `docProps/core.xml`: the library has no option for them. */
const properties = (now: string): Feature => ({
  files: {
    transform: {
      '[Content_Types].xml': {
        // A part of the package needs a declared content type; this entry declares the one added
        // under `write`.
        insert: () =>
          '<Override PartName="/docProps/core.xml" ContentType="application/vnd.openxmlformats-package.core-properties+xml"/>',
      },
      '_rels/.rels': {
        // Programs find the properties by following this relationship from the package's root, not
        // by the file's name.
        insert: () =>
          '<Relationship Id="rIdCore" Type="http://schemas.openxmlformats.org/package/2006/relationships/metadata/core-properties" Target="docProps/core.xml"/>',
      },
    },
    write: {
      files: () => ({
        'docProps/core.xml': `<?xml version="1.0" encoding="UTF-8" standalone="yes"?><cp:coreProperties xmlns:cp="http://schemas.openxmlformats.org/package/2006/metadata/core-properties" xmlns:dc="http://purl.org/dc/elements/1.1/" xmlns:dcterms="http://purl.org/dc/terms/" xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance"><dc:creator>${author}</dc:creator><cp:lastModifiedBy>${author}</cp:lastModifiedBy><dcterms:created xsi:type="dcterms:W3CDTF">${now}</dcterms:created><dcterms:modified xsi:type="dcterms:W3CDTF">${now}</dcterms:modified></cp:coreProperties>`,
      }),
    },
  },
})

export async function createReportWorkbook(data: ReportData, detail: boolean): Promise<Uint8Array> {
  // Imported lazily: only reports need the library.
  const { default: write } = await import('write-excel-file/node')
  const line = { borderStyle: 'thin' } as const
  const head = {
    ...line,
    fontWeight: 'bold',
    backgroundColor: '#E6E6E6',
    align: 'center',
    alignVertical: 'center',
  } as const
  // One width is given per heading, so the number of columns follows `headers`.
  const sheets = reportSheets(data, detail).map(({ name, headers, rows }) => ({
    sheet: name,
    columns: headers.map(() => ({ width: 20 })),
    data: [headers.map(value => ({ value, ...head })), ...rows.map(row => row.map(value => ({ value, ...line })))],
  }))
  // Cuts off the milliseconds: 2024-05-06T07:08:09.123Z becomes 2024-05-06T07:08:09Z.
  const now = `${new Date().toISOString().slice(0, 19)}Z`
  return write(sheets, { features: [properties(now)] }).toBuffer()
}
