/*
 * Shows the side sheet in which a webhook is created, copied or edited. An opening says what the
 * sheet starts from, and its key mounts a fresh form, whose draft is handed down to the inputs and
 * comes back as partial changes. The event decides which platforms can be chosen, and the platform
 * decides which settings follow, so a new event replaces both parts at once. What was entered for
 * another event or platform is remembered while the sheet is mounted. Saving runs under the page's
 * mutex, and the inputs are locked while the request requires it.
 */
import { useQuery } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import {
  blankWorkEc,
  blankXiaoShouYi,
  hasExclusions,
  isWebhookReady,
  platformsFor,
  webhookBodyOf,
  webhookFormOf,
  withEvent,
  withPlatform,
} from '#common/channels/open-platform/form.ts'
import type { Webhook, WebhookCondition, WebhookForm, WxPushConfig } from '#common/channels/open-platform/records.ts'
import {
  type LeadExclusion,
  leadExclusions,
  type PushPlatform,
  pushPlatforms,
  webhookEvents,
} from '#common/channels/open-platform/vocabulary.ts'
import { platformLabel } from '#common/console/platforms.ts'
import { type ConditionKind, ConditionRows } from '#ui/console/shared/condition-rows.tsx'
import { useGuardedEditor } from '#ui/console/shared/editors/editor-guard.tsx'
import { useFormerContent } from '#ui/console/shared/editors/use-former-content.ts'
import { useRecordDraft } from '#ui/console/shared/editors/use-record-draft.ts'
import { useMembersApart } from '#ui/console/shared/namesakes.ts'
import { Options } from '#ui/console/shared/options.tsx'
import { consoleKey, useRecordCatalog } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest, newRequestKey } from '#ui/console/shared/requests/request.ts'
import { useOpenedRequest } from '#ui/console/shared/requests/use-record-writes.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  ChecklistPicker,
  DialogBody,
  Field,
  Input,
  NativeSelect,
  SideSheet,
  SideSheetContent,
  SideSheetFooter,
  SideSheetTitle,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import type { useAlone } from '#ui/kit/use-alone.ts'
import { PushFieldEditor } from './push-field-editor.tsx'
import { WorkEcConfigForm } from './workec-form.tsx'
import { XiaoShouYiConfigForm } from './xiao-shou-yi-form.tsx'

/**
 * Says what the sheet starts from. A copy has null as its webhook and is therefore saved as a new
 * one.
 */
export type WebhookOpening = {
  /** Each opening mounts a new form with an idempotency key of its own. */
  key: string
  /** Null creates a new webhook. */
  webhook: Webhook | null
  /** The initial content of a copy. */
  copied?: WebhookForm
}

/**
 * Call this once per opening, in an event handler. Every call makes a new key, so calling it
 * during render would mount a new sheet each time and lose the draft.
 */
export const openingOf = (webhook: Webhook | null, copied?: WebhookForm): WebhookOpening => ({
  key: newRequestKey(),
  webhook,
  copied,
})

type WebhookEditorProps = {
  /**
   * Null closes the sheet.
   */
  opening: WebhookOpening | null
  /** The page runs one request at a time. */
  mutex: ReturnType<typeof useAlone>
  onClose(): void
  onSaved(): void
}

export function WebhookEditor({ opening, ...rest }: WebhookEditorProps) {
  // Keeps the last opening after the parent has set it to null, so that the sheet still has its
  // content while it closes. Whether it is open is passed on separately for this reason.
  const shown = useLastShown(opening)
  return shown && <WebhookSheet key={shown.key} {...rest} opening={shown} open={opening !== null} />
}

type WebhookSheetProps = Omit<WebhookEditorProps, 'opening'> & { opening: WebhookOpening; open: boolean }

