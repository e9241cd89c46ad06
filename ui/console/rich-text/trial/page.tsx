/*
 * Draws the editor alone on a page and lets tests steer it through `window.richTrial`. That object
 * and the faked bridge are assigned before the first render, because `Trial` writes its `value`
 * and `give` into the object while rendering. The bridge records requests there too, and the
 * switches `losing` and `failing` decide its answers.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { useState } from 'react'
import { createRoot } from 'react-dom/client'
import '#ui/kit/look/tokens.css'
import '#ui/kit/look/base.css'
import '#ui/kit/look/shapes.css'
import type { DovrelDesktop } from '#common/bridge/index.ts'
import type { CloudRequest } from '#common/cloud/exchange.ts'
import { Toaster } from '#ui/kit/parts/index.ts'
import { sanitizeRichHtml } from '../../shared/rich-text.ts'
import { RichTextEditor } from '../rich-text-editor.tsx'
import type {} from './held.ts'

const dot = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg=='
const assetOf = (id: string) => ({
  id,
  name: '面包.png',
  content_base64: dot,
  data: { mime: 'image/png', width: 400, height: 300 },
})

/** Fakes the cloud: every picture exists, and an import creates one. */
const privateCustomerRequest: DovrelDesktop['privateCustomerRequest'] = async (request: CloudRequest) => {
  const { richTrial } = window
  richTrial.requests.push(request)
  const lost = { cloudError: { status: 503, message: '云端连接中断，请核对原请求结果' } }
  // The request has been recorded by now, even if its answer is lost. `losing` concerns only POST,
  // `failing` only the other requests.
  if (request.method === 'POST') return richTrial.losing ? lost : assetOf('c'.repeat(32))
  if (richTrial.failing) return lost
  // The last part of the path is taken as the id, so any picture exists. A path with `/uploads/`
  // yields the same asset as the POST, as if the import had succeeded.
  const [id = ''] = request.path.split('/').slice(-1)
  return assetOf(request.path.includes('/uploads/') ? 'c'.repeat(32) : id)
}
Object.assign(window, { dovrelDesktop: { privateCustomerRequest } })

function Trial() {
  const [value, setValue] = useState('')
  const { richTrial } = window
  // Assigned on each render, so `value()` gives the state drawn last and not the initial one.
  richTrial.value = () => value
  richTrial.give = setValue
  return (
    <RichTextEditor
      value={value}
      scope="enterprise"
      disabled={false}
      onChange={setValue}
      onBusy={busy => {
        richTrial.busy = busy
      }}
    />
  )
}

const unset = () => {
  throw new Error('The editor has not been drawn yet')
}
window.richTrial = {
  sanitizeRichHtml,
  value: unset,
  give: unset,
  busy: false,
  requests: [],
  losing: false,
  failing: false,
}
const root = document.getElementById('root')
if (root)
  createRoot(root).render(
    <QueryClientProvider client={new QueryClient()}>
      <Trial />
      <Toaster />
    </QueryClientProvider>,
  )
