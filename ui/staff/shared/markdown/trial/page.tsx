/*
 * Mounts one controlled Markdown field and publishes its state and setters on window, where the
 * browser tests reach them.
 */
import { useState } from 'react'
import { createRoot } from 'react-dom/client'
import '#ui/kit/look/tokens.css'
import '#ui/kit/look/base.css'
import '#ui/kit/look/shapes.css'
import { markdownToHtml } from '#ui/staff/shared/markdown/markdown-lite.ts'
import { type Insertion, MarkdownLiteField } from '../markdown-lite-editor.tsx'
import { htmlToMarkdown, sanitizeClipboardHtml } from '../to-markdown.ts'
import type {} from './held.ts'

const noop = () => {}
// The no-ops hold the places of give and insert until the first render.
window.markdownTrial = {
  markdownToHtml,
  sanitizeClipboardHtml,
  value: '',
  told: 0,
  give: noop,
  insert: noop,
  toMarkdown(html) {
    const element = document.createElement('div')
    element.innerHTML = html
    return htmlToMarkdown(element)
  },
}

function Trial() {
  const [value, setValue] = useState('')
  const [insertion, setInsertion] = useState<Insertion>()
  const { markdownTrial } = window
  markdownTrial.value = value
  markdownTrial.give = setValue
  // The rising sequence makes each insertion a new one, even when the same text is put in twice.
  markdownTrial.insert = text => setInsertion(last => ({ sequence: (last?.sequence ?? 0) + 1, text }))
  return (
    <MarkdownLiteField
      label="话术约束"
      value={value}
      insertion={insertion}
      onChange={next => {
        // Counts only what the field itself reports; give sets the state directly.
        markdownTrial.told++
        setValue(next)
      }}
    />
  )
}

const root = document.getElementById('root')
if (root) createRoot(root).render(<Trial />)