function WebhookSheet({ opening, open, mutex, onClose, onSaved }: WebhookSheetProps) {
  const { webhook, copied } = opening
  // Copied content takes precedence. Otherwise the draft is derived from the stored webhook, or
  // from null for a new one.
  const draft = useRecordDraft({ stored: webhook, draftOf: base => copied ?? webhookFormOf(base), open })
  const form = draft.value
  // Once a result is unclear, the footer's button sends the same request again, as the message
  // above it says.
  const { unclear, locked, submit } = useOpenedRequest<WebhookForm, unknown>({
    rule: 'with time-out',
    mutex,
    // An existing webhook is replaced with PUT, which names the version that the form was opened
    // with. A new one is created with POST and carries the key, so that a repeated attempt can be
    // recognised as the same request.
    send(filled, key) {
      const body = webhookBodyOf(filled)
      return webhook
        ? customerRequest('PUT', `/webhooks/${webhook.id}`, { ...body, expected_version: webhook.version })
        : customerRequest('POST', '/webhooks', body, key)
    },
    // Runs after a successful save: the page reloads its list through onSaved, then the sheet
    // closes.
    onDone() {
      toast.success('已保存')
      onSaved()
      onClose()
    },
  })
  // An unclear result counts as unsaved work even if the draft is unchanged, because nobody knows
  // yet whether the server has taken it.
  const unsaved = open && (draft.dirty || unclear)
  const isReady = isWebhookReady(form)
  // Tells the guard whether the work was saved. An incomplete form is never sent: the user gets a
  // message and the result is false.
  async function saveFirst(): Promise<boolean> {
    if (isReady) return submit(form)
    toast.error('还有内容没有填写完整')
    return false
  }
  // The guard is locked by the mutex, and so by any request of the page, whereas the inputs follow
  // the state of this sheet's own request.
  useGuardedEditor({ dirty: unsaved, locked: mutex.busy, save: saveFirst, discard: onClose })
  /** Blocks changes that a disabled fieldset doesn't prevent: dragging rows and ticking options in open lists. */
  const change: typeof draft.change = part => !locked && draft.change(part)

  return (
    <SideSheet open={open} onOpenChange={next => !next && !locked && onClose()}>
      <SideSheetContent
        className="webhook-editor"
        aria-describedby={undefined}
        closeDisabled={locked}
        holdsWork={unsaved}
      >
        <SideSheetTitle className="paper-title">{webhook ? '编辑 Webhook' : '添加 Webhook'}</SideSheetTitle>
        <DialogBody>
          <fieldset className="stack" disabled={locked}>
            <WebhookFields form={form} change={change} active={open} />
          </fieldset>
        </DialogBody>
        {unclear && (
          <p className="trouble" role="status">
            提交结果尚未确认。点击确定重试同一请求。
          </p>
        )}
        <SideSheetFooter>
          <Button variant="outline" disabled={locked} onClick={onClose}>
            取消
          </Button>
          <Button busy={mutex.busy} disabled={!isReady} onClick={() => void submit(form)}>
            {mutex.busy ? '保存中...' : '确定'}
          </Button>
        </SideSheetFooter>
      </SideSheetContent>
    </SideSheet>
  )
}

/**
 * The upper limit of rows that is passed to ConditionRows.
 */
const MOST_CONDITIONS = 50

const operators = [
  ['eq', '等于'],
  ['ne', '不等于'],
  ['contains', '包含'],
  ['not_contains', '不包含'],
] as const

/**
 * Thirteen steps of ten seconds, from 0 to 120. Place 3, for example, becomes the value '30' with
 * the label '30秒'. The values are strings because a select works with strings, and the field turns
 * the chosen one back into a number.
 */
const delays = Array.from({ length: 13 }, (_, place) => {
  const seconds = place * 10
  return [String(seconds), seconds === 0 ? '不延迟' : `${seconds}秒`] as const
})

/**
 * Changes are partial: an input names just the members it sets.
 */
type WebhookFieldsProps = {
  form: WebhookForm
  change(part: Partial<WebhookForm>): void
  /** False while the sheet is closed: its lists aren't loaded then. */
  active: boolean
}

