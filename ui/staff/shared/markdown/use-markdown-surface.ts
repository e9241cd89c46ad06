import { useLayoutEffect, useRef } from 'react'
import type { SurfaceHandle } from '#ui/console/shared/editors/editable-surface.tsx'
import { markdownToHtml } from '#ui/staff/shared/markdown/markdown-lite.ts'
import { sanitizeClipboardHtml } from './pasted.ts'
import { htmlToMarkdown } from './to-markdown.ts'

/** The value that stands on a surface, and the same as the surface would write it: that may be spelt otherwise. */
type Standing = { value: string | null; text: string }

/** Keeps a formatted surface and its markdown alike. */
export function useMarkdownSurface(value: string, active: boolean, onChange: (value: string) => void) {
  const surface = useRef<SurfaceHandle>(null)
  const standing = useRef<Standing>({ value: null, text: '' })
  const loaded = useRef<Standing>(standing.current)
  /** The surface tells of these edits, too; they are read once they are whole. */
  const running = useRef(false)

  const read = () => {
    const element = surface.current?.element
    return element ? htmlToMarkdown(element) : standing.current.text
  }
  useLayoutEffect(() => {
    const element = surface.current?.element
    // What the user has just typed comes back: the text stays as it is, and with it the caret.
    if (!element || !active || standing.current.value === value) return
    element.innerHTML = markdownToHtml(value)
    surface.current?.forgetPlace()
    standing.current = loaded.current = { value, text: htmlToMarkdown(element) }
  }, [value, active])

  function tell(next: Standing & { value: string }) {
    standing.current = next
    onChange(next.value)
  }
  /** After an edit. One that is taken back brings back the value as it was spelt. */
  function report() {
    const text = read()
    if (running.current || text === standing.current.text) return
    tell({ value: (text === loaded.current.text && loaded.current.value) || text, text })
  }
  function run(command: string, argument?: string) {
    running.current = true
    surface.current?.restorePlace('end')
    surface.current?.execute(command, argument)
    surface.current?.keepPlace()
    running.current = false
    report()
  }
  /** The page has one history for all its texts: a step that was made elsewhere isn't this one's to take back. */
  function step(command: 'undo' | 'redo') {
    if (!document.queryCommandEnabled(command)) return
    const before = surface.current?.element?.innerHTML
    run(command)
    if (surface.current?.element?.innerHTML === before) run(command === 'undo' ? 'redo' : 'undo')
  }

  return {
    surface,
    report,
    run,
    step,
    paste({ html, text }: { html: string; text: string }) {
      const clean = sanitizeClipboardHtml(html)
      if (clean) run('insertHTML', clean)
      else run('insertText', text)
    },
    /** Spells the value as the surface would. */
    respell() {
      const text = read()
      if (text === value) return
      loaded.current = { value: text, text }
      tell({ value: text, text })
    },
  }
}
