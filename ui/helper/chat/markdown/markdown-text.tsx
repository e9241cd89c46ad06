import { type ComponentProps, useEffect, useState } from 'react'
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

/** Text comes in bursts; it is written out evenly, and the faster the more of it waits. */
const catchUpFrames = 12
const leastStep = 2

let still: MediaQueryList | undefined
function isStill(): boolean {
  // Asking anew costs the browser a look at all styles.
  still ??= matchMedia('(prefers-reduced-motion: reduce)')
  return still.matches || document.hidden
}

/** The part of a growing text that is shown by now. What was there at first is there at once. */
export function useRevealed(text: string): string {
  const [length, setLength] = useState(text.length)
  const behind = text.length - length

  useEffect(() => {
    if (behind === 0) return
    if (behind < 0 || isStill()) return setLength(text.length)
    const frame = requestAnimationFrame(() => {
      const next = length + Math.max(leastStep, Math.ceil(behind / catchUpFrames))
      const isHalfCharacter = /[\ud800-\udbff]/.test(text.charAt(next - 1))
      setLength(Math.min(text.length, isHalfCharacter ? next + 1 : next))
    })
    return () => cancelAnimationFrame(frame)
  }, [behind, length, text])

  return behind > 0 ? text.slice(0, length) : text
}
