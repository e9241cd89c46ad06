import { useState } from 'react'
import { createRoot } from 'react-dom/client'
import '#ui/kit/look/tokens.css'
import '#ui/kit/look/base.css'
import '#ui/kit/look/shapes.css'
import type { VoiceAnnotation } from '#common/creation/voice.ts'
import { AnnotatedScriptEditor } from '../index.ts'

/** The editor alone, in the hands of a page that does what every page does: it keeps what it is told. */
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

/** What a page around the editor holds. */
type Held = { text: string; annotations: readonly VoiceAnnotation[] }

declare global {
  interface Window {
    trial: Held & { give(script: Held): void }
  }
}
