import { type ComponentProps, useEffect } from 'react'
import { useStore } from '#ui/kit/store.ts'
import { library, loadMarkdown } from './library.ts'
import './markdown.css'

/** An answer's text. Until it can be drawn its place is empty: its marks would be read, and then jump. */
export function MarkdownText(props: ComponentProps<NonNullable<ReturnType<typeof library.read>['Drawn']>>) {
  const { Drawn, failed } = useStore(library)
  useEffect(() => {
    if (!Drawn) void loadMarkdown()
  }, [Drawn])
  if (Drawn) return <Drawn {...props} />
  return failed && <div className="markdown as-written">{props.text}</div>
}
