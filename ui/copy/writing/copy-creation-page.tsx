/*
 * Turns the `mode` of the route into one of four screens and gives the forms a common set of
 * writing operations. The page component holds the error text and the mode shown at present, while
 * what the user types lives in the workflow state and so outlasts a switch of screens. The forms
 * read that state, write changes back to it, and start requests through `writing`. A request that
 * is still open can be looked up or given up from the form.
 */
import { Link } from '@tanstack/react-router'
import { ArrowLeft, ArrowRight, Check, ChevronDown, ChevronUp, Sparkles } from 'lucide-react'
import { memo, useEffect, useId, useRef, useState } from 'react'
import type { CompanionReference, CopyCreation, CopyCreationMode } from '#ui/creation/model/workflow/copy-records.ts'
import { WorkflowPage, WorkflowPageHeader } from '#ui/creation/pieces/layout/page.tsx'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { navigate } from '#ui/kit/navigation.ts'
import { Button, Checkbox, Failure, PageHead, ProductLogo, StepFooter } from '#ui/kit/parts/index.ts'
import { CopySheet } from '../copy-sheet.tsx'
import { HookDrawing, IdeaDrawing, ReferenceDrawing } from '../drawings.tsx'
import { CopyReferenceWorkspace } from '../reference/copy-reference-workspace.tsx'
import {
  creationReading,
  MAX_TEXT,
  PENDING_COPY,
  PendingCopy,
  PendingWays,
  useOpenRequest,
  useTextWork,
} from '../requests/index.ts'
import { createWriting, formOf, type Writing } from './controller.ts'
import { OPENING_HOOKS, remakeOf, whatIsLacking } from './requests.ts'
import './writing.css'

/** The first step of a digital-human video: three ways to a copy. */
export function CopyCreationPage({ mode }: { mode?: 'reference' | CopyCreationMode }) {
  const { companionReference: reference } = useWorkflow().state
  const [error, setError] = useState('')
  // A generation awaits its answer across many renders, so it has to ask for the mode at the
  // moment it ends. A captured `mode` would still name the form it was started from.
  const shown = useRef(mode)
  useEffect(() => {
    shown.current = mode
    return () => {
      // After unmount this stays undefined, which equals no mode, so a late result of `generate`
      // is announced by a toast instead of being opened. The `mode` tested below is the one being
      // left: going from hooks to the chooser clears the error, going from the chooser to hooks
      // does not.
      shown.current = undefined
      // An error that came while the chooser was shown stays.
      if (mode) setError('')
    }
  }, [mode])
  // Built anew on each render. A call under way keeps the older object, which still works because
  // the ref and the state setter are the same ones throughout.
  const writing = createWriting({
    ...useTextWork(),
    shownMode: () => shown.current,
    showError: setError,
    open: to => navigate({ to }),
  })

  // The key forces a fresh mount when the mode changes between hooks and idea, so no component
  // state carries over. The texts survive because they are in the workflow state.
  if (mode === 'hooks' || mode === 'idea') return <WritingForm key={mode} mode={mode} writing={writing} error={error} />
  // A reference in mode 'original' is not remade here: it falls through to the workspace, as
  // reference mode without a stored reference does.
  if (mode === 'reference' && reference && reference.mode !== 'original')
    return <CompanionReferenceEditor reference={reference} writing={writing} error={error} />
  return mode === 'reference' ? <CopyReferenceWorkspace back={<BackToChooser />} /> : <Chooser />
}

/**
 * The `mode` values must be ones that CopyCreationPage tests for; any other would lead straight
 * back to this chooser.
 */
const ways = [
  { mode: 'reference', name: '爆款参考', text: '从行业爆款里，找到创作灵感', Lines: ReferenceDrawing },
  { mode: 'hooks', name: '钩子创作', text: '选个好开头，展开你的主题', Lines: HookDrawing },
  { mode: 'idea', name: '我有想法', text: '写下想法，或直接粘贴文案', Lines: IdeaDrawing },
] as const