/** The inputs of a webhook. */
function WebhookFields({ form, change, active }: WebhookFieldsProps) {
  // Without a result there is no choice of platform, and the field for it is left out.
  const platforms = platformsFor(form.event_type)
  // There are two memories, because the platform can change while the event stays. Both live as
  // long as this component and are gone with the next opening.
  const formerOfEvent = useFormerContent<ReturnType<typeof withEvent>>()
  const formerOfPlatform = useFormerContent<ReturnType<typeof withPlatform>>()

  // Gives the settings for another platform without storing them. Those of the current platform
  // are put aside first. Then the ones entered earlier for the next platform are brought back, or
  // blank ones if it hasn't been visited. A URL typed for one platform is thus there again after a
  // detour to another, and doesn't slip into the other's settings.
  function ofPlatform(next: PushPlatform) {
    const { push_platform, url, push_field_type, field_config, workec, xiao_shou_yi, wx_push } = form
    // Must hold every member that belongs to a platform. One that is left out here would neither
    // be remembered nor brought back.
    const left = { push_platform, url, push_field_type, field_config, workec, xiao_shou_yi, wx_push }
    return formerOfPlatform(push_platform, left, next) ?? withPlatform(next)
  }
  // Replaces the event with its conditions and exclusions, then the platform's settings. The name
  // and the delay aren't touched by this code.
  function chooseEvent(next: WebhookForm['event_type']) {
    const { event_type, conditions, exclude, push_platform } = form
    const left = { event_type, conditions, exclude, push_platform }
    // The event comes first, since its part says which platform applies. Both parts go into a
    // single change, so that the form never holds the new event with the settings of the old
    // platform.
    const chosen = formerOfEvent(event_type, left, next) ?? withEvent(next)
    change({ ...chosen, ...ofPlatform(chosen.push_platform) })
  }

  return (
    <>
      <Field label="名称">
        <Input maxLength={160} value={form.name} onChange={event => change({ name: event.target.value })} />
      </Field>
      <Field label="订阅事件">
        <NativeSelect
          value={form.event_type}
          onChange={event => chooseEvent(event.target.value as WebhookForm['event_type'])}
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
              onChange={event => change(ofPlatform(event.target.value as PushPlatform))}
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

/**
 * Chooses the inputs by the kind of the platform. It is called as a plain function and not mounted
 * as a component, so it must not use hooks.
 */
function platformPart({ form, change, active }: WebhookFieldsProps): ReactNode {
  const platform = pushPlatforms[form.push_platform]
  // A stored webhook may name a platform that the vocabulary doesn't know. The select above still
  // lists its raw name, and this text takes the place of its settings.
  if (!platform) return <p className="quiet">该推送平台尚未接通。</p>
  switch (platform.part) {
    // The blank value is only displayed. It enters the form with the first change.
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
    // Platforms without a part of their own are called at a URL. Group robots also get the choice
    // of fields. Its key mounts a new editor for each platform, because the selection it remembers
    // belongs to one platform alone.
    default:
      return (
        <>
          {platform.robot && <PushFieldEditor key={form.push_platform} data={form} onChange={change} active={active} />}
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

/** The conditions under which the webhook is called. */
function Conditions({ form, change }: Omit<WebhookFieldsProps, 'active'>) {
  const channels = useRecordCatalog('channel')
  // A platform appears once for each account on it. The set in the options below removes the
  // repetitions: accounts on A, A and B with C selected give A, B and C.
  const known = channels.data?.items.map(({ data }) => String(data.platform)) ?? []
  // Describes the single kind of condition there is, a list of platforms the conversation may come
  // from. A new row starts with an empty list.
  const ofSource: ConditionKind<string[]> = {
    operators,
    fresh: () => [],
    control: ({ value, place, onChange }) => (
      <ChecklistPicker
        label={`对话来源 ${place}`}
        // Selected platforms stay in the list without any account, so that they can be deselected.
        options={[...new Set([...known, ...value])].map(id => ({ id, name: platformLabel(id) }))}
        value={value}
        onChange={onChange}
        summary={value.map(platformLabel).join('、')}
        loading={channels.isPending}
        error={channels.data ? undefined : channels.error?.message}
        empty="暂无渠道"
      />
    ),
  }
  // ConditionRows calls the operator 'op', while a webhook stores it as 'operator'. The conditions
  // are therefore translated on the way in and again on the way out. How they are combined is
  // asked as soon as there is one.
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

/**
 * The value is replaced as a whole by each change, with the ids of the chosen members.
 */
type WxPushMemberPickerProps = { value: WxPushConfig; onChange(value: WxPushConfig): void; active: boolean }

/** Selects the members who are notified on WeChat. */
export function WxPushMemberPicker({ value, onChange, active }: WxPushMemberPickerProps) {
  // The members are requested while the sheet is open. A failure isn't repeated automatically but
  // shown in the list with a button to try again.
  const { data, error, refetch } = useQuery({
    queryKey: consoleKey('members', 'all'),
    queryFn: () => customerRequest('GET', '/members'),
    enabled: active,
    retry: false,
  })
  const { agent_ids } = value
  const options = useMembersApart(data?.items ?? []).map(({ user_id, name }) => ({ id: user_id, name }))
  // Selected ids without a member in the list have no name here, for example before the list has
  // loaded. If no name is found at all, the summary gives the number instead: two ids then read
  // '已选择2位客服'.
  const names = options.filter(({ id }) => agent_ids.includes(id)).map(({ name }) => name)
  return (
    <div className="stack">
      <Field label="选择指定客服">
        <ChecklistPicker
          label="选择指定客服"
          placeholder="请选择客服"
          options={options}
          value={agent_ids}
          onChange={ids => onChange({ agent_ids: ids })}
          summary={names.length > 0 ? names.join('、') : `已选择${agent_ids.length}位客服`}
          empty="暂无客服"
          notice={
            !data &&
            (error ? (
              <p className="trouble beside" role="alert">
                {error.message}
                <Button variant="outline" size="sm" onClick={() => void refetch()}>
                  重试
                </Button>
              </p>
            ) : (
              <p role="status">加载中...</p>
            ))
          }
        />
      </Field>
      <p className="quiet">服务号通知服务尚未开通，当前配置不会发送。</p>
    </div>
  )
}
