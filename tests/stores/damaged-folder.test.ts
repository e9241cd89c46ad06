/*
 * Fills several stores in the running program, stops it, overwrites their files with zeros and
 * starts it again on the same folder. The articles, the calendar and the talks must come back,
 * while the settings start empty, and the user must see a sentence for the calendar and one for
 * the settings.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import type { GrowthState } from '#common/articles/records.ts'
import type { CompanionState } from '#common/companion/state.ts'
import { hurriedJourney, patient } from '../support/journey.ts'

hurriedJourney(
  'over a folder full of damaged files everything opens, and the user hears of it',
  patient,
  async ({ program }) => {
    const { userData } = program
    const calendar = (action: string, input = {}) =>
      program.call('mentorAgent', { operation: 'companion', action, input }) as Promise<CompanionState>
    const articles = async () => ((await program.call('wechatGrowth', { operation: 'state' })) as GrowthState).articles
    const talks = () => program.call('mentorAgent', { operation: 'list' })

    await program.call('wechatGrowth', { operation: 'create', accountId: null })
    await calendar('save_topic', { topic: { id: 'a', title: '桂花可颂', date: '2026-12-28', targets: ['copy'] } })
    await program.call('mentorAgent', { operation: 'create' })
    const before = await talks()
    writeFileSync(join(userData, 'dovrel-settings.json'), JSON.stringify({ downloadDirectory: userData }))
    process.kill(program.pid ?? 0, 'SIGTERM')
    // The program has to be gone before its files change, or it could still write over them on the
    // way out.
    await program.ended
    await program.kill()

    // Files under names starting with `chromium` are left as they are.
    const files = readdirSync(userData, { recursive: true, encoding: 'utf8' })
      .filter(name => name.endsWith('.json') && !name.startsWith('chromium'))
      .map(name => join(userData, name))
    // Each file keeps its length, so its size doesn't give the damage away.
    for (const file of files) writeFileSync(file, Buffer.alloc(readFileSync(file).length))
    await program.startAgain()

    expect(await articles()).toHaveLength(1)
    expect((await calendar('read')).topics).toMatchObject([{ title: '桂花可颂' }])
    expect(await talks()).toEqual(before)
    expect(await program.call('getSettings')).toEqual({})
    for (const sentence of [
      '内容日历的文件损坏或丢失，已恢复到上一次保存的内容，请检查最近的修改',
      '下载设置的文件已损坏，作品会保存到系统的下载文件夹，可以重新选择',
    ])
      await program.page.getByText(sentence).first().waitFor()
  },
)
