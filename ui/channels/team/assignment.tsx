/*
 * Lets the owner set the order and weights used to assign members, in two views of one list. Both
 * views draw the items held by the team hook and pass a changed list to show; the change itself
 * goes out through assign, one member per request. A dragged order is sent when the drag is done,
 * while a typed weight waits in local state until its field is left. Ordering is blocked during a
 * running or unclear save, but weights can still be typed then and are sent later.
 */
import { GripVertical } from 'lucide-react'
import { useState } from 'react'
import type { AssignedMember, TeamSettings } from '#common/channels/team.ts'
import { useGuardedEditor } from '#ui/console/shared/editors/editor-guard.tsx'
import { useSaveWhenLeft } from '#ui/console/shared/editors/use-save-when-left.ts'
import { ConsoleEmptyState } from '#ui/console/shared/lists/record-table.tsx'
import { Input, Segments, Table, useReorder } from '#ui/kit/parts/index.ts'
import type { useTeamSettings } from './use-team-settings.ts'

/**
 * The same limit goes to the input's max, but that attribute doesn't stop anyone from typing a
 * larger number, so weightOf clamps as well. For example, "1000001" becomes 1000000, "2.9" becomes
 * 2, and "-5", an empty field or text that isn't a number becomes 0.
 */
const HEAVIEST = 1_000_000

type AssignmentProps = { settings: TeamSettings; team: ReturnType<typeof useTeamSettings>; busy: boolean }

/** Converts the input to an integer within the limits. */
const weightOf = (typed: string): number => Math.min(HEAVIEST, Math.max(0, Math.trunc(Number(typed)) || 0))

/** The order and the weights by which new conversations are assigned to members. */
export function Assignment({ settings, team, busy }: AssignmentProps) {
  // Switching the view removes the weight inputs, but typed weights live in this component and
  // survive the switch.
  const [view, setView] = useState<'order' | 'weight'>('order')
  const { items, show, assign, unknown } = team
  // Applies to ordering only. The weight inputs check just the ownership, so typing isn't
  // interrupted when a save starts.
  const disabled = !settings.is_owner || busy || unknown
  const order = useReorder({
    list: items,
    idOf: ({ id }) => id,
    nameOf: ({ name }) => name,
    onChange: show,
    // Positions count from 1: a member dropped at index 2 is sent as position 3. The lookup
    // compares by identity, so it needs the very object that is in the list.
    onDone: (list, moved) => void assign({ member_id: moved.id, position: list.indexOf(moved) + 1 }),
    disabled,
  })

  /** Typed weights that haven't been sent yet, by member. */
  const [typed, setTyped] = useState<Readonly<Record<string, number>>>({})
  // While the first argument is false, a weight that was left stays in the typed state and is sent
  // once saving is possible again.
  const { leave } = useSaveWhenLeft(!busy && !unknown, id => {
    // The entry is removed first, so the input falls back to the member's weight in the list and
    // the editor no longer counts as dirty for it.
    const { [id]: weight, ...others } = typed
    setTyped(others)
    // Undefined means the field was left without typing. A weight equal to the stored one, such as
    // 5 typed over 5, needs no request either.
    if (weight === undefined || weight === settings.items.find(each => each.id === id)?.weight) return
    // Has to go along with the removal above: without it the input would jump back to the old
    // weight until the answer arrives.
    show(items.map(each => (each.id === id ? { ...each, weight } : each)))
    void assign({ member_id: id, weight })
  })
  // One entry in the typed state is enough to make the editor dirty, even if its number equals the
  // stored weight, because the comparison is made only on leaving the field.
  useGuardedEditor({
    dirty: Object.keys(typed).length > 0,
    locked: busy && '正在保存…',
    // Only weights behind an unclear save are still here. Once that is checked they are sent, which ends the question.
    async save() {
      await team.check()
      return false
    },
    // Drops only what hasn't been sent. Weights already handed to assign are not taken back.
    discard: () => setTyped({}),
  })

  // Spreading the name splits it by code points, so a first character made of two UTF-16 units
  // isn't cut in half. An empty name leaves the circle empty.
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
                      value={String(typed[member.id] ?? member.weight)}
                      disabled={!settings.is_owner}
                      onChange={({ target }) => setTyped({ ...typed, [member.id]: weightOf(target.value) })}
                      onBlur={() => leave(member.id)}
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
