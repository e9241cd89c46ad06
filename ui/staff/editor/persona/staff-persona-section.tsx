/*
 * Edits how a staff member speaks, in tabs over the shared draft: opening, rules for answers,
 * layout, pace and content checks. Each field writes through change, and the replacements and the
 * advanced dialog share the response_checks object, which is always written whole. Two helper
 * dialogs hang on local state; a text picked in one of them travels as an insertion to the field
 * for answer rules. When a blank is sought, the opening gets the focus with that blank selected.
 */
import { useEffect, useRef, useState } from 'react'
import { Button, Checkbox, Field, Input, NumberInput, ScrollTabs, Textarea } from '#ui/kit/parts/index.ts'
import { blankIn } from '../../shared/blanks.ts'
import type { StaffForm } from '../../shared/form.ts'
import type { Insertion } from '../../shared/markdown/markdown-lite-editor.tsx'
import { MarkdownLiteField } from '../../shared/markdown/markdown-lite-field.tsx'
import { PERSONA_TABS } from '../places.ts'
import { ChecksDialog } from './checks-dialog.tsx'
import { InsertDialog, type InsertKind } from './insert-dialog.tsx'

/**
 * Property, label and upper limit in seconds. The limit feeds both the hint and the input, so the
 * two can't drift apart: 10 gives the hint "范围：0-10秒" and a maximum of 10. A cleared field counts
 * as 0.
 */
const paces = [
  ['aggregation_seconds', '消息聚合间隔', 10],
  ['reply_delay_seconds', '延迟回复间隔', 60],
] as const

/**
 * The first item is the prefix of two properties: "wechat" leads to wechat_enabled and
 * wechat_replacement. A new kind needs both in the stored checks.
 */
const replacements = [
  ['wechat', '微信'],
  ['phone', '电话/手机号'],
] as const

type StaffPersonaSectionProps = StaffForm & {
  /** Leads to the blank that a template has left in the opening. */
  seeksBlank: boolean
  /**
   * The parent should set seeksBlank back to false here. The effect runs only when that value
   * changes, so a second search would otherwise do nothing.
   */
  onBlankFound(): void
}

/** How a staff member speaks: the first words, what it must never say, how much and how fast. */
export function StaffPersonaSection({ data, change, seeksBlank, onBlankFound }: StaffPersonaSectionProps) {
  const opening = useRef<HTMLTextAreaElement>(null)
  // What is typed next takes the blank's place.
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each time that it is sought
  useEffect(() => {
    if (!seeksBlank) return
    const blank = blankIn(data.opening)
    // Gives the start of the selection. If the opening were "Hi [name]!" and the blank "[name]",
    // it would start at 3 and end at 3 + 6 = 9.
    const at = data.opening.indexOf(blank)
    opening.current?.focus()
    opening.current?.setSelectionRange(at, at + blank.length)
    onBlankFound()
  }, [seeksBlank])
  // The sequence rises by one with each insertion. Picking the same example twice gives 1 and then
  // 2 with equal text, so the second can be told from the first.
  const [insertion, setInsertion] = useState<Insertion>()
  // Holds the kind of helper table to show, or null while the dialog is closed.
  const [inserting, setInserting] = useState<InsertKind | null>(null)
  const [checking, setChecking] = useState(false)
  // Staff without stored checks get an empty object, so switches show off and texts show empty.
  // Edits spread this object first, which keeps the properties set elsewhere, including those from
  // the advanced dialog.
  const checks = data.response_checks ?? {}

  return (
    <ScrollTabs label="AI人设" tabs={PERSONA_TABS}>
      <section data-tab="opening" data-guide="opening" className="stack">
        <h3>开场白</h3>
        <Textarea
          ref={opening}
          aria-label="开场白"
          rows={4}
          placeholder="请输入开场白内容"
          value={data.opening}
          onChange={event => change('opening', event.target.value)}
        />
      </section>

      <section data-tab="answer_rules" className="stack">
        <h3>话术约束</h3>
        <MarkdownLiteField
          label="话术约束"
          value={data.answer_rules}
          onChange={value => change('answer_rules', value)}
          insertion={insertion}
          footer={
            <p className="beside small quiet">
              不知道怎么填？
              <Button variant="link" className="small" onClick={() => setInserting('examples')}>
                查看示例
              </Button>
              <Button variant="link" className="small" onClick={() => setInserting('variables')}>
                变量说明
              </Button>
            </p>
          }
        />
      </section>

      <section data-tab="reply_rules" className="stack">
        <h3>字数排版</h3>
        <MarkdownLiteField label="字数排版" value={data.reply_rules} onChange={value => change('reply_rules', value)} />
      </section>

      <section data-tab="pace" className="stack">
        <header>
          <h3>接待节奏</h3>
          <p className="quiet">控制 AI 接收与发送消息的时间参数</p>
        </header>
        <div className="staff-pair">
          {paces.map(([key, label, most]) => (
            <Field key={key} label={label} hint={`范围：0-${most}秒`}>
              <NumberInput value={data[key]} min={0} max={most} empty={0} onChange={value => change(key, value)} />
            </Field>
          ))}
        </div>
      </section>

      <section data-tab="checks" className="stack">
        <header>
          <h3>回复内容检查</h3>
          <p className="quiet">AI 员工回复之前检查包含相关语义的内容，替换为指定表述</p>
        </header>
        {replacements.map(([kind, label]) => (
          <div key={kind} className="staff-replacement">
            <Checkbox
              label={`${label}替换`}
              checked={checks[`${kind}_enabled`] === true}
              onChange={checked => change('response_checks', { ...checks, [`${kind}_enabled`]: checked })}
            />
            <span className="quiet">当需要回复 {label} 时，替换为</span>
            <Input
              aria-label={`${label}替代表述`}
              maxLength={500}
              value={checks[`${kind}_replacement`] ?? ''}
              onChange={event => change('response_checks', { ...checks, [`${kind}_replacement`]: event.target.value })}
            />
          </div>
        ))}
        <h3>高级设置</h3>
        <div className="beside">
          <Button variant="outline" onClick={() => setChecking(true)}>
            场景和知识库检查
          </Button>
          <p className="small quiet">配置回复检查会使 AI 回复时间变长，请确保接受这种情况</p>
        </div>
      </section>

      <InsertDialog
        kind={inserting}
        onClose={() => setInserting(null)}
        onInsert={text => setInsertion(last => ({ sequence: (last?.sequence ?? 0) + 1, text }))}
      />
      <ChecksDialog
        open={checking}
        checks={checks}
        onClose={() => setChecking(false)}
        onSave={next => change('response_checks', next)}
      />
    </ScrollTabs>
  )
}
