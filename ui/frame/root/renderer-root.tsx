import { RouterProvider } from '@tanstack/react-router'
import { useLayoutEffect } from 'react'
import { dropSecondPresses } from '#ui/kit/presses/second-presses.ts'
import { startResourceHandshake } from './resource-handshake.ts'
import { router } from './router.ts'
import { refuseStrayDrops } from './stray-drops.ts'

const isDrawn = () => Boolean(document.getElementById('root')?.childElementCount)

export function RendererRoot() {
  useLayoutEffect(() => startResourceHandshake(window.dovrelDesktop, isDrawn), [])
  useLayoutEffect(refuseStrayDrops, [])
  useLayoutEffect(dropSecondPresses, [])
  return <RouterProvider router={router} />
}