const Chooser = () => (
  <section className="copy-chooser">
    <header>
      <ProductLogo size={56} />
      <h1>这条视频，从哪里写起？</h1>
    </header>
    <div className="copy-ways">
      {ways.map(({ mode, name, text, Lines }) => (
        <Link key={mode} to="/industry" search={{ mode }} className="sheet">
          <svg className="drawing" viewBox="0 0 240 180" aria-hidden="true">
            <Lines />
          </svg>
          <h2>
            {name}
            <ArrowRight className="icon" />
          </h2>
          <p className="quiet phrases">{text}</p>
        </Link>
      ))}
    </div>
  </section>
)

/**
 * `field` names the property of CopyCreation that a form edits, so one component serves both
 * modes: hooks reads and writes `topic`, idea reads and writes `idea`. `as const` keeps those
 * names as literal types, without which `form[field]` would not type-check.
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

/**
 * The empty `search` leaves `mode` out of the URL, and without a mode the page shows the chooser.
 */
const BackToChooser = () => (
  <Button asChild variant="ghost" className="back-to-chooser">
    <Link to="/industry" search={{}}>
      <ArrowLeft className="icon" />
      选择创作方式
    </Link>
  </Button>
)

/** The form for a topic with a hook, or for an idea, from which a copy is written. */
function WritingForm({ mode, writing, error }: { mode: CopyCreationMode; writing: Writing; error: string }) {
  const { state, textBusy: busy } = useWorkflow()
  const open = useOpenRequest()
  const pending = creationReading(open)
  const { title, field, label, placeholder, action, working } = forms[mode]
  // Gaps are filled from the defaults, so `text` is a string even before the first edit.
  const form = formOf(state)
  const { hook, expanded, useContext } = form
  const text = form[field]
  // An empty string means the form can be sent. Otherwise the sentence is the footer's reason and
  // also disables both writing and direct dubbing. Dubbing needs the check too, since
  // `dubDirectly` builds a request from the idea to derive its intent, and that throws on a blank
  // or overlong text.
  const lack = whatIsLacking(mode, text, hook)
  // Both modes share one result slot, so a copy made from a hook must not be offered on the idea
  // form.
  const written = state.copyCreationResult?.mode === mode ? state.copyCreationResult : undefined
  /** A copy that came while the user was elsewhere is the next step: another one would be paid for. */
  const isUnread = !busy && written?.accepted === false
  // One button with two possible places: an unread copy puts it last and in the default style,
  // otherwise it comes first and outlined. Without a result of this mode it is not rendered.
  const view = written && (
    <Button variant={isUnread ? 'default' : 'outline'} disabled={busy} onClick={writing.viewCopy}>
      查看文案
    </Button>
  )
  // Giving up is offered for any open request, looking up only for one that `creationReading`
  // recognises. The look-up passes the stored mode and body, so edits made in the form since then
  // do not alter what is asked for.
  const ways = open && (
    <PendingWays
      onLookUp={pending && (() => void writing.generate(pending.mode, pending.body))}
      onGiveUp={() => void writing.giveUp()}
      disabled={busy}
    />
  )

  // The error takes precedence over the pending note: with both present only the failure is shown,
  // under the pending title, and it carries the same `ways`.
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
      {error && <Failure title={pending ? PENDING_COPY : '还没有拿到文案'} cause={error} action={ways} />}
      {pending && !error && <PendingCopy text={pending.body.text} ways={ways} />}
      <div className="writing-end">
        <BackToChooser />
        <StepFooter reason={lack}>
          {!isUnread && view}
          {mode === 'idea' && (
            <Button variant="secondary" disabled={busy || lack !== ''} onClick={writing.dubDirectly}>
              直接配音
            </Button>
          )}
          <Button
            variant={isUnread ? 'outline' : 'default'}
            busy={busy}
            disabled={!busy && lack !== ''}
            onClick={() => void writing.generate(mode)}
          >
            <Sparkles className="icon" />
            {busy ? working : action}
          </Button>
          {isUnread && view}
        </StepFooter>
      </div>
    </WorkflowPage>
  )
}

/**
 * While collapsed, the list ends with the sixth entry, 收获前置. A hook chosen further down then has
 * no radio on screen, but the footer still names it.
 */
