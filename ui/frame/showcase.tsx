import { createRoot } from 'react-dom/client'
import { Showcase } from '#ui/kit/parts/showcase/index.tsx'
import { StyleSheet } from '#ui/packaging/effects/style/poster.tsx'
import { MusicSheet } from '#ui/packaging/music/showcase.tsx'

/**
 * The page that shows all controls (ui/parts.html): the kit's, then pieces of the features that no screen shows at
 * once.
 */
const root = document.getElementById('app')
if (root)
  createRoot(root).render(
    <Showcase>
      <StyleSheet />
      <MusicSheet />
    </Showcase>,
  )
