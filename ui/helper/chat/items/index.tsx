import { memo } from 'react'
import type { Item } from '../talk/item.ts'
import { Answer } from './answer.tsx'
import { AskedCard } from './asked.tsx'
import { End } from './end.tsx'
import { FileCard } from './file-card.tsx'
import { Step } from './step.tsx'
import { Todos } from './todos.tsx'
import { UserMessage } from './user-message.tsx'

function Inner({ item, isLast }: { item: Item; isLast: boolean }) {
  switch (item.kind) {
    case 'user':
      return <UserMessage item={item} />
    case 'answer':
      return <Answer item={item} />
    case 'step':
      return <Step item={item} />
    case 'asked':
      return <AskedCard item={item} />
    case 'todos':
      return <Todos item={item} />
    case 'file':
      return <FileCard item={item} />
    case 'compacted':
      return <p className="compacted quiet small">前面的内容已整理成摘要，对话可以继续</p>
    case 'end':
      return <End item={item} isLast={isLast} />
  }
}

/** One thing in the talk; drawn anew only when it changed. */
export const TalkItem = memo((props: { item: Item; isLast: boolean }) => (
  <div data-kind={props.item.kind}>
    <Inner {...props} />
  </div>
))
