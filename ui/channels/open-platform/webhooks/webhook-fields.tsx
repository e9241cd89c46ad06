/*
 * Draws the form of a webhook: name, event, conditions and push settings. Nothing is stored here;
 * each control reports a partial form through `change`, and the new form comes back as a prop. The
 * chosen event decides which platforms are offered, and the chosen platform decides which settings
 * follow. Lists needed by those settings are loaded only while `active` is true.
 */
import type { ReactNode } from 'react'
import {
  blankWorkEc,
  blankXiaoShouYi,
  hasExclusions,
  platformsFor,
  withEvent,
  withPlatform,
} from '#common/channels/open-platform/form.ts'
import type { WebhookCondition, WebhookForm } from '#common/channels/open-platform/records.ts'
import {
  type LeadExclusion,
  leadExclusions,
  type PushPlatform,
  pushPlatforms,
  type WebhookEventType,
  webhookEvents,
} from '#common/channels/open-platform/vocabulary.ts'
import { channelPlatforms } from '#common/console/platforms.ts'
import { type ConditionKind, ConditionRows } from '#ui/console/shared/condition-rows.tsx'
import { Options } from '#ui/console/shared/options.tsx'
import { useRecordCatalog } from '#ui/console/shared/requests/catalog.ts'
import { ChecklistPicker, Field, Input, NativeSelect } from '#ui/kit/parts/index.ts'
import { WorkEcConfigForm } from './crm/workec-form.tsx'
import { WxPushMemberPicker } from './crm/wx-push-member-picker.tsx'
import { XiaoShouYiConfigForm } from './crm/xiao-shou-yi-form.tsx'
import { PushFieldEditor } from './push/push-field-editor.tsx'

/**
 * Counts condition rows, not the platforms ticked inside one row; `ConditionRows` receives it as
 * `most`.
 */
const MOST_CONDITIONS = 50

const operators = [
  ['eq', '等于'],
  ['ne', '不等于'],
  ['contains', '包含'],
  ['not_contains', '不包含'],
] as const

/**
 * Thirteen steps of ten seconds: place 0 gives 0, shown as no delay, and place 12 gives 120.
 * Values are strings because a select deals in strings; the form turns them back with `Number`.
 */
const delays = Array.from({ length: 13 }, (_, place) => {
  const seconds = place * 10
  return [String(seconds), seconds === 0 ? '不延迟' : `${seconds}秒`] as const
})

/**
 * Falls back to the ID itself, so a platform missing from the table still has something to show.
 */
const labelOfPlatform = (id: string) => channelPlatforms.find(([each]) => each === id)?.[1] ?? id

type WebhookFieldsProps = {
  form: WebhookForm
  change(part: Partial<WebhookForm>): void
  /** The sheet is open: only then are its lists read. */
  active: boolean
}

/** The four parts of a webhook's form. */
export function WebhookFields({ form, change, active }: WebhookFieldsProps) {
  // Without a result the platform select is left out; with `fixed` it is shown but can't be
  // changed. A stored platform that `pushPlatforms` doesn't know gets an option of its own, since
  // the select would otherwise display a different platform from the one in the form.
  const platforms = platformsFor(form.event_type)
  return (
    <>
      <Field label="名称">
        <Input maxLength={160} value={form.name} onChange={event => change({ name: event.target.value })} />
      </Field>
      <Field label="订阅事件">
        <NativeSelect
          value={form.event_type}
          onChange={event => change(withEvent(event.target.value as WebhookEventType | ''))}
        >
          <Options first="请选择订阅事件" options={webhookEvents} />
        </NativeSelect>
      </Field>
      <Conditions form={form} change={change} />
      <section className="stack" aria-label="推送设置">
        <h3>推送设置</h3>
        <Field label="延迟推送" hint="事件触发后等待指定时间再推送">
          <NativeSelect
            value={String(form.delay_seconds)}
            onChange={event => change({ delay_seconds: Number(event.target.value) })}
          >
            <Options options={delays} />
          </NativeSelect>
        </Field>
        {platforms && (
          <Field label="推送平台">
            <NativeSelect
              value={form.push_platform}
              disabled={platforms.fixed}
              onChange={event => change(withPlatform(event.target.value as PushPlatform, form))}
            >
              {!(form.push_platform in pushPlatforms) && <option>{form.push_platform}</option>}
              <Options options={platforms.choice.map(id => [id, pushPlatforms[id].label])} />
            </NativeSelect>
          </Field>
        )}
        {platformPart({ form, change, active })}
      </section>
    </>
  )
}

