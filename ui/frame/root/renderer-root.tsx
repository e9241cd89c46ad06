import { RouterProvider } from '@tanstack/react-router'
import { useLayoutEffect } from 'react'
import { startResourceHandshake } from './resource-handshake.ts'
import { router } from './router.ts'
import { refuseStrayDrops } from './stray-drops.ts'

const isDrawn = () => Boolean(document.getElementById('root')?.childElementCount)

export function RendererRoot() {
  useLayoutEffect(() => startResourceHandshake(window.dovrelDesktop, isDrawn), [])
  useLayoutEffect(refuseStrayDrops, [])
  return <RouterProvider router={router} />
}
