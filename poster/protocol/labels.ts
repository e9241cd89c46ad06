import type { PosterAngle } from '#common/posters/orders.ts'
import type { Item } from '../state/records.ts'
import { angleLabels, modeLabels, sceneTitles } from '../state/scenes.ts'
import { state } from '../state/state.ts'

/** Planners often label a picture with the name of what it is for, and sometimes with a number. */
const isPlain = (label: string) => /^(moments|remake|activity|product|main|scene)[_ -]?\d*$/i.test(label)

/** The name that the user reads for an item. */
export function displayLabel({ label }: Pick<Item, 'label'>, index = 0): string {
  if (Object.hasOwn(angleLabels, label)) return `${angleLabels[label as PosterAngle]}图`
  if (!label) return `图片${index + 1}`
  if (!isPlain(label)) return label
  const prefix =
    state.route === 'product'
      ? modeLabels[state.mode]
      : state.route === 'remake'
        ? '复刻海报'
        : sceneTitles[state.route]
  return `${prefix}${index + 1}`
}
