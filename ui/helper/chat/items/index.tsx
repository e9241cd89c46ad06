import { Check } from 'lucide-react'
import { memo } from 'react'
import { MarkdownText, useRevealed } from '../markdown/markdown-text.tsx'
import type { Item, ItemOf } from '../talk/item.ts'
import { AskedCard } from './asked.tsx'
import { End } from './end.tsx'
import { FileCard } from './file-card.tsx'
import { Step } from './step.tsx'
import { UserMessage } from './user-message.tsx'

/** An answer, both while it streams in and when finished, so that it isn't remounted at the end. */
export const Answer = memo(({ item: { key, text, live } }: { item: ItemOf<'answer'> }) => {
  // What is shown may be shorter than the text that has arrived.
  const shown = useRevealed(text)
  // Growing lasts until the shown part has caught up: with 500 characters finished and 320 shown,
  // `live` is already false but the text still counts as growing.
  return <MarkdownText text={shown} version={key} growing={live || shown.length < text.length} />
})

const words = { open: '待办', doing: '进行中', done: '已完成' }

const Todos = memo(({ item: { todos } }: { item: ItemOf<'todos'> }) => {
  // Counted anew from the list at each render, so 2 done of 5 reads “2 / 5”; items in progress
  // don't count.
  const done = todos.filter(({ state }) => state === 'done').length
  return (
    <section className="card" aria-label="待办清单">
      <header className="beside">
        <b>待办清单</b>
        <span className="quiet small push">
          {done} / {todos.length}
        </span>
      </header>
      <ul className="todos">
        {todos.map(({ text, state }, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: todos have no id, and each call replaces the whole list
          <li key={at} data-state={state}>
            <span className="todo-mark">{state === 'done' && <Check className="icon" />}</span>
            <span>
              {text}
              <span className="only-spoken">（{words[state]}）</span>
            </span>
          </li>
        ))}
      </ul>
    </section>
  )
})

/**
 * There is no default case: a new kind of item needs its own case here, or nothing is returned for
 * it.
 */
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

/** One item of the conversation. Memoised: renders only when the item has changed. */
export const TalkItem = memo((props: { item: Item; isLast: boolean }) => (
  <div data-kind={props.item.kind}>
    <Inner {...props} />
  </div>
))
