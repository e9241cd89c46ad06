/*
 * Reads an Excel workbook into plain sheets, using its parsed cells together with the raw workbook
 * XML.
 */
import { strFromU8, unzipSync } from 'fflate'
import readExcel from 'read-excel-file/browser'
import { plainSheets, type Sheet } from '#common/table-text.ts'

export async function readWorkbook(data: Uint8Array): Promise<Sheet[]> {
  const name = 'xl/workbook.xml'
  // Unpacks this one entry; if it is missing, empty text is passed on.
  const { [name]: workbook = new Uint8Array() } = unzipSync(data, { filter: file => file.name === name })
  return plainSheets(await readExcel(new Blob([data.slice()])), strFromU8(workbook))
}
