/*
 * Shows the closing screen for a staff record: its portrait, a success message and a button that
 * takes focus, so Enter calls onOpen.
 */
import type { AiStaff } from '#common/staff/records.ts'
import { StaffPortrait } from '#ui/kit/drawings/index.ts'
import { Button } from '#ui/kit/parts/index.ts'

export const Created = ({ record, onOpen }: { record: AiStaff; onOpen(): void }) => (
  <section className="face staff-created" role="status">
    <StaffPortrait id={record.id} size={160} />
    <h1>创建成功</h1>
    <p>恭喜创建成功，这些配置可以在详情页随时修改</p>
    <Button size="lg" autoFocus onClick={onOpen}>
      进入员工详情页
    </Button>
  </section>
)
