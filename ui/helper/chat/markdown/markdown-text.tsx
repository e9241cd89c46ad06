import { type ComponentProps, useEffect, useState } from 'react'
import { useStore } from '#ui/kit/store.ts'
import { library, loadMarkdown } from './library.ts'
import './markdown.css'

/** Renders an answer's Markdown; empty until the renderer has loaded, to avoid a flash of raw text. */
export function MarkdownText(props: ComponentProps<NonNullable<ReturnType<typeof library.read>['Drawn']>>) {
  const { Drawn, failed } = useStore(library)
  useEffect(() => {
    if (!Drawn) void loadMarkdown()
  }, [Drawn])
  if (Drawn) return <Drawn {...props} />
  return failed && <div className="markdown as-written">{props.text}</div>
}

/** Streamed text arrives in bursts. It is revealed evenly, aiming to catch up within this number of frames. */
const catchUpFrames = 12
const leastStep = 2

let still: MediaQueryList | undefined
function isStill(): boolean {
  // Cached, as each call of `matchMedia` makes the browser recalculate styles.
  still ??= matchMedia('(prefers-reduced-motion: reduce)')
  return still.matches || document.hidden
}

/** Returns the revealed part of a streaming text. The text of the first render is shown at once. */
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
