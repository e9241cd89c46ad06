import { CreationModePage } from '#ui/creation/pieces/layout/creation-mode-page.tsx'
import { CommerceComposer } from './commerce-composer.tsx'

const modes = { store: ['store_visit'], product: ['product_oral', 'product_showcase'] } as const

/** "商品视频" and "探店引流": a video that is planned shot by shot from a few pictures. */
export const CommercePage = ({ scene }: { scene: 'product' | 'store' }) => (
  <CreationModePage modes={modes[scene]}>
    <CommerceComposer stage={1} />
  </CreationModePage>
)
