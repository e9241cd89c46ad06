import { GripVertical } from 'lucide-react'
import { useState } from 'react'
import type { AssignedMember, TeamSettings } from '#common/channels/team.ts'
import { ConsoleEmptyState } from '#ui/console/shared/lists/record-table.tsx'
import { Input, Segments, Table, useReorder } from '#ui/kit/parts/index.ts'
import type { useTeamSettings } from './use-team-settings.ts'

const HEAVIEST = 1_000_000

type AssignmentProps = { settings: TeamSettings; team: ReturnType<typeof useTeamSettings>; busy: boolean }

/** Converts the input to an integer within the limits. */
const weightOf = (typed: string): number => Math.min(HEAVIEST, Math.max(0, Math.trunc(Number(typed)) || 0))

/** The order and the weights by which new conversations are assigned to members. */
export function Assignment({ settings, team, busy }: AssignmentProps) {
  const [view, setView] = useState<'order' | 'weight'>('order')
  const { items, show, assign, unknown } = team
  const disabled = !settings.is_owner || busy || unknown
  const order = useReorder({
    list: items,
    idOf: ({ id }) => id,
    nameOf: ({ name }) => name,
    onChange: show,
    onDone: (list, moved) => void assign({ member_id: moved.id, position: list.indexOf(moved) + 1 }),
    disabled,
  })

  const saveWeight = ({ id, weight }: AssignedMember) => {
    if (weight !== settings.items.find(each => each.id === id)?.weight) void assign({ member_id: id, weight })
  }
  const name = (member: AssignedMember) => (
    <span className="beside">
      <span className="initial" aria-hidden="true">
        {[...member.name][0]}
      </span>
      <span className="cut" title={member.name}>
        {member.name}
      </span>
    </span>
  )
  const isOrder = view === 'order'
  return (
    <>
      <Segments<'order' | 'weight'>
        label="查看"
        value={view}
        options={[
          { value: 'order', label: '客服排序' },
          { value: 'weight', label: '客服权重' },
        ]}
        onChange={setView}
      />
      {items.length === 0 && <ConsoleEmptyState text="暂无数据" />}
      {items.length > 0 && (
        <Table aria-label={isOrder ? '客服排序' : '客服权重'} className="assignment">
          <thead>
            <tr>
              {isOrder && (
                <th scope="col" className="narrow">
                  <span className="only-spoken">拖拽</span>
                </th>
              )}
              <th scope="col" className="narrow">
                序号
              </th>
              <th scope="col">客服姓名</th>
              {!isOrder && (
                <th scope="col" className="narrow">
                  权重
                </th>
              )}
            </tr>
          </thead>
          <tbody>
            {items.map((member, place) => (
              <tr key={member.id} {...(isOrder && order.place(member))}>
                {isOrder && (
                  <td>
                    <button
                      type="button"
                      className="handle"
                      aria-label={`拖拽排序 ${member.name}`}
                      disabled={disabled}
                      {...order.keys(member)}
                    >
                      <GripVertical className="icon" />
                    </button>
                  </td>
                )}
                <td>{String(place + 1).padStart(2, '0')}</td>
                <td className="cut">{name(member)}</td>
                {!isOrder && (
                  <td>
                    <Input
                      type="number"
                      aria-label={`权重 ${member.name}`}
                      min={0}
                      max={HEAVIEST}
                      // A string, because a number input would keep leading zeros.
                      value={String(member.weight)}
                      disabled={!settings.is_owner || unknown}
                      // `readOnly` instead of `disabled` keeps the focus if the user is already in the next input.
                      readOnly={busy}
                      onChange={({ target }) =>
                        show(items.map(each => (each === member ? { ...each, weight: weightOf(target.value) } : each)))
                      }
                      onBlur={() => saveWeight(member)}
                    />
                  </td>
                )}
              </tr>
            ))}
          </tbody>
        </Table>
      )}
      <p className="only-spoken" aria-live="polite">
        {order.status}
      </p>
    </>
  )
}
