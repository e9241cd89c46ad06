/*
 * Walks one article through the screens: choosing a topic, generating the text, picking a title,
 * making and remaking the cover, applying a theme and syncing the draft. The steps build on each
 * other, since each works with the article that the earlier ones left open. Orders to the local
 * cloud hold back or refuse single answers, so that the state of the screen in between can be
 * seen. At the end the stored article is compared with the draft that the cloud received.
 */
import { expect } from 'vitest'
import { picturesOf } from '#common/articles/stored-pictures.ts'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { button, goTo, press, said } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'
import { articleBody, bindAndSync, receivedDrafts, storedArticle, whileProgramHangs } from './moves.ts'

const wish = ({ page }: RunningProgram) => page.getByRole('textbox', { name: '写作指令' })
/**
 * The page has a button of the same name behind the dialog, as with 开始写作, so the search must stay
 * inside the dialog.
 */
const inDialog = ({ page }: RunningProgram, name: string) =>
  page.getByRole('dialog').getByRole('button', { name, exact: true }).click()
const isLocked = async (program: RunningProgram) =>
  (await articleBody(program).getAttribute('contenteditable')) === 'false'

/**
 * The copy button is enabled again once nothing is being generated, which makes it the sign that a
 * task has ended.
 */
const isWritten = (program: RunningProgram) => expect.poll(() => button(program, '复制全文').isEnabled()).toBe(true)

hurriedJourney('an article from its topic to the draft box', patient, async ({ program }) => {
  const { page } = program
  await goTo(program, '公号获客')
  await press(program, '开始写作')
  await press(program, '开始选题')
  const topics = page.getByRole('list', { name: 'AI选题' }).getByRole('listitem')
  // Counting starts at 0, so this waits for the fifth topic before one is chosen.
  await topics.nth(4).waitFor()
  await topics.first().getByRole('button').first().click()
  // Other suggestions leave nothing chosen that isn't among them.
  await page.getByLabel('选题方向（可选）').fill('节日礼盒')
  await press(program, '重新选题')
  await topics.filter({ hasText: '节日礼盒' }).first().waitFor()
  await said(program, '请先选择一个选题，或在下方输入写作要求。')
  await topics.first().getByRole('button').first().click()
  await press(program, '开始写作')
  // The dialog can't be cancelled once the generation is requested, as that would go on.
  await whileProgramHangs(program, async () => {
    // While the program hangs, the request stays unanswered, which gives the time to look at the
    // disabled button and to try Escape.
    await inDialog(program, '开始写作')
    await expect.poll(() => button(program, '取消').isDisabled()).toBe(true)
    await page.keyboard.press('Escape')
    await said(program, '选择文章篇幅')
  })

  await expect.poll(() => isLocked(program)).toBe(true)
  // The text grows while the article is locked, so a later length is compared with this one
  // instead of a fixed number.
  const begun = (await articleBody(program).textContent())?.length ?? 0
  // Typed during the generation; the check after coming back expects these words to be still
  // there.
  await wish(program).fill('再短一点')
  await expect.poll(async () => (await articleBody(program).textContent())?.length).toBeGreaterThan(begun)
  // The task continues while the user is on another screen.
  await press(program, '返回')
  await press(program, '我的文章')
  await said(program, '正在生成，可离开页面')
  await press(program, '查看进度')
  await isWritten(program)
  const written = await storedArticle(program)
  expect([await wish(program).inputValue(), picturesOf(written.blocks).length]).toEqual(['再短一点', 2])

  // A dialog that opened while the user writes would take his next words.
  const writing = program.cloud.order({ do: 'delay', path: '/v1/assistant/messages' })
  await press(program, '生成爆款标题')
  // The click into the text must come while the titles are under way, so the request has to reach
  // the cloud first.
  await writing.met
  await articleBody(program).click()
  writing.end()
  await isWritten(program)
  await press(program, '选择标题')
  // The locator is resolved anew at each use: after the second round it means the fourth of the
  // new titles. The final check uses the words read here, so both rounds must offer the same
  // fourth title.
  const title = page.getByRole('radio').nth(3)
  const words = (await title.locator('span').textContent()) ?? ''
  await press(program, '取消')
  // Titles that arrive while earlier ones are looked at take their place, with none chosen.
  const late = program.cloud.order({ do: 'delay', path: '/v1/assistant/messages' })
  await press(program, '生成爆款标题')
  await late.met
  await press(program, '选择标题')
  await title.click()
  late.end()
  // The button is disabled only while no title is chosen, so this shows that the new titles
  // dropped the earlier choice.
  await expect.poll(() => button(program, '应用标题').isDisabled()).toBe(true)
  await title.click()
  await press(program, '应用标题')
  await press(program, '同步到微信')
  await bindAndSync(program)
  await said(program, '请先生成文章封面，再同步到微信')
  // The message has a button that generates the cover.
  await press(program, '封面生成')
  await page.getByRole('dialog').getByRole('figure').waitFor()
  // A new cover has another asset id, so comparing ids tells a regenerated cover from the old one.
  const cover = async () => (await storedArticle(program)).cover?.assetId
  const first = await cover()
  await page.getByText('不满意？我要修改').click()
  await press(program, '手绘插画')
  const refusal = { status: 402, body: { detail: '余额不足，请充值后再生成' } }
  // Holds for one request: the second 重新生成 gets through and brings the new cover.
  program.cloud.order({ do: 'answer', when: 'before', method: 'POST', path: '/v1/posters/jobs', ...refusal })
  await press(program, '重新生成')
  await said(program, refusal.body.detail)
  // The wish stays until there is a new cover.
  await press(program, '封面生成')
  await page.getByRole('button', { name: '手绘插画', pressed: true }).waitFor()
  await press(program, '重新生成')
  await expect.poll(cover).not.toBe(first)
  await page.getByText('不满意？我要修改').click()
  await page.getByRole('button', { name: '手绘插画', pressed: false }).waitFor()
  await press(program, '关闭')
  await press(program, '◉ 预览')
  await press(program, '选择暖光主题')
  await press(program, '应用主题')

  await press(program, '同步到微信')
  await page.getByLabel('选择公众号').selectOption({ index: 1 })
  await press(program, '同步到草稿箱')
  await said(program, '已保存到草稿箱')
  const sent = await storedArticle(program)
  expect([sent.title, sent.theme]).toEqual([words, 4])
  const draft = await receivedDrafts(program)
  for (const part of [words, sent.cover?.src ?? '-', ...picturesOf(sent.blocks)]) expect(draft).toContain(part)
})
