/*
 * Collects a new plan for automatic private messages and creates it once the user has confirmed.
 * Edits go into one form object, and saving checks it, asks the question, then hands the plan to
 * the shared writes. When the outcome of a save is unclear, the form locks and the same button
 * asks about the original request instead. The editor guard gets the same save and discard
 * functions, so leaving the page with typed content follows the same path as the buttons.
 */
import { useState } from 'react'
import {
  type AutoReachPlan,
  REACH_PLAN_TYPES,
  type ReachCrowd,
  type ReachPlanType,
  reachAudienceLabel,
  reachRecommendedScript,
  reachTriggerLabel,
} from '#common/channels/outreach.ts'
import { deepEqual } from '#common/deep-equal.ts'
import { CardCatalogNotice, useCardCatalog } from '#ui/console/shared/card-catalog.tsx'
import { useGuardedEditor } from '#ui/console/shared/editors/editor-guard.tsx'
import { useUnsavedTexts } from '#ui/console/shared/editors/unsaved-texts.ts'
import { Options } from '#ui/console/shared/options.tsx'
import type { useRecordWrites } from '#ui/console/shared/requests/use-record-writes.ts'
import { NAMESAKE_NOTE, namesakesIn } from '#ui/kit/namesakes.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  Choices,
  ConfirmDialog,
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogTitle,
  Field,
  Input,
  NativeSelect,
  Textarea,
} from '#ui/kit/parts/index.ts'
import { changedPlan, planTrouble } from './rules.ts'
import { useQuestion } from './use-question.ts'

type PlanDialogProps = {
  open: boolean
  accounts: readonly { id: string; name: string }[]
  writes: ReturnType<typeof useRecordWrites>
  onClose(): void
}

/**
 * Limits the textarea and appears in its hint, so the counter and the real limit can't drift
 * apart.
 */
const MOST_WORDS = 500
/**
 * The starting form, and also the measure for unsaved work: the dialog counts as typed in when the
 * form differs from this.
 */
const blank = {
  name: '',
  withCard: false,
  plan: { channel_id: '', plan_type: 'short_video', crowd_type: 'intent', content: '', card_id: '' } as AutoReachPlan,
}
/**
 * Its keys also supply the plan types on offer, in this order. The Record type makes a new plan
 * type without a description a type error.
 */
const described: Record<ReachPlanType, string> = {
  short_video: '主动向短视频评论用户或互动用户发送私信消息',
  live: '主动向直播间弹幕用户或互动用户发送私信消息',
}

