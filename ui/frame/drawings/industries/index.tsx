import { type ComponentType, lazy, type ReactNode, Suspense } from 'react'

/** Each scene is a file of its own, fetched when it is first drawn. */
const files = {
  茶饮咖啡烘焙: () => import('./bakery.tsx'),
} satisfies Record<string, () => Promise<{ default: () => ReactNode }>>

type SceneProps = {
  /** What the picture shows; without it the picture is hidden from assistive technology. */
  label?: string
  className?: string
}

const drawn = (load: () => Promise<{ default: () => ReactNode }>): ComponentType<SceneProps> => {
  const Lines = lazy(load)
  return ({ label, className }) => (
    <svg
      className={className ? `drawing scene ${className}` : 'drawing scene'}
      viewBox="0 0 1600 880"
      preserveAspectRatio="xMinYMax slice"
      role={label ? 'img' : undefined}
      aria-label={label}
      aria-hidden={!label}
    >
      <rect width="1600" height="880" fill="var(--draw-sand)" stroke="none" />
      <Suspense fallback={null}>
        <Lines />
      </Suspense>
    </svg>
  )
}

const bakery = drawn(files.茶饮咖啡烘焙)
const scenes = {
  十大行业: bakery,
  餐饮: bakery,
  美业: bakery,
  宠物: bakery,
  汽车服务: bakery,
  房产中介: bakery,
  家装设计: bakery,
  茶饮咖啡烘焙: bakery,
  健身运动: bakery,
  社区零售生鲜: bakery,
  酒店民宿: bakery,
  律师: bakery,
  五金工厂: bakery,
  保险经纪人: bakery,
  教育培训: bakery,
  舞蹈培训: bakery,
  口腔诊所: bakery,
  花店: bakery,
}
export type IndustryName = keyof typeof scenes
export const industryNames = Object.keys(scenes) as IndustryName[]

/** The picture of an industry: a component that fills its place and keeps its left foot in view. */
export const industryScene = (name: IndustryName): ComponentType<SceneProps> => scenes[name]
