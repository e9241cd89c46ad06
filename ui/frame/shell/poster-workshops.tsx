/*
 * Renders the sidebar's poster group from the path alone. Off the poster screens it is a single
 * link, which leads to the first step of the scene last used. On them the same link leads to the
 * open scene, and below it come all scenes, with the steps nested under the open one. No state is
 * kept here: following a link changes the path, and that changes what is open.
 */
import { Image, Megaphone, Package, Stamp, Users } from 'lucide-react'
import type { ReactNode } from 'react'
import {
  type PosterScene,
  posterPlaceAt,
  posterSceneLabels,
  posterScenes,
  posterStepLabels,
  posterSteps,
} from '#common/posters/places.ts'
import { lastPosterScene } from '#ui/posters/poster-page.ts'
import { NavLink } from './nav-link.tsx'

/** Replace the labels in the collapsed sidebar. */
const icons: Record<PosterScene, ReactNode> = {
  moments: <Users className="icon" />,
  remake: <Stamp className="icon" />,
  product: <Package className="icon" />,
  activity: <Megaphone className="icon" />,
}

type Place = { path: string; collapsed: boolean; disabled: boolean }

/** "海报获客": on its screens with the four workshops, and with the steps of the open one. */
export function PosterWorkshops({ path, collapsed, disabled }: Place) {
  // Null off the poster screens, which hides both lists. With scene `remake` and step `setup`, the
  // top link and the link of `remake` get `location`, and only the `setup` step gets `step`, so a
  // single link marks the exact place.
  const open = posterPlaceAt(path)
  return (
    <>
      <NavLink
        to="/poster/$scene/$step"
        params={{ scene: open?.scene ?? lastPosterScene(), step: 'setup' }}
        label="海报获客"
        icon={<Image className="icon" />}
        collapsed={collapsed}
        disabled={disabled}
        current={open !== null && 'location'}
      />
      {open && (
        <ul className="views" aria-label="海报获客">
          {posterScenes.map(scene => (
            <li key={scene}>
              <NavLink
                to="/poster/$scene/$step"
                params={{ scene, step: 'setup' }}
                label={posterSceneLabels[scene]}
                icon={collapsed && icons[scene]}
                collapsed={collapsed}
                current={scene === open.scene && 'location'}
              />
              {scene === open.scene && (
                <ol className="steps" aria-label={`${posterSceneLabels[scene]}步骤`}>
                  {posterSteps.map(step => (
                    <li key={step}>
                      <NavLink
                        to="/poster/$scene/$step"
                        params={{ scene, step }}
                        label={posterStepLabels(scene)[step]}
                        collapsed={collapsed}
                        current={step === open.step && 'step'}
                      />
                    </li>
                  ))}
                </ol>
              )}
            </li>
          ))}
        </ul>
      )}
    </>
  )
}
