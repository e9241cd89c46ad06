/*
 * Draws the steps of a flow as nested lists of cards and turns dragging, arrow keys and removal
 * into edits of the tree. NodeList renders a card for each step; the card of an if renders two
 * branches, each with a NodeList of its own, so the components call each other recursively.
 * Changes leave through the editing context: edit for one step by id, arrange for a whole list,
 * drag for drops. Cards and forms are memoised, which works only as long as unchanged steps and
 * the handlers passed down keep their identity.
 */
import { ChevronDown, GripVertical, X } from 'lucide-react'
import { type ComponentType, type DragEvent, memo, useState } from 'react'
import type { AutomationNode, AutomationNodeType, IfNode } from '#common/channels/flows/records.ts'
import { AUTOMATION_NODE_LABELS } from '#common/channels/flows/vocabularies.ts'
import { ConfirmDialog, RemoveTool, useReorder } from '#ui/kit/parts/index.ts'
import { usePicked } from '#ui/kit/store.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { ConditionGroupEditor } from '../condition-group-editor.tsx'
import { type HandleKeys, isIn, useEditing } from './editing.ts'
import {
  AiForm,
  AssignForm,
  type NodeFormProps,
  SendForm,
  TagForm,
  VideoInteractForm,
  VideoReplyForm,
  WaitForm,
  XhsReplyForm,
} from './node-forms.tsx'
import type { Branch, Container } from './tree.ts'

/**
 * Widened to any string key, because a stored flow may hold a type that the table lacks. Such a
 * step is labelled with its raw type.
 */
const labels: Readonly<Record<string, string>> = AUTOMATION_NODE_LABELS
const labelOf = ({ type }: AutomationNode) => labels[type] ?? `未知动作（${type}）`

type NodeListProps = Container & { nodes: readonly AutomationNode[] }

/** The steps of one list. */
export function NodeList({ nodes, parent, branch }: NodeListProps) {
  const { locked, arrange } = useEditing()
  const order = useReorder({
    list: nodes,
    idOf: ({ id }) => id,
    nameOf: labelOf,
    disabled: locked,
    // Hands over the complete reordered list together with its container, so that the same
    // component serves the top level and both branches.
    onChange: next => arrange({ parent, branch }, next),
  })
  // The handlers below are created once and would otherwise see the order of the first render for
  // good. Through this they read the current one when an event arrives.
  const latest = useLatest(order)
  // Stable handlers, because new ones would render every step again at each keystroke.
  const [keys] = useState<HandleKeys>(() => {
    const of = (node: AutomationNode) => latest.current.keys(node)
    // The step whose handle last had a key press. Leaving comes without an argument, so it has to
    // be remembered here.
    let lifted: AutomationNode | undefined
    return {
      press(event, node) {
        const handle = of(node)
        lifted = node
        handle.onKeyDown?.(event)
        // Scrolls to the step, which may have moved out of sight.
        showStep(event.currentTarget)
      },
      leave() {
        // Without a key press before it, leaving has no handlers to call and does nothing.
        const handle = lifted ? of(lifted) : {}
        lifted = undefined
        handle.onBlur?.()
      },
    }
  })
  return (
    <>
      <ol className="flow-steps">
        {nodes.map((node, place) => (
          <AutomationNodeCard
            key={node.id}
            node={node}
            parent={parent}
            branch={branch}
            keys={keys}
            next={nodes[place + 1]?.id}
            lifted={order.liftedId === node.id}
          />
        ))}
      </ol>
      <p className="only-spoken" role="status">
        {order.status}
      </p>
    </>
  )
}

type AutomationNodeCardProps = Container & {
  node: AutomationNode
  /** The id of the next step in the same list. */
  next: string | undefined
  keys: HandleKeys
  /** The step is being moved with the arrow keys. */
  lifted: boolean
}

/** A step with its form. Items dropped on its upper half are inserted before it, those on its lower half after it. */
export const AutomationNodeCard = memo(function AutomationNodeCard(props: AutomationNodeCardProps) {
  const { node, parent, branch, next, keys, lifted } = props
  const { id } = node
  const { drag, locked } = useEditing()
  // The container is checked first, because a target without before means the end of some list and
  // would otherwise mark the last card of every list. Within the right list, a position before a
  // step is marked on that step, and the end is marked after the last one. So one position never
  // shows two markers.
  const mark = usePicked(drag.mark, ({ target }) => {
    if (!isIn(target, { parent, branch })) return undefined
    return target?.before === id ? 'before' : target?.before === undefined && next === undefined ? 'after' : undefined
  })
  const label = labelOf(node)
  function targetOf({ clientY, currentTarget }: DragEvent<HTMLElement>) {
    const { top, height } = currentTarget.getBoundingClientRect()
    // With top 100 and height 80, a pointer at 139 means before this step and one at 140 means
    // before the next. For the last step next is undefined, which a target reads as the end of the
    // list.
    return { parent, branch, before: clientY < top + height / 2 ? id : next }
  }
  return (
    <li
      className="flow-step"
      data-type={node.type}
      data-mark={mark}
      data-lifted={lifted || undefined}
      data-node={id}
      onDragOver={event => drag.hover(event, targetOf(event))}
      onDrop={event => drag.drop(event, targetOf(event))}
    >
      <div className="flow-card">
        <button
          type="button"
          className="tool grip"
          aria-label={`拖拽节点 ${label}`}
          draggable={!locked}
          onDragStart={event => drag.start(event, { id })}
          onDragEnd={drag.end}
          onKeyDown={event => keys.press(event, node)}
          onBlur={keys.leave}
        >
          <GripVertical className="icon" />
        </button>
        <details open className="more">
          <summary>
            {label}
            <ChevronDown className="icon" />
          </summary>
          <div className="stack">{node.type === 'if' ? <IfForm node={node} /> : <NodeForm node={node} />}</div>
        </details>
        <RemoveStep node={node} label={label} />
      </div>
    </li>
  )
})

