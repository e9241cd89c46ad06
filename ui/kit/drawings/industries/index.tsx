import { type ComponentType, lazy, type ReactNode, Suspense } from 'react'
import { Wall } from './place.tsx'

type Lines = () => ReactNode

/** Each scene has a chunk of its own, which is loaded when the scene is first drawn. */
const scenes = {
  十大行业: () => import('./scenes/trades.tsx'),
  餐饮: () => import('./scenes/catering.tsx'),
  美业: () => import('./scenes/beauty.tsx'),
  宠物: () => import('./scenes/pet.tsx'),
  汽车服务: () => import('./scenes/car.tsx'),
  房产中介: () => import('./scenes/estate.tsx'),
  家装设计: () => import('./scenes/decor.tsx'),
  茶饮咖啡烘焙: () => import('./scenes/bakery.tsx'),
  健身运动: () => import('./scenes/fitness.tsx'),
  社区零售生鲜: () => import('./scenes/produce.tsx'),
  酒店民宿: () => import('./scenes/guesthouse.tsx'),
  律师: () => import('./scenes/lawyer.tsx'),
  五金工厂: () => import('./scenes/factory.tsx'),
  保险经纪人: () => import('./scenes/insurance.tsx'),
  教育培训: () => import('./scenes/education.tsx'),
  舞蹈培训: () => import('./scenes/dance.tsx'),
  口腔诊所: () => import('./scenes/dental.tsx'),
  花店: () => import('./scenes/florist.tsx'),
  摄影写真: () => import('./scenes/photography.tsx'),
  母婴护理: () => import('./scenes/maternity.tsx'),
  企业服务: () => import('./scenes/office.tsx'),
} satisfies Record<string, () => Promise<{ default: Lines }>>

export type IndustryName = keyof typeof scenes
export const industryNames = Object.keys(scenes) as IndustryName[]

export type SceneProps = {
  /** What the picture shows; without it the picture is hidden from assistive technology. */
  label?: string
  className?: string
  /** For small places: all of the shop, without the empty wall at its right. */
  whole?: boolean
}

function draw(load: () => Promise<{ default: Lines }>): ComponentType<SceneProps> {
  const Scene = lazy(load)
  return ({ label, className, whole }) => (
    <svg
      className={className ? `drawing scene ${className}` : 'drawing scene'}
      viewBox={whole ? '0 60 1180 770' : '0 0 1600 880'}
      preserveAspectRatio={whole ? 'xMinYMax meet' : 'xMinYMax slice'}
      role={label ? 'img' : undefined}
      aria-label={label}
      aria-hidden={!label}
    >
      <Wall fill="var(--draw-sand)" />
      <Suspense fallback={null}>
        <Scene />
      </Suspense>
    </svg>
  )
}

const drawn = new Map<IndustryName, ComponentType<SceneProps>>()

/**
 * The scene of a trade: a component that fills its place, anchored at the lower left corner. Wall and floor extend
 * beyond the picture for places of another aspect ratio.
 */
export function industryScene(name: IndustryName): ComponentType<SceneProps> {
  const known = drawn.get(name) ?? draw(scenes[name])
  drawn.set(name, known)
  return known
}
