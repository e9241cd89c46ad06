import type { AiStaff } from '#common/staff/records.ts'
import { ComingScreen } from '#ui/kit/parts/coming-screen.tsx'
import { Button } from '#ui/kit/parts/index.ts'

export type AiStaffWizardProps = {
  onClose(): void
  /** `startGuide`: the editor begins with its tour. */
  onCreated(record: AiStaff, startGuide?: boolean): void
}

/** Hires a staff member from a template. */
export const AiStaffWizard = ({ onClose }: AiStaffWizardProps) => (
  <section aria-label="创建 AI 员工">
    <Button variant="ghost" onClick={onClose}>
      返回
    </Button>
    <ComingScreen title="创建 AI 员工" text="从行业模板招一位 AI 员工" />
  </section>
)
