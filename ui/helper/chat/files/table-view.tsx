/*
 * Reads tables into sheets of strings and shows them, with tabs if there are several. `readTable`
 * formats each workbook cell as text, so the view handles strings only and recognises numbers by
 * their pattern. `TableView` keeps the chosen sheet and hands each one to `Sheet`, which takes the
 * first row as the head and limits how many rows are drawn.
 */
import { useState } from 'react'
import { type Cell, parseRows } from '#common/table-text.ts'
import { decodeText } from '#common/text-encoding.ts'
import { Tab, TabList, TabPanel, Tabs } from '#ui/kit/parts/tabs.tsx'
import { laterPart } from '../later-parts.ts'

export type TableSheet = { name: string; rows: readonly (readonly string[])[] }

function cellText(cell: Cell): string {
  // Rounds off binary floating-point errors, such as in sums of prices, but no digits of a barcode.
  const isFraction = typeof cell === 'number' && !Number.isInteger(cell)
  // 0.1 + 0.2 is 0.30000000000000004 and becomes 0.3, while the integer 6901234567892 keeps its 13
  // digits. An empty cell becomes an empty text.
  return String(isFraction ? Number(cell.toPrecision(12)) : (cell ?? ''))
}

export async function readTable(data: Uint8Array, extension: string): Promise<TableSheet[]> {
  // The extension must be in lower case without its dot. Any other than xlsx is decoded as text
  // and gives exactly one sheet.
  if (extension !== 'xlsx') return [{ name: '', rows: parseRows(decodeText(data)) }]
  const { readWorkbook } = await laterPart<typeof import('./workbooks.ts')>('workbooks')
  const sheets = await readWorkbook(data)
  return sheets.map(({ name, rows }) => ({ name, rows: rows.map(row => row.map(cellText)) }))
}

/**
 * Limits the rows below the head: of 1200, the first 500 are drawn and the note under the table
 * gives the total.
 */
const shownRows = 500
/**
 * Accepts "-1,200.5%" but neither "12 kg" nor an empty cell.
 */
const isNumber = (text: string) => /^[-+]?[\d,]+(?:\.\d+)?%?$/.test(text)

export function TableView({ sheets }: { sheets: readonly TableSheet[] }) {
  // By name, as the helper may add a sheet before it.
  const [chosen, setChosen] = useState(sheets[0]?.name)
  // The position is found anew at each render: if a sheet is inserted before the chosen one at 1,
  // that one opens at 2. If its name is gone, findIndex gives -1 and the first sheet opens.
  const open = Math.max(
    0,
    sheets.findIndex(({ name }) => name === chosen),
  )
  // A single sheet gets no tab list, so its panel also drops the tab panel's role and the label
  // that would refer to a tab.
  const isOnly = sheets.length === 1
  return (
    <Tabs className="table-view" value={String(open)} onValueChange={at => setChosen(sheets[Number(at)]?.name)}>
      {!isOnly && (
        <TabList>
          {sheets.map(({ name }, at) => (
            <Tab key={name} value={String(at)}>
              {name}
            </Tab>
          ))}
        </TabList>
      )}
      {sheets.map((sheet, at) => (
        <TabPanel
          key={sheet.name}
          value={String(at)}
          tabIndex={-1}
          {...(isOnly && { role: 'none', 'aria-labelledby': undefined })}
        >
          <Sheet {...sheet} />
        </TabPanel>
      ))}
    </Tabs>
  )
}

function Sheet({ rows }: TableSheet) {
  const [head = [], ...body] = rows
  // Rows may differ in length: with 2, 4 and 3 cells the width is 4, and the shorter rows end in
  // empty cells. The 0 covers a sheet without rows, for which Math.max would return -Infinity.
  const width = Math.max(0, ...rows.slice(0, shownRows).map(({ length }) => length))
  const columns = Array.from({ length: width }, (_, at) => at)
  // The head passes the first body row here, as its own cells are usually words, so a heading gets
  // the class of the value below it.
  const numberIn = (row: readonly string[] | undefined, at: number) =>
    isNumber(row?.[at] ?? '') ? 'number' : undefined
  return (
    <>
      {rows.length === 0 && <p className="quiet">这张表是空的</p>}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a wide table is scrolled with the arrow keys */}
      <section className="table-scroll" aria-label="表格内容" tabIndex={0}>
        <table className="table">
          <thead>
            <tr>
              {columns.map(at => (
                <th key={at} className={numberIn(body[0], at)}>
                  {head[at]}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {body.slice(0, shownRows).map((row, place) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: rows have no other identity
              <tr key={place}>
                {columns.map(at => (
                  <td key={at} className={numberIn(row, at)}>
                    {row[at]}
                  </td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </section>
      {body.length > shownRows && (
        <p className="quiet small">
          共 {body.length} 行，这里显示前 {shownRows} 行；保存后可看全部
        </p>
      )}
    </>
  )
}
