/*
 * Shows a table of ready-made texts and hands the chosen one to onInsert, then closes. The kind
 * prop both picks the table and opens the dialog, with null meaning closed. A ref carries the fact
 * that something was inserted over to the moment when the dialog gives back the focus.
 */
import { useRef } from 'react'
import { Button, Dialog, DialogContent, DialogTitle, Table, useLastShown } from '#ui/kit/parts/index.ts'

/**
 * For examples, column 1 is inserted, so "不评价竞品" puts in its full sentence. For variables it is
 * column 0, the expression itself, and the explanation beside it is only for reading.
 */
const kinds = {
  examples: {
    title: '示例',
    column: '内容',
    rows: [
      ['禁止报价/折扣', '禁止主动报价、给出折扣、做免费承诺。'],
      ['不编造名字', '禁止编造名字、机构名、合作方等虚构信息。'],
      ['不发链接/二维码', '不发链接、不发二维码（除特定卡片外）。'],
      ['不评价竞品', '不评价竞品、不发表行业争议性言论。'],
    ],
    /** Which column goes into the text. */
    inserted: 1,
  },
  variables: {
    title: '变量说明',
    column: '说明',
    rows: [['secondary_goals.status=true', '表示要收集的顾客名片字段已收集到']],
    inserted: 0,
  },
} as const
export type InsertKind = keyof typeof kinds

export type InsertDialogProps = { kind: InsertKind | null; onClose(): void; onInsert(text: string): void }

/** Ready-made pieces for the rules. */
export function InsertDialog({ kind, onClose, onInsert }: InsertDialogProps) {
  // A null kind has no entry here, so the lookup needs a fallback even while the dialog is closed.
  const { title, column, rows, inserted } = kinds[useLastShown(kind) ?? 'examples']
  // A ref, as nothing on screen depends on it and the focus handler must read the current value.
  const isInserted = useRef(false)
  return (
    <Dialog open={kind !== null} onOpenChange={open => !open && onClose()}>
      <DialogContent
        aria-describedby={undefined}
        onCloseAutoFocus={event => {
          // The user goes on writing behind what was put in.
          if (isInserted.current) event.preventDefault()
          // Reset on each close, or dismissing the dialog later without a choice would also hold
          // back the usual return of focus.
          isInserted.current = false
        }}
      >
        <DialogTitle>{title}</DialogTitle>
        <Table>
          <thead>
            <tr>
              {['标题', column, '操作'].map(name => (
                <th key={name} scope="col">
                  {name}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {rows.map(row => (
              <tr key={row[0]}>
                <td>{row[0]}</td>
                <td>{row[1]}</td>
                <td>
                  <Button
                    variant="link"
                    onClick={() => {
                      // Must be set before onClose, because the focus handler reads it while the
                      // dialog closes.
                      isInserted.current = true
                      onInsert(row[inserted])
                      onClose()
                    }}
                  >
                    插入
                  </Button>
                </td>
              </tr>
            ))}
          </tbody>
        </Table>
      </DialogContent>
    </Dialog>
  )
}
