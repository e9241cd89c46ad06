/*
 * Draws the editor for the context texts from `state` and sends each action to `editor`; saving
 * goes through the caller's `onSave`. Being signed out, loading and a failed first reading each
 * replace the whole view. With a document, the list chooses a category and the right side shows
 * one ContextText for each of its fields, with the values taken from the state by field key.
 * Nothing typed is kept in these components.
 */
import { Plus } from 'lucide-react'
import { type ContextField, contextFieldsOf } from '#common/context-categories.ts'
import { Button, EmptyFace, FailedFace, Field, Input, LoadingFace, StepFooter, Textarea } from '#ui/kit/parts/index.ts'
import { Trouble } from './dialogs.tsx'
import { type ContextEditor, canAddCategory, type EditorState, isDirty, selectedOf } from './editor.ts'

/**
 * The greatest length that still gets a single-line input: a limit of 120 gives an Input, 121 a
 * Textarea.
 */
const ONE_LINE = 120

type Props = { state: EditorState; editor: ContextEditor; signedIn: boolean; onSave(): void }

/** The categories on the left, the texts of the selected one on the right. */
export function CategoryEditor({ state, editor, signedIn, onSave }: Props) {
  // The sign-in check comes first, so a document left in the state is not shown to someone signed
  // out.
  const { document, busy, error } = state
  if (!signedIn) return <EmptyFace title="请登录后管理上下文。" />
  // Without a document, `busy` tells loading from failure. Once there is one, an error appears
  // above the texts instead, and they stay on screen.
  if (!document)
    return busy ? (
      <LoadingFace label="正在读取上下文…" />
    ) : (
      <FailedFace title="暂时无法读取，请刷新重试。" text={error} onRetry={editor.refresh} />
    )

  // Can be missing; then only the list is drawn, from which a category can be chosen or added.
  const selected = selectedOf(state)
  // The list is locked while anything is busy, so the selection can't change during a save. Keying
  // the texts by category gives each its own inputs and scroll position. `in` tests whether
  // another version exists, so an empty one is offered too. A document that isn't writable can
  // still be browsed, but its fields and the save button are disabled.
  return (
    <div className="sheet categories">
      <nav aria-label="上下文分类" data-onboarding="context" className="scrolls">
        {document.categories.map(({ id, title }) => (
          <button
            key={id}
            type="button"
            className="row"
            title={title}
            aria-current={id === selected?.id ? 'true' : undefined}
            disabled={busy !== null}
            onClick={() => editor.choose(id)}
          >
            <span className="cut">{title}</span>
          </button>
        ))}
        <button
          type="button"
          className="row"
          disabled={busy !== null || !canAddCategory(document)}
          onClick={editor.startAdding}
        >
          <Plus className="icon" />
          新增分类
        </button>
      </nav>
      {selected && (
        <section className="category" aria-labelledby="category-title">
          <header>
            <Trouble text={error} />
            {!document.writable && (
              <p className="badge now" role="status">
                上下文设置正在更新，暂时仅可查看。
              </p>
            )}
            <h2 id="category-title">{selected.title}</h2>
            <p className="quiet">可以按需要填写或清空。保存后，系统默认参考最新内容。</p>
          </header>
          <div className="texts scrolls" key={selected.id}>
            {contextFieldsOf(selected).map(field => (
              <ContextText
                key={field.key}
                field={field}
                value={state.values[field.key] ?? ''}
                disabled={!document.writable}
                onChange={text => editor.edit(field.key, text)}
                onExchange={field.key in state.others ? () => editor.exchange(field.key) : undefined}
              />
            ))}
          </div>
          <StepFooter reason={<p role="status">{isDirty(state) && '有尚未保存的修改'}</p>}>
            <Button disabled={!document.writable || busy === 'reading'} busy={busy === 'saving'} onClick={onSave}>
              保存
            </Button>
          </StepFooter>
        </section>
      )}
    </div>
  )
}

/**
 * `onExchange` is required but may be undefined, so a caller can't forget to decide about it.
 */
type TextProps = {
  field: ContextField
  value: string
  disabled: boolean
  onChange(text: string): void
  /** Set if the text has another version. */
  onExchange: (() => void) | undefined
}

/**
 * One text with its counter. The offer to exchange stands below the field only when there is
 * another version to take.
 */
function ContextText({ field: { key, label, maxLength, hint }, value, disabled, onChange, onExchange }: TextProps) {
  // Shared by both kinds of input; the id ties the label to whichever is drawn. `maxLength` and
  // `value.length` count the same units, so three letters of 120 show "3/120". The limit holds
  // back typing, not a longer value that comes from the state.
  const control = { id: `context-${key}`, value, maxLength, placeholder: hint, disabled }
  return (
    <Field label={label} htmlFor={control.id} hint={`${value.length}/${maxLength}`}>
      {maxLength <= ONE_LINE ? (
        <Input {...control} onChange={event => onChange(event.target.value)} />
      ) : (
        <Textarea {...control} rows={7} onChange={event => onChange(event.target.value)} />
      )}
      {onExchange && (
        <p className="beside" role="status">
          这一项在别处改过
          <Button variant="link" size="sm" onClick={onExchange}>
            换成另一版
          </Button>
        </p>
      )}
    </Field>
  )
}
