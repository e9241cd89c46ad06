/*
 * Mounts `RendererRoot` in strict mode, and does nothing without a `root` element.
 */
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { RendererRoot } from './frame/root/renderer-root.tsx'

const root = document.getElementById('root')
if (root) {
  createRoot(root).render(
    <StrictMode>
      <RendererRoot />
    </StrictMode>,
  )
}
