import { Bot, Clock, GitBranch, type LucideIcon, MessageSquareText, Power, Tag, UserRound } from 'lucide-react'
import { Fragment, memo, useRef } from 'react'
import type { AutomationNodeType } from '#common/channels/flows/records.ts'
import { AUTOMATION_NODE_LABELS } from '#common/channels/flows/vocabularies.ts'
import { PlatformMark } from '#ui/console/shared/platform-mark.tsx'
import type { NodeDrag } from './node-drag.ts'

const marks: Partial<Record<AutomationNodeType, LucideIcon>> = {
  if: GitBranch,
  wait: Clock,
  send: MessageSquareText,
  assign: UserRound,
  end: Power,
  tag: Tag,
  ai: Bot,
}
const types = Object.keys(AUTOMATION_NODE_LABELS) as AutomationNodeType[]

type PaletteProps = { locked: boolean; drag: NodeDrag; add(type: AutomationNodeType): void }

/** What a flow can be made of: dragged to its place, or added at the end by a double click or Enter. */
export const Palette = memo(({ locked, drag, add }: PaletteProps) => {
  const pressed = useRef<AutomationNodeType | null>(null)
  /** A press of a key comes without a count. A double press may have begun on what lay over the palette. */
  function press(type: AutomationNodeType, count: number) {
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
