import { useState } from 'react'
import { createRoot } from 'react-dom/client'
import '#ui/kit/look/tokens.css'
import '#ui/kit/look/base.css'
import '#ui/kit/look/shapes.css'
import type { VoiceAnnotation } from '#common/creation/voice.ts'
import { AnnotatedScriptEditor } from '../index.ts'

/** The editor alone, in a page that only stores what it reports. */
function Trial() {
  const [script, give] = useState<Held>({ text: '', annotations: [] })
  window.trial = { ...script, give }
  return (
    <AnnotatedScriptEditor
      {...script}
      speechProfile="zh-CN"
      onChange={(text, annotations) => give({ text, annotations })}
    />
  )
}

const root = document.getElementById('root')
if (root) createRoot(root).render(<Trial />)

/** The state of the page around the editor. */
type Held = { text: string; annotations: readonly VoiceAnnotation[] }

declare global {
  interface Window {
    trial: Held & { give(script: Held): void }
  }
}
