import { createContext, type ReactNode, useContext, useEffect, useState } from 'react'
import type { PosterPage } from './poster-page.ts'
import './posters.css'

/** The hidden element that holds the session's poster page while another screen is shown. */
type Shelf = { element: HTMLElement | null; page: PosterPage | null }

const ShelfContext = createContext<Shelf>({ element: null, page: null })

export const usePosterShelf = () => useContext(ShelfContext)

/** Must wrap everything that is remounted when another project opens. */
export function PosterShelf({ children }: { children: ReactNode }) {
  const [shelf] = useState<Shelf>({ element: null, page: null })
  useEffect(
    () => () => {
      shelf.page?.end()
      shelf.page = null
    },
    [shelf],
  )
  return (
    <ShelfContext value={shelf}>
      {children}
      <div
        ref={element => {
          shelf.element = element
        }}
        className="poster-shelf"
        inert
      />
    </ShelfContext>
  )
}
