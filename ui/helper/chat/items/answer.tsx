import { memo } from 'react'
import { MarkdownText } from '../markdown/markdown-text.tsx'
import { useRevealed } from '../markdown/use-revealed.ts'
import type { ItemOf } from '../talk/item.ts'

/** The same component from the first piece to the finished text, so that nothing is drawn twice. */
export const Answer = memo(({ item: { text, live } }: { item: ItemOf<'answer'> }) => {
  const shown = useRevealed(text)
  return <MarkdownText text={shown} growing={live || shown.length < text.length} />
})
