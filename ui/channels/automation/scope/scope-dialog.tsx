/*
 * Edits when and for whom a flow may run: the limit per customer, the channels and the weekly
 * periods. `ScopeDialog` keeps the last content on show while it closes and mounts a new
 * `ScopeForm` for each opening. The form collects changes in a draft and hands the whole value to
 * `onConfirm`; `WeekSchedule` takes part by returning a new schedule for every edit. The same form
 * serves a stored flow and the draft of an open editor, and `scoped.row` tells the two apart.
 */
import './scope.css'
import { ChevronDown, Plus, X } from 'lucide-react'
import { Fragment, useState } from 'react'
import type {
  AutomationChannel,
  AutomationFlowData,
  AutomationPeriod,
  StoredFlow,
} from '#common/channels/flows/records.ts'
import { automationLimits, UNLIMITED, WEEKDAY_LABELS } from '#common/channels/flows/vocabularies.ts'
import { withoutNulls } from '#common/cloud/answers/shapes.ts'
import { useGuardedEditor } from '#ui/console/shared/editors/editor-guard.tsx'
import { useFormerContent } from '#ui/console/shared/editors/use-former-content.ts'
import { useRecordDraft } from '#ui/console/shared/editors/use-record-draft.ts'
import { accountsApart } from '#ui/console/shared/namesakes.ts'
import {
  Button,
  ChecklistPicker,
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogTitle,
  Field,
  Input,
  NumberInput,
  RemoveTool,
  useHeldWork,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import { Choice } from '../choice.tsx'
import { formatClockSeconds, newPeriod, parseClockSeconds } from './week.ts'

/** With `row`, a flow of the list, which is saved at once. Without, the draft of the open editor. */
export type Scoped = { row?: StoredFlow; data: Partial<AutomationFlowData> }

type ScopeDialogProps = {
  scoped: Scoped | null
  channels: readonly AutomationChannel[]
  busy?: boolean
  /** The outcome of saving is unclear. The next click looks it up. */
  unclear?: boolean
  onClose(): void
  /** Resolves to true once the scope is stored or taken over by the editor. */
  onConfirm(data: Partial<AutomationFlowData>): boolean | Promise<boolean>
}

/** The limits of a flow: runs per customer, channels, and times. */
export function ScopeDialog({ scoped, ...props }: ScopeDialogProps) {
  const { busy = false, unclear = false, onClose } = props
  // `scoped` is already null while the dialog closes, but the form still needs content to render.
  // It therefore gets `shown`, and `open` tells it that the opening is over.
  const shown = useLastShown(scoped)
  const opening = useOpening(scoped)
  const blocked = busy || unclear
  return (
    <Dialog open={scoped !== null} onOpenChange={open => !open && !blocked && onClose()}>
      <DialogContent className="scope-dialog" closeDisabled={blocked} aria-describedby={undefined}>
        <DialogTitle>设置生效范围</DialogTitle>
        {shown && <ScopeForm key={opening} {...props} scoped={shown} open={scoped !== null} />}
      </DialogContent>
    </Dialog>
  )
}

/** Counts the openings, so that each one mounts a new form, even while the last one fades out. */
function useOpening(scoped: Scoped | null): number {
  const [last, setLast] = useState({ scoped, count: 0 })
  // Compares by identity, so the parent has to keep one `scoped` object for the length of an
  // opening. A new object with equal content would count as another opening and mount an
  // empty-handed form, losing the edits. The early return also ends the extra render that
  // `setLast` causes.
  if (scoped === last.scoped) return last.count
  // Closing doesn't count, which keeps the form mounted on its way out. From null to a flow the
  // count goes from 0 to 1, back to null it stays 1, and the next flow makes it 2.
  const count = last.count + (scoped ? 1 : 0)
  setLast({ scoped, count })
  return count
}

type ScopeFormProps = Omit<ScopeDialogProps, 'scoped'> & { scoped: Scoped; open: boolean }

function ScopeForm({ scoped, open, channels, busy = false, unclear = false, onClose, onConfirm }: ScopeFormProps) {
  // Without a row there is no stored record to compare with, only the data the editor passed in.
  const draft = useRecordDraft<StoredFlow, Partial<AutomationFlowData>>({
    stored: scoped.row ?? null,
    draftOf: () => scoped.data,
  })
  const { value, change } = draft
  // Defaults in a destructuring replace undefined but not null, so nulls are taken out first.
  // `UNLIMITED` is itself the value for no limit: the number input therefore stops at `UNLIMITED -
  // 1`, and choosing a limit starts at 1.
  const { execution_limit = UNLIMITED, channel_ids = [], schedule = [], channel_scope } = withoutNulls(value)
  const formerOf = useFormerContent<string[]>()
  // Data without a `channel_scope` is read by its ids: two ids give `selected`, none give `all`.
  // The picker also appears when ids are present under `all`, and any change in it sets the scope
  // to `selected`.
  const channelScope = channel_scope ?? (channel_ids.length > 0 ? 'selected' : 'all')
  // Only a stored flow is guarded here, since the draft of an editor isn't saved by this dialog.
  // An unclear save counts as unsaved work even if the draft looks unchanged. `open` is checked
  // because the form outlives its opening while the dialog closes.
  useGuardedEditor({
    dirty: open && scoped.row !== undefined && (draft.dirty || unclear),
    locked: busy,
    save: async () => onConfirm(value),
    discard: onClose,
  })
  // Unlike the guard above, this also covers the draft of an editor, which has no row.
  useHeldWork(open && draft.dirty)
  // An unclear outcome locks the fields as well, so the lookup button passes the same value to
  // `onConfirm` that was sent before. The normal confirm button stays disabled until the outcome
  // is known.
  const blocked = busy || unclear
  return (
    <>
      {/* Focusable while it is locked, so that the keyboard can scroll it. */}
      <DialogBody tabIndex={blocked ? 0 : undefined}>
        <fieldset className="stack" disabled={blocked}>
          <div className="scope-limit">
            <Choice
              label="同一顾客生效次数"
              value={execution_limit === UNLIMITED ? 'unlimited' : 'limited'}
              options={[
                ['unlimited', '不限制（最多1000次）'],
                ['limited', '限制'],
              ]}
              onChange={next => change({ execution_limit: next === 'limited' ? 1 : UNLIMITED })}
            />
            {execution_limit !== UNLIMITED && (
              <Field label="限制次数">
                <NumberInput
                  min={1}
                  max={UNLIMITED - 1}
                  value={execution_limit}
                  onChange={limit => change({ execution_limit: limit })}
                />
              </Field>
            )}
          </div>
          <Choice
            label="指定渠道"
            value={channelScope}
            options={[
              ['all', '不限制'],
              ['selected', '指定渠道'],
            ]}
            onChange={next => {
              // Called for both directions, so that the ids are handed over before `all` empties
              // them. On the way back to `selected` the result is used, or the present ids if
              // there is none.
              const former = formerOf(channelScope, channel_ids, next) ?? channel_ids
              change({ channel_scope: next, channel_ids: next === 'all' ? [] : former })
            }}
          />
          {(channelScope === 'selected' || channel_ids.length > 0) && (
            <Field label="选择渠道（最多100个）">
              <ChecklistPicker
                label="选择渠道（最多100个）"
                empty="暂无可选项"
                missing="账号已失效"
                options={accountsApart(channels)}
                value={channel_ids}
                most={automationLimits.channels}
                onChange={ids => change({ channel_ids: ids, channel_scope: 'selected' })}
              />
            </Field>
          )}
          <section className="scope-week">
            <header className="beside">
              <h3>指定时间</h3>
              <Button variant="link" className="push" onClick={() => change({ schedule: [] })}>
                清空设置
              </Button>
            </header>
            <WeekSchedule schedule={schedule} onChange={next => change({ schedule: next })} />
          </section>
        </fieldset>
      </DialogBody>
      {unclear && (
        <Button variant="secondary" busy={busy} onClick={() => void onConfirm(value)}>
          查询原保存结果
        </Button>
      )}
      <DialogFooter>
        <Button variant="outline" disabled={blocked} onClick={onClose}>
          取消
        </Button>
        <Button busy={busy} disabled={unclear} onClick={() => void onConfirm(value)}>
          确定
        </Button>
      </DialogFooter>
    </>
  )
}

type WeekScheduleProps = {
  schedule: readonly AutomationPeriod[]
  /**
   * Gets the complete schedule of all weekdays, not just the day that was edited.
   */
  onChange(schedule: AutomationPeriod[]): void
}

/**
 * `as const` keeps the literal keys, so `period[end]` is typed as a member of the period.
 */
const ends = [
  ['start', '开始时间'],
  ['end', '结束时间'],
] as const

/** The periods by weekday, collapsed at first. */
const WeekSchedule = ({ schedule, onChange }: WeekScheduleProps) =>
  WEEKDAY_LABELS.map((weekday, day) => {
    // Keeps each period's position in the whole schedule, because edits and removals work on that
    // array. For periods on days 0, 1, 0, day 0 gets the indexes 0 and 2, and removing its second
    // period splices at 2. `place` only numbers the periods within the day.
    const periods = schedule.flatMap((period, index) => (period.day === day ? { period, index } : []))
    return (
      <details key={weekday} className="more scope-day">
        <summary>
          {weekday}
          {periods.length > 0 && (
            <span className="small quiet" aria-hidden="true">
              {periods
                .map(({ period }) => `${formatClockSeconds(period.start)}–${formatClockSeconds(period.end)}`)
                .join('、')}
            </span>
          )}
          <ChevronDown className="icon push" />
        </summary>
        <div className="stack">
          {periods.map(({ period, index }, place) => (
            <div key={index} className="beside">
              {ends.map(([end, label]) => (
                <Fragment key={end}>
                  {end === 'end' && '-'}
                  <Input
                    type="time"
                    aria-label={`${weekday}${label} ${place + 1}`}
                    value={formatClockSeconds(period[end])}
                    onChange={({ target }) =>
                      onChange(schedule.with(index, { ...period, [end]: parseClockSeconds(target.value) }))
                    }
                  />
                </Fragment>
              ))}
              <RemoveTool
                label={`删除${weekday}时间段 ${place + 1}`}
                onClick={() => onChange(schedule.toSpliced(index, 1))}
              >
                <X className="icon" />
              </RemoveTool>
            </div>
          ))}
          <Button
            variant="link"
            className="start"
            disabled={periods.length >= automationLimits.periodsADay}
            onClick={() => onChange([...schedule, newPeriod(day)])}
          >
            <Plus className="icon" />
            添加时间段
          </Button>
        </div>
      </details>
    )
  })
