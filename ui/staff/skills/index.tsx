import type { ConsoleRecord } from '#common/console/records.ts'
import { ComingScreen } from '#ui/kit/parts/coming-screen.tsx'
import type { Catalogue, StaffForm } from '../shared/form.ts'

export type StaffSkillsCanvasProps = StaffForm & {
  spaces: Catalogue
  channels: Catalogue
  /** What can be learnt about customers; a record's `data` holds `key` and `description`. */
  customerFields: readonly ConsoleRecord[]
  /** What the editor's tour points at: its panel is opened. */
  guideNode?: 'lead' | 'extract'
}

/** How a staff member goes through a conversation. */
export const StaffSkillsCanvas = (_: StaffSkillsCanvasProps) => (
  <ComingScreen title="技能矩阵" text="安排 AI 员工怎样筛选、获线和服务" />
)