const FIRST_HOOKS = 6

/** A pattern, with its placeholders in grey. */
const Pattern = memo(({ pattern }: { pattern: string }) => (
  <span>
    {pattern.split(/(【.+?】)/).map((piece, at) =>
      at % 2 ? (
        <span key={piece} className="quiet">
          {piece}
        </span>
      ) : (
        piece
      ),
    )}
  </span>
))

type HookProps = Pick<CopyCreation, 'hook' | 'expanded'> & {
  /**
   * Locks the radios only; the list can still be unfolded while a text is being written.
   */
  disabled: boolean
  /**
   * Receives just the changed field; `writing.edit` merges it into the rest of the form.
   */
  onChange(change: Partial<CopyCreation>): void
}

/**
 * Offers the hooks as one radio group. `Pattern` splits on a captured group, which keeps the
 * separators, so odd positions are the placeholders: 看完你能【明确收获】 becomes 看完你能, 【明确收获】 and an empty
 * string, and the piece at position 1 is set in grey.
 */
function HookChoice({ hook, expanded, disabled, onChange }: HookProps) {
  // Links the heading to the group and is also the shared `name` that makes the radios exclude one
  // another.
  const id = useId()
  const Chevron = expanded ? ChevronUp : ChevronDown
  return (
    <section className="sheet hook-choice">
      <h2 id={id}>选择一个开头钩子</h2>
      <div className="hooks" role="radiogroup" aria-labelledby={id}>
        {(expanded ? OPENING_HOOKS : OPENING_HOOKS.slice(0, FIRST_HOOKS)).map(({ name, pattern }) => (
          <label key={name}>
            <input
              type="radio"
              name={id}
              checked={name === hook}
              disabled={disabled}
              onChange={() => onChange({ hook: name })}
            />
            <b>{name}</b>
            <Pattern pattern={pattern} />
            {name === hook && <Check className="icon" />}
          </label>
        ))}
      </div>
      <footer className="beside">
        {hook && <b className="cut">已选：{hook}</b>}
        <Button
          variant="ghost"
          size="sm"
          className="push"
          aria-expanded={expanded}
          onClick={() => onChange({ expanded: !expanded })}
        >
          {expanded ? '收起更多钩子' : '展开更多钩子'}
          <Chevron className="icon" />
        </Button>
      </footer>
    </section>
  )
}

type ReferenceProps = { reference: CompanionReference; writing: Writing; error: string }

/** Edits the reference that came with a topic of the content calendar, and the instructions for its new version. */
function CompanionReferenceEditor({ reference, writing, error }: ReferenceProps) {
  const { update, textBusy: busy } = useWorkflow()
  // The change is laid over the full reference, so the fields it does not mention are kept.
  const edit = (change: Partial<CompanionReference>) => update({ companionReference: { ...reference, ...change } })
  const isBlank = !reference.text.trim()
  // No look-up is offered here, only giving up. As `ways` is passed to the failure alone, it
  // appears only together with an error.
  const ways = useOpenRequest() && <PendingWays onGiveUp={() => void writing.giveUp()} disabled={busy} />
  return (
    <WorkflowPage>
      <PageHead title={remakeOf(reference).name} description={reference.title} />
      <div className="copy-writing">
        <CopySheet
          label="参考原文"
          placeholder="把想参考的文案粘贴到这里"
          value={reference.text}
          disabled={busy}
          working={busy ? '正在创作…' : undefined}
          onChange={text => edit({ text })}
        />
        <CopySheet
          label="创作要求"
          value={reference.instructions}
          disabled={busy}
          onChange={instructions => edit({ instructions })}
        />
      </div>
      {error && <Failure title="还没有拿到文案" cause={error} action={ways} />}
      <div className="writing-end">
        <BackToChooser />
        <StepFooter reason={isBlank && '请先填写参考原文'}>
          <Button busy={busy} disabled={!busy && isBlank} onClick={() => void writing.writeFromReference(reference)}>
            <Sparkles className="icon" />
            {busy ? '正在创作…' : '开始创作'}
          </Button>
        </StepFooter>
      </div>
    </WorkflowPage>
  )
}
