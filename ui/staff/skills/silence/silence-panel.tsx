/*
 * Shows the editor of follow-ups and the field for the style of conversation, which both write to
 * the `silence` skill of the form. The editor hands over the whole value, the field `style` alone.
 */
import type { StaffForm } from '../../shared/form.ts'
import { MarkdownLiteField } from '../../shared/markdown/markdown-lite-field.tsx'
import { type FieldChoice, putSkill } from '../rules.ts'
import { SilenceFollowupEditor } from './silence-followup-editor.tsx'

/** How a customer who has fallen silent is won back. */
export function SilencePanel({ form, choices }: { form: StaffForm; choices: readonly FieldChoice[] }) {
  // With nothing stored yet, an empty object lets both start blank.
  const value = form.data.skills?.silence ?? {}
  return (
    <div className="stack">
      <SilenceFollowupEditor value={value} fields={choices} onChange={next => putSkill(form, 'silence', next)} />
      <p className="small quiet">当顾客沉默时，AI 将主动发起对话进行挽回</p>
      <h4>对话风格</h4>
      <MarkdownLiteField
        label="沉默追问·对话风格"
        value={value.style ?? ''}
        onChange={style => putSkill(form, 'silence', { style })}
      />
    </div>
  )
}