/** Removes a step. The editor has no undo, so it asks first where the branches hold other steps. */
function RemoveStep({ node, label }: { node: AutomationNode; label: string }) {
  const { edit } = useEditing()
  const [asked, setAsked] = useState(false)
  // Counts the steps directly in both branches. At 0 the step goes at once, and the dialog isn't
  // rendered at all.
  const inside = node.type === 'if' ? node.yes.length + node.no.length : 0
  // An edit that yields undefined stands for removal, as in replaceAutomationNode.
  const remove = () => edit(node.id, () => undefined)
  return (
    <>
      <RemoveTool label={`移除 ${label}`} onClick={() => (inside > 0 ? setAsked(true) : remove())}>
        <X className="icon" />
      </RemoveTool>
      {inside > 0 && (
        <ConfirmDialog
          open={asked}
          title={`移除“${label}”`}
          text={`两个分支里的 ${inside} 个动作会一起移除，不能撤销。`}
          confirmLabel="移除"
          destructive
          onConfirm={remove}
          onCancel={() => setAsked(false)}
        />
      )}
    </>
  )
}

/**
 * Requires an entry for each type but if, so a new type doesn't compile until it gets a form or an
 * explicit null. Props of never let forms for different steps share one record.
 */
type Forms = { [Type in Exclude<AutomationNodeType, 'if'>]: ComponentType<NodeFormProps<never>> | null }
const forms: Forms = {
  wait: WaitForm,
  send: SendForm,
  assign: AssignForm,
  end: null,
  tag: TagForm,
  ai: AiForm,
  xhs_reply: XhsReplyForm,
  video_reply: VideoReplyForm,
  video_interact: VideoInteractForm,
}

// Memoised, so that the forms don't render again while a drop marker moves.
const NodeForm = memo(function NodeForm({ node }: { node: Exclude<AutomationNode, IfNode> }) {
  const { edit } = useEditing()
  // The lookup loses the link between a step's type and its form's props, hence the cast. Null
  // means a step without settings, undefined a type not in the record; both render nothing.
  const Form = forms[node.type] as ComponentType<NodeFormProps<AutomationNode>> | null | undefined
  // Both callbacks build on the step that edit passes in and not on the rendered node, so two
  // changes before the next render don't undo each other.
  return (
    Form && (
      <Form
        node={node}
        change={part => edit(node.id, latest => ({ ...latest, ...part }) as AutomationNode)}
        renew={make => edit(node.id, make)}
      />
    )
  )
})

/**
 * The keys are also the names of the two lists in an if step, which IfForm uses to pick the nodes.
 */
const branches: readonly (readonly [Branch, string])[] = [
  ['yes', '如果'],
  ['no', '否则'],
]

const IfForm = memo(function IfForm({ node }: { node: IfNode }) {
  const { resources, edit } = useEditing()
  return (
    <>
      <ConditionGroupEditor
        group={node.conditions}
        resources={resources}
        onChange={conditions => edit(node.id, latest => ({ ...latest, conditions }) as AutomationNode)}
      />
      <div className="flow-branches">
        {branches.map(([branch, label]) => (
          <BranchSection key={branch} parent={node.id} branch={branch} label={label} nodes={node[branch]} />
        ))}
      </div>
      <p className="flow-joined small quiet">结束条件</p>
    </>
  )
})

type BranchSectionProps = { parent: string; branch: Branch; label: string; nodes: readonly AutomationNode[] }

/**
 * The section takes drops anywhere in the branch. Its target has no before, so the step lands at
 * the end, which is also the only position in an empty branch.
 */
function BranchSection({ parent, branch, label, nodes }: BranchSectionProps) {
  const { drag } = useEditing()
  const container = { parent, branch }
  return (
    <section
      aria-label={label}
      data-branch={branch}
      onDragOver={event => drag.hover(event, container)}
      onDrop={event => drag.drop(event, container)}
    >
      <h3>{label}</h3>
      {nodes.length > 0 ? <NodeList nodes={nodes} {...container} /> : <DropHere {...container} text="拖拽完成添加" />}
    </section>
  )
}

/** The drop area of an empty list. */
export function DropHere({ text, parent, branch }: Container & { text: string }) {
  const { drag } = useEditing()
  // Only shows the marker. The drag events are handled by the element around it.
  const isOver = usePicked(drag.mark, ({ target }) => isIn(target, { parent, branch }))
  return (
    <p className="flow-empty quiet" data-over={isOver || undefined}>
      {text}
    </p>
  )
}

/**
 * The position must repeat this many times in a row before the scrolling counts as settled.
 */
const STABLE_FRAMES = 3
/**
 * Ends the loop if the position never settles; at 60 frames a second this is half a second.
 */
const MAX_FRAMES = 30

/** Scrolls to a step. This takes several frames, because steps get their real height only when they become visible. */
export function showStep(element: Element): void {
  // NaN equals nothing, not even itself, so the first frame never counts as still. The earliest
  // end is therefore the fourth frame.
  let [still, frames, last] = [0, 0, Number.NaN]
  function look() {
    element.scrollIntoView({ block: 'nearest' })
    const { top } = element.getBoundingClientRect()
    still = top === last ? still + 1 : 0
    last = top
    if (still < STABLE_FRAMES && ++frames < MAX_FRAMES) requestAnimationFrame(look)
  }
  // Waiting for the next frame gives a move from the same key press time to be rendered.
  requestAnimationFrame(look)
}
