import { expect, test } from 'vitest'
import type { CustomStyle } from '#common/creation/templates.ts'
import { customStylesReader } from './styles.ts'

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
  answers[0]?.({ items: [] })
  await older
  expect(shown).toEqual({ items, status: 'ready' })

  const failing = load()
  answers[2]?.(Promise.reject(new Error('断网')))
  await failing
  expect(shown).toEqual({ items, status: 'error' })
})
