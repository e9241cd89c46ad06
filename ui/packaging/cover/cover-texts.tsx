/*
 * Renders the text boxes beside the cover, in one of two layouts picked by whether the workflow
 * has a cover template. With one, a description of the video feeds the cover's texts; without one,
 * the spoken copy feeds the title. Both end in the same title box, whose button orders a title.
 * What is typed goes straight into the workflow through `update`, so no box holds text of its own.
 */
import { Sparkles } from 'lucide-react'
import { type ReactNode, useId } from 'react'
import { codePointLength } from '#common/checks.ts'
import { coverBriefOf } from '#ui/creation/model/requests/bodies.ts'
import { useTitleGeneration } from '#ui/creation/orders/use-generation.ts'
import { useCreationWorkspace } from '#ui/creation/workspace/creation-workspace.tsx'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { Button, Textarea } from '#ui/kit/parts/index.ts'
import { describeVideo } from './rules.ts'

type Props = {
  disabled: boolean
  /** Only the title is missing for publishing. */
  titleIsNext: boolean
}

/** The title for publishing, and the text from which it or the cover's own texts are written. */
export function CoverTexts({ disabled, titleIsNext }: Props) {
  const { state, update } = useWorkflow()
  const { mode, active, patchDraft } = useCreationWorkspace()
  const { generate, busy: writing } = useTitleGeneration()
  const describe = (text: string) => update(describeVideo(state, text))
  // In these two modes the copy box is left out of the layout without a template; the title box
  // remains.
  const hasOwnCopy = mode === 'digital' || mode === 'heartfelt'

  // Shared by both layouts, which spread it and add only heading, note and label. The button
  // leaves out `disabled` while a title is being written, so that `busy` alone marks that state
  // even when the boxes are locked.
  const title = {
    disabled,
    value: state.title,
    onChange: (text: string) => update({ title: text }),
    action: (
      <Button
        variant={titleIsNext ? 'default' : 'secondary'}
        size="sm"
        busy={writing}
        disabled={disabled && !writing}
        onClick={generate}
      >
        <Sparkles className="icon" />
        {writing ? '生成中...' : '生成标题'}
      </Button>
    ),
  }

  if (state.coverRecipe)
    return (
      <div className="cover-texts">
        <TextBox
          heading="描述视频内容"
          note={writing ? '正在生成标题' : '描述主题或粘贴完整文案，AI按模板生成封面标题'}
          value={coverBriefOf(state)}
          onChange={describe}
          disabled={disabled}
          action={
            <Button
              variant="outline"
              size="sm"
              disabled={disabled || state.copy.trim() === ''}
              onClick={() => describe(state.copy)}
            >
              {writing ? '生成中...' : '使用当前文案'}
            </Button>
          }
        />
        <TextBox {...title} label="发布标题编辑" heading="发布标题与话题" note="用于复制发布，可直接编辑" />
      </div>
    )
  return (
    <div className="cover-texts">
      {!hasOwnCopy && (
        <TextBox
          heading="当前视频的口播或内容要点"
          placeholder="填写这条视频的实际内容，用于生成标题与话题"
          maxLength={2000}
          value={state.copy}
          disabled={disabled}
          onChange={text => {
            // The text is kept in the draft together with the id of the source it describes, and
            // in the workflow, from which the box reads it back.
            patchDraft({ titleSourceCopy: { sourceId: active?.source?.id, text } })
            update({ copy: text })
          }}
        />
      )}
      <TextBox {...title} heading="标题与话题" note={writing ? '正在生成标题' : '标题与话题，可直接编辑'} />
    </div>
  )
}

type TextBoxProps = {
  /** The accessible name, where it isn't the heading. */
  label?: string
  heading: string
  action?: ReactNode
  note?: string
  placeholder?: string
  maxLength?: number
  value: string
  disabled: boolean
  onChange(text: string): void
}

function TextBox({ label, heading, action, note, onChange, ...field }: TextBoxProps) {
  // Two boxes can be on the page at once, so each needs its own id to tie its heading to its
  // textarea.
  const id = useId()
  return (
    <section className="cover-part" aria-label={label}>
      <header>
        <h2 id={id}>{heading}</h2>
        {action}
      </header>
      <Textarea {...field} aria-labelledby={id} onChange={event => onChange(event.target.value)} />
      <p className="small quiet notes">
        <span>{note}</span>
        <span>{codePointLength(field.value)} 字</span>
      </p>
    </section>
  )
}
