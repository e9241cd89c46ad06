import type { PosterAngle, ProductMode } from '#common/posters/orders.ts'
import type { PosterScene } from '#common/posters/places.ts'
import type { Item, Result, ResultStatus } from '../state/records.ts'
import { angleLabels, limits, modeLabels, sceneTitles } from '../state/scenes.ts'
import { clone, resultKey, state } from '../state/state.ts'

/** Keeps a copy of the result as it is now, in place of the former copy. */
export function saveHistory(result: Result, scene: PosterScene, mode: ProductMode): void {
  const row = {
    id: result.id,
    route: scene,
    mode,
    key: resultKey(scene, mode),
    title: result.fields.name,
    status: result.status,
    first: clone(result.items[0]),
    count: result.items.length,
    job: clone(result),
  }
  const place = state.history.findIndex(({ id }) => id === result.id)
  if (place < 0) state.history.unshift(row)
  else state.history[place] = row
  state.history.splice(limits.history)
}

/** Something of the result is on its way, or nobody knows yet what became of it. */
export const isOpen = ({ status }: Result): boolean => ['running', 'loading', 'unknown'].includes(status)

/** Counts what the items say together. */
export function countStatus(result: Result): ResultStatus {
  const has = (...statuses: string[]) => result.items.some(({ status }) => statuses.includes(status))
  result.progress = result.items.filter(({ status }) => status === 'ready').length
  if (has('loading')) result.status = 'loading'
  else if (has('unknown')) result.status = 'unknown'
  else if (has('running', 'submitting')) result.status = 'running'
  else if (result.progress === result.items.length) result.status = 'ready'
  else result.status = result.progress > 0 ? 'partial' : 'failed'
  return result.status
}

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
