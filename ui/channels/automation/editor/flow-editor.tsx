/*
 * Shows the editor of one flow: a head with its name and the save button, a canvas with the
 * trigger and steps, a palette and the scope dialog. Edits land in a single draft through change,
 * and save hands that draft to writes. Steps reach the draft by way of the editing context, which
 * joins stable functions with the current lock and resources. Preview, busy and unclear are folded
 * into one lock that canvas, palette and dragging obey. The ids of steps with an unsaved picture
 * are kept beside the draft and block saving until they are gone.
 */
import './flow-editor.css'
import {
  ArrowLeft,
  Bot,
  Clock,
  GitBranch,
  type LucideIcon,
  MessageSquareText,
  Power,
  SlidersHorizontal,
  Tag,
  UserRound,
} from 'lucide-react'
import { Fragment, memo, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { newAutomationNode } from '#common/channels/flows/factories.ts'
import type {
  AutomationFlowData,
  AutomationNode,
  AutomationNodeType,
  AutomationResources,
  AutomationTrigger,
  StoredFlow,
} from '#common/channels/flows/records.ts'
import { AUTOMATION_NODE_LABELS, automationLimits } from '#common/channels/flows/vocabularies.ts'
import { useEditorGuard, useGuardedEditor } from '#ui/console/shared/editors/editor-guard.tsx'
import { useRecordDraft } from '#ui/console/shared/editors/use-record-draft.ts'
import { UnsavedFile, unsavedFile } from '#ui/console/shared/files/unsaved-file.tsx'
import { PlatformMark } from '#ui/console/shared/platform-mark.tsx'
import type { useRecordWrites } from '#ui/console/shared/requests/use-record-writes.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Input } from '#ui/kit/parts/index.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { scopeSummary } from '../describe.ts'
import { ScopeDialog, type Scoped } from '../scope/scope-dialog.tsx'
import type { AutomationEditorTarget } from '../target.ts'
import { createNodeDrag, type Editing, EditingContext, type NodeDrag } from './editing.ts'
import { DropHere, NodeList, showStep } from './nodes.tsx'
import { placeAutomationNode, replaceAutomationNode, withList } from './tree.ts'
import { TriggerCard } from './trigger-card.tsx'

type FlowEditorProps = {
  target: AutomationEditorTarget
  resources: AutomationResources
  writes: ReturnType<typeof useRecordWrites>
  onClose(): void
}

/**
 * Gives undefined for a type that isn't an own key of the labels. Own keys matter here: a plain
 * lookup would also find inherited names such as toString.
 */
const makeNode = (type: string) =>
  Object.hasOwn(AUTOMATION_NODE_LABELS, type) ? newAutomationNode(type as AutomationNodeType) : undefined

/** Edits one flow: its trigger, and the steps below it. */
export function FlowEditor({ target, resources, writes, onClose }: FlowEditorProps) {
  const { row, preview } = target
  const { navigate } = useEditorGuard()
  const draft = useRecordDraft<StoredFlow, Pick<AutomationEditorTarget, 'name' | 'data'>>({
    stored: row ?? null,
    draftOf: () => ({ name: target.name, data: target.data }),
  })
  const { name, data } = draft.value
  const { busy, unclear } = writes
  // An unclear save locks the flow too. Its outcome isn't known, so the content has to stay as it
  // was sent while the button offers to ask for that result again.
  const locked = preview || busy || unclear
  const [scoped, setScoped] = useState<Scoped | null>(null)
  const canvas = useRef<HTMLDivElement>(null)
  // The id of a step just added from the palette, kept until the effect below has shown it. It is
  // a ref because setting it needs no render of its own.
  const added = useRef('')
  /** The ids of steps with an unsaved picture. */
  const [assets, setAssets] = useState<readonly string[]>([])

  const { change } = draft
  const editing = useEditingOf({ change, locked, resources, setAssets })
  const changeTrigger = useCallback(
    (trigger: AutomationTrigger) => change(({ data }) => ({ data: { ...data, trigger } })),
    [change],
  )
  const add = useCallback(
    (type: AutomationNodeType) => {
      // Made outside the updater, so that its id is known here and stays the same however often
      // the updater runs.
      const node = newAutomationNode(type)
      added.current = node.id
      change(({ data }) => ({ data: { ...data, nodes: [...data.nodes, node] } }))
    },
    [change],
  )
  // Has no dependency list, because the new step is in the DOM only after the draft has rendered
  // with it. The id is cleared even if no element was found, so later renders don't scroll back to
  // an old step.
  useEffect(() => {
    if (!added.current) return
    const step = canvas.current?.querySelector(`[data-node="${added.current}"]`)
    if (step) showStep(step)
    added.current = ''
  })

  // Resolves to true only if writes.save gave a record back, and closes the editor in that case.
  // The check for pictures is needed besides the disabled button, because the guard receives this
  // function as well and doesn't go through the button.
  async function save() {
    if (preview) return false
    if (assets.length > 0) {
      toast.error(unsavedFile.picture)
      return false
    }
    const stored = await writes.save({ kind: 'automation', name, data, existing: row })
    if (stored) onClose()
    return stored !== null
  }
  // An unclear save counts as unsaved work even if the draft itself has no changes. A preview is
  // never dirty, so leaving it loses nothing.
  useGuardedEditor({ dirty: !preview && (draft.dirty || unclear), locked: busy, save, discard: onClose })

  return (
    <section className="flow-editor" aria-label={name}>
      <header className="page-head">
        <Button variant="ghost" disabled={busy || unclear} onClick={() => navigate(onClose)}>
          <ArrowLeft className="icon" />
          {preview ? '返回' : '取消'}
        </Button>
        <Input
          className="flow-name"
          aria-label="规则名称"
          maxLength={automationLimits.name}
          readOnly={locked}
          value={name}
          onChange={event => change({ name: event.target.value })}
        />
        {!preview && (
          <Button className="push" busy={busy} disabled={assets.length > 0 || !name.trim()} onClick={() => void save()}>
            {busy ? '保存中…' : unclear ? '查询原保存结果' : '保存'}
          </Button>
        )}
      </header>
      <div className="flow-toolbar">
        <Button variant="outline" size="sm" disabled={locked} onClick={() => setScoped({ data })}>
          <SlidersHorizontal className="icon" />
          <span className="cut">{scopeSummary(data)}</span>
        </Button>
        {unclear && <p role="status">回执未确认，请重试原保存请求。</p>}
        {assets.length > 0 && <UnsavedFile />}
      </div>
      <div className="flow-room">
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the palette's buttons do the same by the keyboard */}
        <div
          ref={canvas}
          className="flow-canvas"
          // Focusable while it is locked, so that the keyboard can scroll it.
          tabIndex={locked ? 0 : undefined}
          onDragOver={event => editing.drag.hover(event, {})}
          onDrop={event => editing.drag.drop(event, {})}
        >
          <fieldset disabled={locked}>
            <EditingContext value={editing}>
              <TriggerCard trigger={data.trigger} resources={resources} change={changeTrigger} />
              {data.nodes.length > 0 ? <NodeList nodes={data.nodes} /> : <DropHere text="双击或拖动完成添加" />}
            </EditingContext>
          </fieldset>
        </div>
        <Palette locked={locked} drag={editing.drag} add={add} />
      </div>
      <ScopeDialog
        scoped={scoped}
        channels={resources.channel}
        onClose={() => setScoped(null)}
        onConfirm={next => {
          // Takes over the scope only: steps may have changed while the dialog was open.
          const { trigger: _, nodes: __, ...scope } = next
          change(({ data }) => ({ data: { ...data, ...scope } }))
          setScoped(null)
          return true
        }}
      />
    </section>
  )
}

/**
 * Here setAssets takes a function of the list before, not a finished list: the caller is created
 * once and would otherwise go on working with the list of the first render.
 */
type EditingNeeds = {
  change: ReturnType<typeof useRecordDraft<StoredFlow, { name: string; data: AutomationFlowData }>>['change']
  setAssets(change: (before: readonly string[]) => readonly string[]): void
} & Pick<Editing, 'locked' | 'resources'>

/**
 * Splits the context into functions made once and values that change. The state initializer runs
 * at mount, so the functions keep the change and setAssets of the first render for good; both must
 * stay usable through later renders.
 */
function useEditingOf({ change, locked, resources, setAssets }: EditingNeeds): Editing {
  const isLocked = useLatest(locked)
  const [steady] = useState(() => {
    // Steps are changed through this updater alone, so two edits in a row build on each other
    // instead of both starting from the nodes of one render.
    const changeNodes = (next: (nodes: AutomationNode[]) => AutomationNode[]) =>
      change(({ data }) => ({ data: { ...data, nodes: next(data.nodes) } }))
    return {
      drag: createNodeDrag({
        // Asks the ref at the time of the event. A plain locked would be frozen at its value from
        // the first render, and a drag could still change the flow during a save.
        isLocked: () => isLocked.current,
        place: (payload, target) => changeNodes(nodes => placeAutomationNode(nodes, payload, target, makeNode)),
      }),
      edit: (id, replace) => changeNodes(nodes => replaceAutomationNode(nodes, id, replace)),
      arrange: (container, list) => changeNodes(nodes => withList(nodes, container, list)),
      reportAsset: (id, busy) =>
        setAssets(before => {
          // Taking the id out first keeps it unique when busy is reported twice. If a step that
          // isn't listed reports false, the same array is returned, and React can skip the update:
          // ['a'] stays as it is after ('b', false), but becomes [] after ('a', false).
          const others = before.filter(each => each !== id)
          return busy ? [...others, id] : others.length === before.length ? before : others
        }),
    } satisfies Partial<Editing>
  })
  // As long as lock and resources stay the same, so does this object, and typing in one step
  // doesn't render the other users of the context.
  return useMemo(() => ({ ...steady, locked, resources }), [steady, locked, resources])
}

/**
 * Types without an entry get a PlatformMark in the palette: xiaohongshu for xhs_reply, wx_video
 * for the others. A new type that belongs to neither platform therefore needs an icon here.
 */
const marks: Partial<Record<AutomationNodeType, LucideIcon>> = {
  if: GitBranch,
  wait: Clock,
  send: MessageSquareText,
  assign: UserRound,
  end: Power,
  tag: Tag,
  ai: Bot,
}
/**
 * The key order of the labels is the order of the palette. The heading 执行动作 is put right before
 * send, so moving a key across send also moves it across that heading.
 */
const types = Object.keys(AUTOMATION_NODE_LABELS) as AutomationNodeType[]

type PaletteProps = { locked: boolean; drag: NodeDrag; add(type: AutomationNodeType): void }

/** The steps that can be added: by dragging, or at the end by a double click or Enter. */
export const Palette = memo(({ locked, drag, add }: PaletteProps) => {
  const pressed = useRef<AutomationNodeType | null>(null)
  /** Keyboard clicks have a count of 0. A double click counts only if both clicks were on this button. */
  function press(type: AutomationNodeType, count: number) {
    // A double click on tag arrives as counts 1 and 2: the first stores tag, the second adds one
    // step and clears the ref. If count 2 arrives on tag while send is stored, nothing is added. A
    // third quick click has count 3 and adds nothing either.
    if (count === 0 || (count === 2 && pressed.current === type)) add(type)
    pressed.current = count === 1 ? type : null
  }
  return (
    <aside className="flow-palette" aria-label="动作" tabIndex={locked ? 0 : undefined}>
      <p className="small quiet">双击或拖动完成添加</p>
      {types.map(type => {
        const Mark = marks[type]
        return (
          <Fragment key={type}>
            {type === 'send' && <h2>执行动作</h2>}
            <button
              type="button"
              className="row"
              disabled={locked}
              draggable={!locked}
              onDragStart={event => drag.start(event, { type })}
              onDragEnd={drag.end}
              onClick={({ detail }) => press(type, detail)}
            >
              {Mark ? (
                <Mark className="icon" />
              ) : (
                <PlatformMark platform={type === 'xhs_reply' ? 'xiaohongshu' : 'wx_video'} />
              )}
              {AUTOMATION_NODE_LABELS[type]}
            </button>
          </Fragment>
        )
      })}
    </aside>
  )
})
