import type { AiStaff } from '#common/staff/records.ts'
import { ComingScreen } from '#ui/kit/parts/coming-screen.tsx'
import { Dialog, DialogContent, DialogTitle } from '#ui/kit/parts/index.ts'

export type StaffPreviewDialogProps = { open: boolean; record: AiStaff; onClose(): void }

/** A chat with a staff member, as a customer. */
export const StaffPreviewDialog = ({ open, record, onClose }: StaffPreviewDialogProps) => (
  <Dialog open={open} onOpenChange={next => !next && onClose()}>
    <DialogContent aria-describedby={undefined}>
      <DialogTitle>{record.name}</DialogTitle>
      <ComingScreen title="预览" text="以顾客身份和 AI 员工聊一聊" />
    </DialogContent>
  </Dialog>
)
