/*
 * Renders one of two settings forms, chosen by `section`. Both get their value, edits and save
 * state from `useSetting` and differ in the `of` and `dataOf` functions that translate between
 * stored data and form. `SettingFrame` gives them the same heading, loading, failure and
 * unconfirmed-save states. The timeouts are saved when a field is left, whereas the exclusions
 * wait for the save button.
 */
import type { ReactNode } from 'react'
import type { Exclusions, Thresholds } from '#common/console/conversations.ts'
import { Button, FailedFace, Field, LoadingFace, NumberInput, onLeave, PageHead } from '#ui/kit/parts/index.ts'
import { customerRequest } from '../shared/requests/request.ts'
import { ExclusionSwitch, Expressions, Phrases } from './exclusions.tsx'
import { checkExpressions, type SettingState, seconds, useSetting } from './use-setting.ts'
import './conversation-settings.css'

export const ConversationSettingsPage = ({ section }: { section: 'conversation_rules' | 'clue_identify' }) =>
  section === 'conversation_rules' ? <ConversationRules /> : <ClueIdentify />

type SettingFrameProps = {
  title: string
  state: SettingState
  ready: boolean
  actions?: ReactNode
  children: ReactNode
}

/**
 * `ready` is checked before `failure`, so a form that has a value stays on screen whatever happens
 * to a later read. The actions are held back until then, too, because there is nothing to save
 * before the first value.
 */
const SettingFrame = ({ title, state, ready, actions, children }: SettingFrameProps) => (
  <section className="conversation-settings stack" aria-label={title}>
    <PageHead title={title} actions={ready && actions} />
    {ready ? (
      <>
        {state.unknown && (
          <p className="beside" role="status">
            保存结果尚未确认。
            <Button variant="secondary" size="sm" disabled={state.saving} onClick={() => void state.check()}>
              查询当前配置
            </Button>
          </p>
        )}
        {children}
        {state.saving && <p role="status">正在保存…</p>}
      </>
    ) : state.failure ? (
      <FailedFace title="暂时无法读取设置" text={state.failure.message} onRetry={state.retry} />
    ) : (
      <LoadingFace label="正在加载设置…" />
    )}
  </section>
)

/**
 * `as const` keeps the keys as literal types, so that `value[key]` and the edit with `[key]` below
 * are checked against `Thresholds`.
 */
const thresholds = [
  ['first_response_seconds', '首次响应超时时间'],
  ['subsequent_response_seconds', '回复超时时间'],
] as const

function ConversationRules() {
  // `dataOf` picks the two fields by name, so anything else the answer may carry isn't sent back
  // with a save.
  const setting = useSetting('conversation_rules', {
    read: () => customerRequest('GET', '/settings/conversation_rules'),
    write: body => customerRequest('PUT', '/settings/conversation_rules', body),
    of: (data: Thresholds) => data,
    dataOf: (form: Thresholds): Thresholds => ({
      first_response_seconds: form.first_response_seconds,
      subsequent_response_seconds: form.subsequent_response_seconds,
    }),
  })
  const { value } = setting
  // There is no save button here, so leaving a field is what saves it. The fields stay enabled
  // during a save; `useSetting` keeps what is typed meanwhile as unsaved.
  const leave = onLeave(setting.leave)
  return (
    <SettingFrame title="对话规则" state={setting} ready={value !== null}>
      <h2>对话超时提醒</h2>
      <p className="quiet">顾客发送消息后，客服在指定时间内未回复消息时进行超时提示</p>
      {value &&
        thresholds.map(([key, label]) => (
          <Field key={key} label={label}>
            <span className="beside seconds">
              <NumberInput
                value={value[key]}
                min={1}
                max={600}
                empty={1}
                onChange={typed => setting.edit({ ...value, [key]: seconds(typed) })}
                // Not when the window is closing: the user is asked whether to give the change up.
                onBlur={event => event.isTrusted && leave(event)}
              />
              秒
            </span>
          </Field>
        ))}
    </SettingFrame>
  )
}

/**
 * The two switches live beside the lists, so switching one off keeps its entries in the form and
 * switching it on again brings them back, until a save drops them.
 */
type ExclusionForm = Exclusions & { byPhrase: boolean; byExpression: boolean }

/**
 * Only a list that is switched on is checked and sent. With phrases ['a'] switched off and one
 * expression switched on, the save sends an empty `text_list` and that expression. An invalid
 * expression behind a switched-off list can't block the save; behind a switched-on one the error
 * thrown here stops it.
 */
const exclusionsOf = ({ text_list, regex_list, byPhrase, byExpression }: ExclusionForm): Exclusions => {
  if (byExpression) checkExpressions(regex_list)
  return { text_list: byPhrase ? text_list : [], regex_list: byExpression ? regex_list : [] }
}

function ClueIdentify() {
  // The stored data has no switches, so `of` derives them: a list with entries is on, an empty one
  // off. A switch that was turned on and saved without entries therefore comes back off.
  const setting = useSetting('clue_identify', {
    read: () => customerRequest('GET', '/settings/clue_identify'),
    write: body => customerRequest('PUT', '/settings/clue_identify', body),
    of: ({ text_list, regex_list }: Exclusions): ExclusionForm => ({
      text_list,
      regex_list,
      byPhrase: text_list.length > 0,
      byExpression: regex_list.length > 0,
    }),
    dataOf: exclusionsOf,
  })
  const { value, disabled } = setting
  // Merges the changed part into the whole form, since `setting.edit` replaces the value. Does
  // nothing before the first value is loaded.
  const edit = (part: Partial<ExclusionForm>) => value && setting.edit({ ...value, ...part })
  return (
    <SettingFrame
      title="微信识别"
      state={setting}
      ready={value !== null}
      actions={
        <Button disabled={disabled} onClick={() => void setting.save()}>
          保存
        </Button>
      }
    >
      <p className="quiet">对话过程中 AI 智能识别顾客发出的消息是否包含微信号，可根据业务情况设置排除内容</p>
      {value && (
        <fieldset className="stack" disabled={disabled}>
          <ExclusionSwitch
            label="排除固定短语"
            on={value.byPhrase}
            list={value.text_list}
            onChange={byPhrase => edit({ byPhrase })}
          />
          {value.byPhrase && (
            <Phrases list={value.text_list} disabled={disabled} onChange={text_list => edit({ text_list })} />
          )}
          <ExclusionSwitch
            label="按正则表达式排除"
            on={value.byExpression}
            list={value.regex_list}
            onChange={byExpression => edit({ byExpression })}
          />
          {value.byExpression && <Expressions list={value.regex_list} onChange={regex_list => edit({ regex_list })} />}
        </fieldset>
      )}
    </SettingFrame>
  )
}
