/*
 * Shows the prompt with its length against the limit, and lets a parent insert text into it
 * through a ref. Typed and inserted text reach the form by the same road, the textarea's change
 * handler. Outside motion mode, a button replaces the whole prompt with one built from the current
 * references and video.
 */
import { type Ref, useImperativeHandle, useRef } from 'react'
import { codePointLength } from '#common/checks.ts'
import type { CreationForm } from '#ui/creation/model/form/form.ts'
import { basePrompt } from '#ui/creation/model/form/prompts.ts'
import { Button, Textarea } from '#ui/kit/parts/index.ts'
import type { ReplicaMode } from './rules.ts'

/** Writes where the user was writing, or at the end. */
export type RequestWriter = { insert(text: string): void }

type RequestPartProps = {
  mode: ReplicaMode
  form: CreationForm
  limit: number
  update(change: Partial<CreationForm>): void
  writer: Ref<RequestWriter>
}

/** What the user asks for in words. */
export function RequestPart({ mode, form, limit, update, writer }: RequestPartProps) {
  const isMotion = mode === 'motion'
  const area = useRef<HTMLTextAreaElement>(null)
  // An untouched field has no caret the user chose, so insert appends until the first focus.
  const visited = useRef(false)
  useImperativeHandle(writer, () => ({
    insert(text) {
      const field = area.current
      if (!field) return
      const place = visited.current ? field.selectionEnd : field.value.length
      field.setRangeText(text, place, place, 'end')
      // setRangeText fires no input event of its own. Without this one React would not call
      // onChange, and the form would miss the inserted text.
      field.dispatchEvent(new Event('input', { bubbles: true }))
      field.focus()
    },
  }))
  return (
    <section className="form-part request">
      <header>
        <h2>{isMotion ? '动作迁移要求' : '生成要求'} *</h2>
        <span className="small quiet push">
          {codePointLength(form.prompt)} / {limit}
        </span>
      </header>
      {!isMotion && <p className="small quiet">添加或调整素材后，生成要求会自动更新；你也可以直接修改。</p>}
      <Textarea
        ref={area}
        rows={4}
        aria-label={isMotion ? '动作迁移要求' : '全能复刻生成要求'}
        placeholder={isMotion ? '描述要保留的动作与人物特征' : '说清每张素材的作用，以及想要的画面与节奏'}
        value={form.prompt}
        onFocus={() => {
          visited.current = true
        }}
        onChange={event => update({ prompt: event.target.value })}
      />
      {!isMotion && (
        <Button variant="link" onClick={() => update({ prompt: basePrompt(form.refs, form.video) })}>
          按当前素材重写生成要求
        </Button>
      )}
    </section>
  )
}
