import './preview.css'
import { useState } from 'react'
import type { AiStaff } from '#common/staff/records.ts'
import { StaffPortrait } from '#ui/kit/drawings/index.ts'
import { Dialog, DialogContent, DialogTitle } from '#ui/kit/parts/index.ts'
import { PreviewTalk } from './preview-talk.tsx'

type StaffPreviewDialogProps = { open: boolean; record: AiStaff; onClose(): void }

/** A chat with a staff member, as a customer. Every opening begins another one. */
export function StaffPreviewDialog({ open, record, onClose }: StaffPreviewDialogProps) {
  // The last one may still be fading out when the next opens.
  const [opening, setOpening] = useState({ open, count: 0 })
  if (opening.open !== open) setOpening({ open, count: opening.count + Number(open) })
  return (
    <Dialog open={open} onOpenChange={next => !next && onClose()}>
      <DialogContent className="staff-preview" aria-describedby={undefined} closeLabel="关闭窗口">
        <DialogTitle className="beside">
          <StaffPortrait id={record.id} />
          <span className="cut" title={record.name}>
            <span className="only-spoken">对话预览 · </span>
            {record.name}
          </span>
        </DialogTitle>
        <PreviewTalk key={`${opening.count} ${record.id}`} record={record} />
      </DialogContent>
    </Dialog>
  )
}