function platformPart({ form, change, active }: WebhookFieldsProps): ReactNode {
  // The stored platform may have no entry despite its type, so the lookup is checked before `part`
  // is read.
  const platform = pushPlatforms[form.push_platform]
  if (!platform) return <p className="quiet">该推送平台尚未接通。</p>
  // Blank settings passed to a part are for display only. They enter the form with the first edit,
  // when the part reports its whole config; until then `form.workec`, for one, stays unset.
  switch (platform.part) {
    case 'workec':
      return <WorkEcConfigForm value={form.workec ?? blankWorkEc()} onChange={workec => change({ workec })} />
    case 'xiao_shou_yi':
      return (
        <XiaoShouYiConfigForm
          value={form.xiao_shou_yi ?? blankXiaoShouYi()}
          onChange={xiao_shou_yi => change({ xiao_shou_yi })}
          active={active}
        />
      )
    case 'wx_push':
      return (
        <WxPushMemberPicker
          value={form.wx_push ?? { agent_ids: [] }}
          onChange={wx_push => change({ wx_push })}
          active={active}
        />
      )
    // Everything without a form of its own is pushed to a URL. Robot platforms also get the editor
    // for the fields to push.
    default:
      return (
        <>
          {platform.robot && <PushFieldEditor data={form} onChange={change} active={active} />}
          <Field label="推送至 URL" hint="使用 POST 方法，数据格式为 JSON">
            <Input
              maxLength={2048}
              placeholder="请输入要推送至的 URL"
              value={form.url}
              onChange={event => change({ url: event.target.value })}
            />
          </Field>
        </>
      )
  }
}

/** Which conversations are told of. */
function Conditions({ form, change }: Omit<WebhookFieldsProps, 'active'>) {
  const channels = useRecordCatalog('channel')
  // One entry per channel account, so a platform with two accounts occurs twice here; the `Set`
  // around the options removes the repeats.
  const known = channels.data?.items.map(({ data }) => String(data.platform)) ?? []
  // Describes the one kind of condition there is: a list of platform IDs compared by one of the
  // four operators. Ticked platforms are added to the known ones, so with `known` = [a, b] and
  // `value` = [b, c] the options are a, b and c.
  const ofSource: ConditionKind<string[]> = {
    operators,
    // Makes a new array on each call, so no two conditions share a list.
    fresh: () => [],
    control: ({ value, place, onChange }) => (
      <ChecklistPicker
        label={`对话来源 ${place}`}
        // A platform whose last account has gone can still be taken out.
        options={[...new Set([...known, ...value])].map(id => ({ id, name: labelOfPlatform(id) }))}
        value={value}
        onChange={onChange}
        summary={value.map(labelOfPlatform).join('、')}
        loading={channels.isPending}
        error={channels.data ? undefined : channels.error?.message}
        empty="暂无渠道"
      />
    ),
  }
  // `ConditionRows` says `op` where the form says `operator`, so conditions are translated on the
  // way in and back again on every change. `source` is the only field on offer, which is why it is
  // written back as a constant. The any/all select appears once there is a condition. Exclusions
  // are a separate list of the form and show only where `hasExclusions` allows them.
  return (
    <section className="stack" aria-label="满足条件">
      <h3>满足条件</h3>
      <div className="beside">
        <span>条件</span>
        {form.conditions.length > 0 && (
          <NativeSelect
            aria-label="条件关系"
            value={form.condition_mode}
            onChange={event => change({ condition_mode: event.target.value as WebhookForm['condition_mode'] })}
          >
            <Options
              options={[
                ['any', '任一条件'],
                ['all', '所有条件'],
              ]}
            />
          </NativeSelect>
        )}
      </div>
      <ConditionRows
        conditions={form.conditions.map(({ field, operator, value }) => ({ field, op: operator, value }))}
        fields={[{ key: 'source', name: '对话来源' }]}
        kindOf={() => ofSource}
        added={() => ({ field: 'source', op: 'eq', value: [] })}
        most={MOST_CONDITIONS}
        onChange={conditions =>
          change({
            conditions: conditions.map(({ op, value }): WebhookCondition => ({ field: 'source', operator: op, value })),
          })
        }
      />
      {hasExclusions(form) && (
        <Field label="排除以下情况">
          <ChecklistPicker
            label="选择不推送的客资"
            placeholder="选择不推送的客资"
            options={leadExclusions.map(([id, name]) => ({ id, name }))}
            value={form.exclude}
            summary={`选择不推送的客资（${form.exclude.length}）`}
            onChange={exclude => change({ exclude: exclude as LeadExclusion[] })}
          />
        </Field>
      )}
    </section>
  )
}
