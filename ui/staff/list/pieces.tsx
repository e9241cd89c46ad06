/*
 * Supplies the small parts that show one AI staff member in a list: two text helpers, the
 * reception switch and the actions menu. The helpers read the record's stored data, while the
 * switch and the menu act through the `operations` object they are given. Its `busy` flag disables
 * the switch, copying and deleting while an operation runs. Preview and delete only call back to
 * the parent, so nothing is deleted here.
 */
import { Ellipsis } from 'lucide-react'
import { useId } from 'react'
import type { AiStaff } from '#common/staff/records.ts'
import { Checkbox, Menu, MenuContent, MenuItem, MenuTrigger, Tool } from '#ui/kit/parts/index.ts'
import type { StaffOperations } from './use-staff-operations.ts'

/** What a row and a card of the list both show. */
export type StaffPieceProps = {
  record: AiStaff
  operations: StaffOperations
  onPreview(record: AiStaff): void
  onDelete(record: AiStaff): void
}

/**
 * A record without stored hours counts as 'all'.
 */
export const receptionOf = ({ data }: AiStaff) => ((data.hours ?? 'all') === 'all' ? '全天接待' : '按时段接待')

/**
 * An id without a known name keeps its place as a dash. `||` also catches the '' that an empty
 * list joins to, which `??` would let through.
 */
export const channelsOf = ({ data }: AiStaff, names: ReadonlyMap<string, string>) =>
  data.channel_ids?.map(id => names.get(id) ?? '—').join('、') || '一个渠道都没有添加'

/** Moves when the cloud has confirmed it, never before. */
export const ReceptionSwitch = ({ record, operations }: Pick<StaffPieceProps, 'record' | 'operations'>) => (
  <Checkbox
    role="switch"
    label={<span className="only-spoken">{record.name}接待开关</span>}
    checked={record.data.enabled === true}
    disabled={operations.busy}
    onChange={enabled => void operations.receive(record, enabled)}
  />
)

export function StaffMenu({ record, operations, onPreview, onDelete }: StaffPieceProps) {
  const helpId = useId()
  return (
    <Menu>
      <MenuTrigger asChild>
        <Tool label={`${record.name}操作`} tip="更多操作">
          <Ellipsis className="icon" />
        </Tool>
      </MenuTrigger>
      <MenuContent align="end" className="staff-menu">
        <MenuItem onSelect={() => onPreview(record)}>预览</MenuItem>
        <MenuItem
          aria-label="复制"
          aria-describedby={helpId}
          disabled={operations.busy}
          onSelect={() => void operations.copy(record)}
        >
          <span>
            复制
            <small id={helpId} className="small quiet">
              以下两类数据不会被复制：工作范围 - 接待渠道；AI人设 - 业务知识、技能 - 业务知识
            </small>
          </span>
        </MenuItem>
        <MenuItem destructive disabled={operations.busy} onSelect={() => onDelete(record)}>
          删除
        </MenuItem>
      </MenuContent>
    </Menu>
  )
}
