import { createRoot } from 'react-dom/client'
import { Drawings, Faces, Lists } from './content.tsx'
import { Buttons, Fields, Values } from './controls.tsx'
import { Over } from './over.tsx'
import './showcase.css'
import { NativeTitleBar, ProductLogo, Toaster, TooltipProvider } from '../index.ts'

const root = document.getElementById('app')
if (root)
  createRoot(root).render(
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
        <Buttons />
        <Values />
        <Fields />
        <Over />
        <Lists />
        <Faces />
        <Drawings />
      </main>
    </TooltipProvider>,
  )
