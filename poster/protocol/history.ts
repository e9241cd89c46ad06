import type { PosterAngle, ProductMode } from '#common/posters/orders.ts'
import type { PosterScene } from '#common/posters/places.ts'
import type { Item, Result, ResultStatus } from '../state/records.ts'
import { angleLabels, limits, modeLabels, sceneTitles } from '../state/scenes.ts'
import { clone, resultKey, state } from '../state/state.ts'

/** Stores a copy of the result in the history, replacing its earlier copy. */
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

/** Whether jobs of the result are running or have an unknown outcome. */
export const isOpen = ({ status }: Result): boolean => ['running', 'loading', 'unknown'].includes(status)

/** The cloud itself can't tell what became of this poster's order, and may never learn it. */
export const isUntraceable = ({ status, receipt }: Item): boolean =>
  status === 'unknown' && receipt?.status === 'unknown'

/** Derives the status of the result from its items. */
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

/** Matches technical labels, such as "main_1", which planners often return. */
const isPlain = (label: string) => /^(moments|remake|activity|product|main|scene)[_ -]?\d*$/i.test(label)

/** The displayed name of an item. */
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
