import type { ReactNode } from 'react'
import { Drawings, Faces, Lists } from './content.tsx'
import { Buttons, Fields, Values } from './controls.tsx'
import { Many } from './many.tsx'
import { Over } from './over.tsx'
import { Shapes } from './shapes.tsx'
import './showcase.css'
import { NativeTitleBar, ProductLogo, Toaster, TooltipProvider } from '../index.ts'

/** Every primitive in every state; `children` are the sheets that the floors above add. */
export const Showcase = ({ children }: { children?: ReactNode }) => (
  <TooltipProvider delayDuration={300}>
    <Toaster position="top-center" />
    <main className="board">
      <div className="wide">
        <NativeTitleBar>
          <a href="#home">
            <ProductLogo size={28} />
            Morvia AI
          </a>
        </NativeTitleBar>
      </div>
      <Shapes />
      <Buttons />
      <Values />
      <Fields />
      <Over />
      <Many />
      <Lists />
      <Faces />
      <Drawings />
      {children}
    </main>
  </TooltipProvider>
)
