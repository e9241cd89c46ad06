/*
 * Edits a topic in a dialog, on a draft of its own that reaches the caller only through `onSave`.
 * The draft is built once from `initial`; edits replace it, and submitting validates it before
 * handing it over. Closing and storing are up to the caller, which reports back through `busy` and
 * `errorText`. Validation messages and the caller's errors share one place in the dialog.
 */
import { Check } from 'lucide-react'
import { type SyntheticEvent, useEffect, useRef, useState } from 'react'
import { copyText } from '#ui/kit/notices/copy-text.ts'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  Failure,
  Field,
  Input,
  NativeSelect,
  Textarea,
} from '#ui/kit/parts/index.ts'
import { useTextsBeyondSession } from '#ui/kit/session/left-texts.ts'
import { today } from '../page/days.ts'
import { draftOf, GOALS, type TopicBrief, type TopicDraft, validateTopicBrief } from '../page/topic-brief.ts'
import { CreationTypePicker } from './creation-type-picker.tsx'
import './topics.css'

type TopicBriefEditorProps = {
  initial: TopicBrief
  busy?: boolean
  errorText?: string
  onClose(): void
  /**
   * Gets the draft as it was opened too, so a caller can tell what the user has changed.
   */
  onSave(draft: TopicDraft, opened: TopicDraft): void
}

/** The dialog in which a topic is written or edited. */
export function TopicBriefEditor({ initial, busy = false, errorText = '', onClose, onSave }: TopicBriefEditorProps) {
  // The initializer runs on the first render only, so a later change of `initial` doesn't
  // overwrite what is being typed. To edit another topic, the component has to be mounted anew.
  const [opened] = useState(() => draftOf(initial, today()))
  // Starts as the same object as `opened`. The dialog tests by identity whether there is unsaved
  // input, so typing a letter and deleting it again still counts as input.
  const [draft, setDraft] = useState(opened)
  const [fault, setFault] = useState('')
  const kinds = useRef<HTMLElement>(null)
  // In a small window the content types are below the visible area; all other required fields are above.
  const lacksKinds = fault !== '' && draft.title.trim() !== '' && draft.date !== ''
  // Scrolls when the flag turns true. Since an edit clears the fault, the flag can fall and rise
  // again, and the next failed save scrolls once more.
  useEffect(() => {
    if (lacksKinds) kinds.current?.scrollIntoView({ block: 'nearest' })
  }, [lacksKinds])
  // Each edit also clears the validation message, which may no longer fit the changed draft. The
  // caller's `errorText` is untouched by this.
  const edit = (change: Partial<TopicDraft>) => {
    setDraft({ ...draft, ...change })
    setFault('')
  }
  // Title and angle are the two fields with free text; they are passed along with their opened
  // values, against which a change can be seen.
  useTextsBeyondSession([draft.title, draft.angle], [opened.title, opened.angle], busy)
  // A goal from elsewhere, such as one that came with a generated topic, may not be among `GOALS`.
  // It gets an option of its own, since the select would otherwise have none that matches the
  // draft's value.
  const brought = draft.goal && !GOALS.some(goal => goal === draft.goal)
  // The local fault comes first: it concerns the latest attempt to save, which never reached the
  // caller.
  const error = fault || errorText

  function save(event: SyntheticEvent) {
    event.preventDefault()
    // A form can also be submitted with the Enter key, so a second save is stopped here and not
    // just at the button.
    if (busy) return
    const found = validateTopicBrief(draft)
    // Set even when it is empty, which removes the message of the previous attempt.
    setFault(found)
    if (!found) onSave(draft, opened)
  }
  // Empty parts are dropped before joining, so a draft with only a title is copied without a
  // trailing line break. The action is offered when the caller's save failed, not for a validation
  // fault, which the user can mend on the spot.
  const copy = () =>
    copyText([draft.title, draft.angle].filter(Boolean).join('\n')).then(
      () => void toast.success('已复制'),
      toastFailure,
    )
  return (
    <Dialog open onOpenChange={() => busy || onClose()}>
      {/* With unsaved input, neither a click outside nor Escape closes the dialog; while saving, nothing does. */}
      <DialogContent className="topic-editor" closeDisabled={busy} holdsWork={draft !== opened}>
        <DialogHeader>
          <DialogTitle>{initial.id ? '编辑选题简报' : '添加一个选题'}</DialogTitle>
          <DialogDescription>先把想法记下来，选好要做的内容，再带入对应模块创作。</DialogDescription>
        </DialogHeader>
        <form onSubmit={save}>
          <DialogBody className="stack">
            <Field label={<Required>选题标题</Required>}>
              <Input
                autoFocus
                aria-label="选题标题"
                placeholder="例如：第一次来门店，先看哪三个细节？"
                maxLength={300}
                value={draft.title}
                onChange={({ target }) => edit({ title: target.value })}
              />
            </Field>
            <Field label="切入角度与创作要求">
              <Textarea
                aria-label="选题切入角度"
                placeholder="想回答谁的什么问题？有哪些要点或真实素材？"
                rows={3}
                value={draft.angle}
                onChange={({ target }) => edit({ angle: target.value })}
              />
            </Field>
            <div className="pair">
              <Field label="安排日期">
                <Input
                  type="date"
                  aria-label="选题日期"
                  value={draft.date}
                  onChange={({ target }) => edit({ date: target.value })}
                />
              </Field>
              <Field label="内容目标">
                <NativeSelect
                  aria-label="内容目标"
                  value={draft.goal}
                  onChange={({ target }) => edit({ goal: target.value })}
                >
                  {GOALS.map(goal => (
                    <option key={goal}>{goal}</option>
                  ))}
                  {brought && <option value={draft.goal}>本题目标（已带入）</option>}
                </NativeSelect>
              </Field>
            </div>
            <section ref={kinds} className="stack kinds">
              <header className="beside">
                <h3>
                  <Required>想做成什么内容？</Required>
                </h3>
                <span className="small quiet push">可多选 · 已选 {draft.targets.length} 项</span>
              </header>
              <CreationTypePicker value={draft.targets} onChange={targets => edit({ targets })} />
              <p className="small quiet">点击选题后，带入对应创作模块；生成前仍可修改和确认。</p>
            </section>
          </DialogBody>
          {error && (
            <Failure
              title="选题还没有保存"
              cause={error}
              action={
                !fault && (
                  <Button type="button" variant="secondary" size="sm" onClick={copy}>
                    复制已写内容
                  </Button>
                )
              }
            />
          )}
          <DialogFooter>
            <p className="note">同一选题，可以做成多种内容</p>
            <Button variant="outline" disabled={busy} onClick={onClose}>
              取消
            </Button>
            <Button type="submit" busy={busy}>
              <Check className="icon" />
              保存到日历
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}

/**
 * The asterisk is hidden from screen readers, so they read the label alone.
 */
const Required = ({ children }: { children: string }) => (
  <>
    {children}
    <span className="required" aria-hidden="true">
      *
    </span>
  </>
)
