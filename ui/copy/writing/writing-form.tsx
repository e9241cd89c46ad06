/*
 * Renders the page on which a copy is written, either from a topic with a hook or from an idea.
 * Text, hook and context switch are read from the workflow state, and changes go out through
 * `writing.edit`, so the form keeps no state of its own. `writing` also runs the requests. A
 * request whose result is still open is offered for a look-up here, whichever of the two forms is
 * showing.
 */
import { Link } from '@tanstack/react-router'
import { ArrowLeft, Sparkles } from 'lucide-react'
import type { CopyCreationMode } from '#ui/creation/model/workflow/copy-records.ts'
import { WorkflowPage, WorkflowPageHeader } from '#ui/creation/pieces/layout/page.tsx'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { Button, Checkbox, Failure, StepFooter } from '#ui/kit/parts/index.ts'
import { creationReading, MAX_TEXT, PENDING_COPY, PendingCopy, useOpenRequest } from '../requests/index.ts'
import { formOf, type Writing } from './controller.ts'
import { CopySheet } from './copy-sheet.tsx'
import { HookChoice } from './hook-choice.tsx'
import { whatIsLacking } from './requests.ts'

/**
 * `field` is the key of the form state that the text box reads and edits. The two modes use
 * different keys, so a topic isn't overwritten by an idea.
 */
const forms = {
  hooks: {
    title: '钩子创作',
    field: 'topic',
    action: '创作文案',
    working: '创作中…',
    label: '这次想讲什么？',
    placeholder: '说说你的主题、想讲的重点和具体信息',
  },
  idea: {
    title: '我有想法',
    field: 'idea',
    action: 'AI 加工',
    working: '加工中…',
    label: '写下你的想法，或粘贴文案',
    placeholder: '可以是一个想法，也可以是一篇完整文案',
  },
} as const

export const BackToChooser = () => (
  <Button asChild variant="ghost" className="back-to-chooser">
    <Link to="/industry" search={{}}>
      <ArrowLeft className="icon" />
      选择创作方式
    </Link>
  </Button>
)

/** A topic with a hook, or an idea, from which a copy is written. */
export function WritingForm({ mode, writing, error }: { mode: CopyCreationMode; writing: Writing; error: string }) {
  const { state, textBusy: busy } = useWorkflow()
  const pending = creationReading(useOpenRequest())
  const { title, field, label, placeholder, action, working } = forms[mode]
  const form = formOf(state)
  const { hook, expanded, useContext } = form
  const text = form[field]
  // An empty string means that nothing is missing. Otherwise it is the reason shown in the footer,
  // and it disables the buttons that need complete input.
  const lack = whatIsLacking(mode, text, hook)
  // Sends the mode and body of the open request, not those of the form: the user may have edited
  // the text or changed the mode since, and the look-up has to ask for what was sent.
  const lookUp = pending && (
    <Button
      variant="outline"
      size="sm"
      className="push"
      disabled={busy}
      onClick={() => void writing.generate(pending.mode, pending.body)}
    >
      查询本次结果
    </Button>
  )

  // The look-up button appears at most once: inside the failure if there is an error, else in the
  // notice of the open request. "查看文案" needs a result of the same mode, so a hook result isn't
  // offered on the idea form.
  return (
    <WorkflowPage>
      <WorkflowPageHeader title={title} />
      <div className="copy-writing">
        <CopySheet
          autoFocus
          label={label}
          placeholder={placeholder}
          value={text}
          maxLength={MAX_TEXT}
          disabled={busy}
          working={busy ? working : undefined}
          onChange={next => writing.edit({ [field]: next })}
        >
          <Checkbox
            role="switch"
            label="使用我的上下文"
            checked={useContext}
            disabled={busy}
            onChange={next => writing.edit({ useContext: next })}
          />
          <span className="small quiet push">
            {text.length} / {MAX_TEXT}
          </span>
        </CopySheet>
        {mode === 'hooks' && <HookChoice hook={hook} expanded={expanded} disabled={busy} onChange={writing.edit} />}
      </div>
      {error && <Failure title={pending ? PENDING_COPY : '还没有拿到文案'} cause={error} action={lookUp} />}
      {pending && !error && <PendingCopy text={pending.body.text} lookUp={lookUp} />}
      <div className="writing-end">
        <BackToChooser />
        <StepFooter reason={lack}>
          {state.copyCreationResult?.mode === mode && (
            <Button variant="outline" disabled={busy} onClick={writing.viewCopy}>
              查看文案
            </Button>
          )}
          {mode === 'idea' && (
            <Button variant="secondary" disabled={busy || lack !== ''} onClick={writing.dubDirectly}>
              直接配音
            </Button>
          )}
          <Button busy={busy} disabled={!busy && lack !== ''} onClick={() => void writing.generate(mode)}>
            <Sparkles className="icon" />
            {busy ? working : action}
          </Button>
        </StepFooter>
      </div>
    </WorkflowPage>
  )
}
