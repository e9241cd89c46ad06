/*
 * Checks that text typed into an article is kept, or that the user is told it isn't, in whatever
 * way the article or the program is left. `begin` opens a new article, the journeys type into it
 * and leave by a restart, a closed window or another screen, and then read the article back. The
 * first journey reuses one article, so each step overwrites the title of the step before. The last
 * journey leaves a running title task behind and uses its result on return.
 */
import { mkdirSync, renameSync, rmdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Locator } from 'playwright-core'
import { expect } from 'vitest'
import { plainText } from '#common/articles/blocks.ts'
import type { GrowthArticle, GrowthState } from '#common/articles/records.ts'
import type { PublicTask } from '#common/articles/tasks.ts'
import { ownerFolder } from '#main/articles/store/index.ts'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { press, said } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'
import { articleBody, whileProgramHangs } from './moves.ts'

const title = ({ page }: RunningProgram) => page.getByLabel('文章标题')
/**
 * Changes only the part after `#`, so the page moves to another screen without being loaded again.
 */
const open = ({ page }: RunningProgram, place: string) =>
  page.evaluate(to => location.assign(`#/wechat-growth/${to}`), place)

async function begin(program: RunningProgram): Promise<string> {
  await open(program, 'console')
  await press(program, '开始写作')
  // The address gets its article id once the article exists; asking for the state earlier could
  // find none.
  await program.page.waitForURL(/write\?article/)
  await title(program).waitFor()
  const { articles } = (await program.call('wechatGrowth', { operation: 'state' })) as GrowthState
  return articles[0]?.articleId ?? ''
}

hurriedJourney('what was typed last is there, however the program ends', patient, async ({ program }) => {
  const articleId = await begin(program)
  const read = async () => (await program.call('wechatGrowth', { operation: 'read', articleId })) as GrowthArticle
  const stored = async () => (await read()).title
  // Closes the window while the program is stopped, after an optional `write` that runs in the
  // same pause. The program learns of both only when it continues.
  const closeUnheard = (write = async () => {}) =>
    whileProgramHangs(program, async () => {
      await write()
      const { page } = program
      // Listens before closing, or the event could be over already. Either the page closes or its
      // question about leaving appears, and both mean that its leaving handlers have run.
      const left = Promise.race([page.waitForEvent('close'), page.waitForEvent('dialog')])
      // With this option `close` runs the page's `beforeunload` handlers and doesn't wait for the
      // page to be gone.
      await page.close({ runBeforeUnload: true })
      await left
    })

  await title(program).fill('电脑关机之前')
  await program.restart()
  expect(await stored()).toBe('电脑关机之前')

  await open(program, `write?article=${articleId}`)
  await title(program).fill('关窗之前')
  // The argument is the way in which the program is ended; without one, `restart` uses its own.
  await program.restart(program.closeWindow)
  expect(await stored()).toBe('关窗之前')

  // On a busy computer the program hears of the last save together with the window's end.
  await open(program, `write?article=${articleId}`)
  await title(program).fill('电脑很忙的时候')
  await program.restart(closeUnheard)
  expect(await stored()).toBe('电脑很忙的时候')

  // What is typed while a save runs can only be sent after its answer.
  await open(program, `write?article=${articleId}`)
  await title(program).waitFor()
  const writeOn = async () => {
    await title(program).fill('保存到一半')
    // Makes the page save the first text. As the program is stopped, no answer can come before the
    // second text is typed.
    await program.page.evaluate(() => dispatchEvent(new Event('pagehide')))
    await title(program).fill('保存到一半又写了一句')
  }
  await program.restart(() => closeUnheard(writeOn))
  expect(await stored()).toBe('保存到一半又写了一句')

  // An input method still spells a word.
  const spell = async (text: string, field: Locator) => {
    await open(program, 'articles')
    await press(program, '编辑')
    await field.click()
    // Plain typing would finish the word at once. This command leaves it in composition, with the
    // cursor behind its last letter, at 6 for "houtui".
    const keyboard = await program.page.context().newCDPSession(program.page)
    await keyboard.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  }
  await spell('houtui', articleBody(program))
  await program.page.goBack()
  await said(program, '我的文章')
  expect(plainText((await read()).blocks)).toBe('houtui')
  await spell('guanchuang', title(program))
  await program.restart(program.closeWindow)
  // The field already held the title from the step before, so the spelled word is only a part of
  // it.
  expect(await stored()).toContain('guanchuang')
})

hurriedJourney('nobody leaves an article that can’t be saved without knowing', async ({ program }) => {
  await begin(program)
  const file = join(ownerFolder(join(program.userData, 'wechat-growth'), await program.owner()), 'content-v1.json')
  // Simulates a locked file or a full disk.
  renameSync(file, `${file}.away`)
  // A folder under the file's name makes writing the file fail, while the content waits under the
  // other name.
  mkdirSync(file)
  await title(program).fill('存不下的标题')
  await press(program, '返回')
  await said(program, '最后的修改没有保存')
  await press(program, '返回编辑')
  await press(program, '商品视频')
  await said(program, '最后的修改没有保存')
  await press(program, '返回编辑')
  expect(await title(program).inputValue()).toBe('存不下的标题')

  await press(program, /我的/)
  await program.page.getByRole('menuitem', { name: '退出登录' }).click()
  await said(program, '最后的修改没有保存')
  await press(program, '返回编辑')
  expect(await title(program).inputValue()).toBe('存不下的标题')

  await program.page.getByRole('link', { name: '直播获客' }).click()
  await said(program, '最后的修改没有保存')
  // The folder must go first, as a file can't be renamed onto it. `rmdirSync` also fails if
  // anything was put inside.
  rmdirSync(file)
  renameSync(`${file}.away`, file)
  await press(program, '保存后离开')
  // The editor has to be gone before the list is opened, or the list could be reached without the
  // save.
  await title(program).waitFor({ state: 'detached' })
  await open(program, 'articles')
  await said(program, '存不下的标题')
})

hurriedJourney('titles that came while the user was elsewhere can still be chosen', patient, async ({ program }) => {
  const articleId = await begin(program)
  await title(program).fill('早上六点')
  await articleBody(program).click()
  // Keys go to whatever has the focus, hence the click into the text before.
  await program.page.keyboard.type('可颂要折叠二十七层。')
  await press(program, '生成爆款标题')
  await press(program, '返回')
  // Undefined until the task has a result, so the poll goes on until 8 titles are there.
  const titles = async () =>
    ((await program.call('wechatGrowth', { operation: 'state' })) as GrowthState<PublicTask>).tasks[0]?.result?.titles
  await expect.poll(titles).toHaveLength(8)

  await open(program, `write?article=${articleId}`)
  await press(program, '选择标题')
  const made = program.page.getByRole('radio').nth(3)
  const words = (await made.locator('span').textContent()) ?? ''
  await made.click()
  await press(program, '应用标题')
  expect(await title(program).inputValue()).toBe(words)
})
