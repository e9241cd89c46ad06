/*
 * Draws the to-do list of a conversation as a card, with a count of finished entries above one row
 * for each entry.
 */
import { Check } from 'lucide-react'
import { memo } from 'react'
import type { ItemOf } from '../talk/item.ts'

/**
 * Read out with each entry, as its state is otherwise shown by a mark and `data-state`.
 */
const words = { open: '待办', doing: '进行中', done: '已完成' }

export const Todos = memo(({ item: { todos } }: { item: ItemOf<'todos'> }) => {
  // Entries in `doing` count as unfinished: one done, one doing and one open give "1 / 3".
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
          // biome-ignore lint/suspicious/noArrayIndexKey: the list is written anew each time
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
