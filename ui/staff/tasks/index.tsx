import type { AiStaff } from '#common/staff/records.ts'
import type { SmartTask } from '#common/staff/tasks.ts'
import { ComingScreen } from '#ui/kit/parts/coming-screen.tsx'

export type StaffTaskTabProps = {
  /** As stored. */
  staff: AiStaff
  /** The record that linking or unlinking a public task has changed. */
  onStaffSaved(record: AiStaff): void
  onEditPublic(task: SmartTask): void
}

/** What a staff member does when a message fits. */
export const StaffTaskTab = (_: StaffTaskTabProps) => (
  <ComingScreen title="智能任务" text="顾客说到某件事时，让 AI 员工按你的安排回应" />
)
