import { expect, it } from 'vitest'
import { registerBeforeUpdateSave, runBeforeUpdateSaves } from './before-update-saves.ts'

it('runs the saves by order, each after the one before it, and stops at a refusal', async () => {
  const log: string[] = []
  const saves = (name: string) => async () => {
    log.push(`${name} starts`)
    await Promise.resolve()
    log.push(`${name} ends`)
  }
  registerBeforeUpdateSave(saves('projects'), 20)
  const removeDraft = registerBeforeUpdateSave(saves('draft'))
  registerBeforeUpdateSave(saves('article'))
  await runBeforeUpdateSaves()
  expect(log).toEqual([
    'draft starts',
    'draft ends',
    'article starts',
    'article ends',
    'projects starts',
    'projects ends',
  ])

  removeDraft()
  removeDraft()
  log.length = 0
  registerBeforeUpdateSave(() => Promise.reject(new Error('请等待当前文案生成完成')))
  await expect(runBeforeUpdateSaves()).rejects.toThrow('请等待当前文案生成完成')
  expect(log).toEqual(['article starts', 'article ends'])
})
