/*
 * Drives the style functions on workflow states from the fixture, and the list reader with answers
 * that the test settles by hand. The first two tests follow an own clip while a style takes its
 * place and leaves again. The third lets overlapping loads finish out of order.
 */
import { expect, test } from 'vitest'
import type { CustomStyle } from '#common/creation/templates.ts'
import { commitWorkflow } from '#ui/creation/model/workflow/changes.ts'
import { artifactId, fullState } from '#ui/creation/model/workflow/fixture.ts'
import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { customStylesReader, styleChoice, switchStyle } from './styles.ts'

const bindings = [{ asset_id: 'own', name: '新品', segments: [0] }]
const pipConfig = { sourceId: artifactId('avatar'), timelineId: 't', expiresAt: 9e9, segments: [], bindings }

// Each row gives the starting state, a change made while the style is on, and the `pip` expected
// once it is off.
test.each<[string, Partial<WorkflowState>, Partial<WorkflowState>, boolean]>([
  ['stays in the film after a look at styles', { pip: true }, {}, true],
  ['that was off stays off', { pip: false }, {}, false],
  ['that was removed meanwhile stays away', { pip: true }, { pipConfig: undefined }, false],
])('an own clip %s', (_, own, meanwhile, pip) => {
  let state = fullState({ styleEnabled: false, pipConfig, ...own })
  const update = (change: Partial<WorkflowState>) => {
    state = commitWorkflow(state, { ...state, ...change })
  }
  update(styleChoice(state, '积木风格'))
  // By this second choice `pip` is already false, so `switchStyle` must keep the earlier
  // `styleReplacesPip` or the clip would not return.
  update(styleChoice(state, 'MG动画'))
  expect(state).toMatchObject({ styleEnabled: true, pip: false, videoStale: true })
  update(meanwhile)
  update(switchStyle(state, false))
  // The video is stale only where `pip` ends differently: true to true gives false, true to false
  // gives true.
  expect(state).toMatchObject({ styleEnabled: false, pip, videoStale: pip !== own.pip })
})

test('an own clip that has replaced a style and was switched off stays off when that style is removed', () => {
  const film = fullState({ styleEnabled: false, pipConfig, pip: true })
  const styled = { ...film, ...styleChoice(film, '积木风格') }
  expect(switchStyle({ ...styled, styleEnabled: false, pip: false }, false)).toMatchObject({ pip: false })
})

test('of concurrent loads the newest counts, and a failed one keeps the list', async () => {
  const shown = {}
  const answers: ((answer: { items: CustomStyle[] } | Promise<never>) => void)[] = []
  const { load } = customStylesReader(
    () => new Promise(resolve => answers.push(resolve)),
    change => Object.assign(shown, change),
  )
  const items = [{ id: 'new', display_name: '蓝' }]
  const [older, newer] = [load(), load()]
  answers[1]?.({ items })
  await newer
  // Load 1 answers after load 2, so its empty list must be dropped.
  answers[0]?.({ items: [] })
  await older
  expect(shown).toEqual({ items, status: 'ready' })

  const failing = load()
  answers[2]?.(Promise.reject(new Error('断网')))
  await failing
  expect(shown).toEqual({ items, status: 'error' })
})
