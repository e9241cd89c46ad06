/*
 * Renders the staff list as cards, one per record and in the order given. Each card combines the
 * shared pieces with a portrait, the channel names and the time of the last update, and a click on
 * the name hands the record to `onSelect`.
 */
import type { AiStaff } from '#common/staff/records.ts'
import { formatBeijingTime } from '#ui/kit/dates.ts'
import { StaffPortrait } from '#ui/kit/drawings/index.ts'
import { channelsOf, ReceptionSwitch, receptionOf, StaffMenu, type StaffPieceProps } from './pieces.tsx'

/**
 * `record` is left out because each row supplies its own. `operations` is shared, so one running
 * operation disables the switches of all cards.
 */
type StaffCardsProps = Omit<StaffPieceProps, 'record'> & {
  rows: readonly AiStaff[]
  channelNames: ReadonlyMap<string, string>
  onSelect(record: AiStaff): void
}

export const StaffCards = ({ rows, channelNames, onSelect, ...rest }: StaffCardsProps) => (
  <ul className="staff-cards" aria-label="AI 员工">
    {rows.map(record => (
      <li key={record.id}>
        <StaffPortrait id={record.id} size={72} />
        <button type="button" aria-label={`查看 ${record.name} 详情`} onClick={() => onSelect(record)}>
          <b className="cut" title={record.name}>
            {record.name}
          </b>
        </button>
        <StaffMenu record={record} {...rest} />
        <p className="cut quiet" title={channelsOf(record, channelNames)}>
          {channelsOf(record, channelNames)}
        </p>
        <div className="beside">
          {receptionOf(record)}
          <ReceptionSwitch record={record} operations={rest.operations} />
        </div>
        <small className="small quiet">更新于 {formatBeijingTime(record.updated_at, true)}</small>
      </li>
    ))}
  </ul>
)