export function PlanDialog({ open, accounts, writes, onClose }: PlanDialogProps) {
  const [form, setForm] = useState(blank)
  const { name, withCard, plan } = form
  // Passes an edit through changedPlan together with the current plan, so that rule can adjust
  // fields that depend on the edited one. The card choice below sets the plan directly, since it
  // also changes withCard.
  const change = (part: Partial<AutoReachPlan>) => setForm({ ...form, plan: changedPlan(plan, part) })
  // The cards belong to the chosen account, and they are requested only while the dialog is open
  // and a card is wanted.
  const catalog = useCardCatalog({
    path: '/outreach/card-catalog',
    group: 'outreach-cards',
    channelId: plan.channel_id,
    type: 'appointment_card',
    oneType: true,
    enabled: open && withCard,
  })
  const { busy, unclear } = writes
  // Turns the confirmation into something save can await: ask opens it, and the buttons of the
  // ConfirmDialog below supply the answer.
  const creating = useQuestion()
  // While locked, the fields can't change, so the form still matches the request that is being
  // sent or whose outcome is unclear.
  const locked = busy || unclear
  // Only for the text of the confirmation. The fallback covers an account that is not, or no
  // longer, in the list.
  const account = accounts.find(({ id }) => id === plan.channel_id)?.name ?? '所选账号'

  // Returns whether the plan was stored. The editor guard needs that answer, while the button
  // ignores it.
  async function save(): Promise<boolean> {
    // An unclear save skips the checks: the request has already gone out, and a changed account
    // list, for example, must not keep the user from learning its outcome.
    const trouble = !unclear && planTrouble(form, accounts)
    if (trouble) {
      toast.error(trouble)
      return false
    }
    // The query creates the plan if the first request never arrived.
    if (!(await creating.ask())) return false
    // Only the name and the plan are sent, not withCard. That is why a plan without a card must
    // have an empty card_id.
    const stored = await writes.save({ kind: 'auto_reach', name: name.trim(), data: plan })
    // Without a stored record the dialog stays open with everything that was typed, so the user
    // can correct it or query again.
    if (stored) onClose()
    return stored !== null
  }
  // Gives up the pending write as well as the form, so an unclear save isn't carried on after the
  // dialog closes.
  function discard() {
    writes.forget()
    onClose()
  }
  // Compares by content, not by identity, because each edit creates a new form object. A name that
  // is typed and then deleted therefore leaves no unsaved work. An unclear save counts as unsaved
  // whatever the form holds.
  const isTyped = open && (unclear || !deepEqual(form, blank))
  useUnsavedTexts(isTyped, form, blank)
  // Locked only while a request runs. An unclear outcome isn't locked here, so the guard can still
  // offer to save, which means to query, or to discard.
  useGuardedEditor({ dirty: isTyped, locked: busy, save, discard })

  return (
    <Dialog open={open} onOpenChange={next => !next && !locked && onClose()}>
      <DialogContent className="plan-dialog" aria-describedby={undefined} closeDisabled={locked} holdsWork={isTyped}>
        <DialogTitle>新建计划</DialogTitle>
        <DialogBody>
          <fieldset className="stack" disabled={locked}>
            <Field label="渠道账号" hint={namesakesIn(accounts).length > 0 ? NAMESAKE_NOTE : undefined}>
              <NativeSelect
                value={plan.channel_id}
                onChange={event => change({ channel_id: event.target.value, card_id: '' })}
              >
                <Options first="请选择渠道账号" options={accounts.map(account => [account.id, account.name])} />
              </NativeSelect>
            </Field>
            <section className="stack" aria-label="计划类型">
              <h3>计划类型</h3>
              <Choices
                label="计划类型"
                value={plan.plan_type}
                options={(Object.keys(described) as ReachPlanType[]).map(value => ({
                  value,
                  name: REACH_PLAN_TYPES[value],
                  label: (
                    <>
                      <b>{REACH_PLAN_TYPES[value]}</b>
                      <small className="quiet">{described[value]}</small>
                    </>
                  ),
                }))}
                onChange={plan_type => change({ plan_type })}
              />
            </section>
            <section className="stack" aria-label="基本信息">
              <h3>基本信息</h3>
              <Field label="名称">
                <Input
                  placeholder="请输入计划名称"
                  maxLength={50}
                  value={name}
                  onChange={event => setForm({ ...form, name: event.target.value })}
                />
              </Field>
              <Field label="目标人群">
                <NativeSelect
                  value={plan.crowd_type}
                  onChange={event => change({ crowd_type: event.target.value as ReachCrowd })}
                >
                  <Options
                    options={(['intent', 'interaction'] as const).map(crowd_type => [
                      crowd_type,
                      reachAudienceLabel({ ...plan, crowd_type }),
                    ])}
                  />
                </NativeSelect>
              </Field>
              <p>触发事件：{reachTriggerLabel(plan)}</p>
            </section>
            <section className="stack" aria-label="私信发送内容">
              <h3>私信发送内容</h3>
              <p className="small quiet">触发后，将自动向目标用户发送下方内容</p>
              <Field label="消息内容" hint={`${plan.content.length}/${MOST_WORDS}`}>
                <Textarea
                  rows={4}
                  placeholder="请输入消息内容"
                  maxLength={MOST_WORDS}
                  value={plan.content}
                  onChange={event => change({ content: event.target.value })}
                />
              </Field>
              <Button
                variant="link"
                className="start"
                onClick={() => change({ content: reachRecommendedScript(plan) })}
              >
                使用推荐话术
              </Button>
            </section>
            <section className="stack" aria-label="附加内容">
              <h3>附加内容</h3>
              <Choices
                label="附加内容"
                value={withCard ? 'card' : 'none'}
                options={[
                  { value: 'card', label: '抖音预约卡' },
                  { value: 'none', label: '无' },
                ]}
                onChange={choice => {
                  const isCard = choice === 'card'
                  // One update sets both parts. Two calls would each spread the same old form, and
                  // the second would undo the first. Choosing no card empties card_id, so a card
                  // picked earlier isn't sent unseen.
                  setForm({ ...form, withCard: isCard, plan: { ...plan, card_id: isCard ? plan.card_id : '' } })
                }}
              />
              {withCard && (
                <Field label="抖音预约卡">
                  <NativeSelect
                    value={plan.card_id}
                    disabled={!plan.channel_id || catalog.isPending}
                    onChange={event => change({ card_id: event.target.value })}
                  >
                    <Options
                      first="请选择抖音预约卡"
                      options={catalog.data?.items.map(card => [card.id, card.name]) ?? []}
                    />
                  </NativeSelect>
                </Field>
              )}
              {withCard &&
                (plan.channel_id ? (
                  <CardCatalogNotice
                    catalog={catalog}
                    loading="加载中…"
                    unconfigured="预约卡目录服务尚未配置"
                    empty="没有找到选项"
                  />
                ) : (
                  <p className="small quiet">请先选择渠道账号</p>
                ))}
            </section>
          </fieldset>
        </DialogBody>
        {unclear && (
          <p className="trouble" role="status">
            提交结果待确认，请查询原保存请求。
          </p>
        )}
        <DialogFooter>
          <Button variant="outline" disabled={locked} onClick={onClose}>
            取消
          </Button>
          <Button busy={busy} onClick={() => void save()}>
            {busy ? '提交中...' : unclear ? '查询原保存请求' : '确定'}
          </Button>
        </DialogFooter>
      </DialogContent>
      <ConfirmDialog
        key={creating.count}
        open={creating.isOpen}
        title={unclear ? '查询原保存请求' : '创建计划'}
        text={`${unclear ? '如果原请求没有送达，计划将立即创建，' : '创建后，'}“${account}”会自动私信${reachAudienceLabel(plan)}，发出后不能撤回`}
        confirmLabel={unclear ? '继续查询' : '创建'}
        onConfirm={() => creating.answer(true)}
        onCancel={() => creating.answer(false)}
      />
    </Dialog>
  )
}
