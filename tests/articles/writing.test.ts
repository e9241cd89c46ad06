/*
 * Writes an article by input method, toolbar, paste, link and picture, kills the program, and
 * demands the same article from the store, the list and the editor. The helpers work on the
 * focused field or on the editor's frame, so the order of clicks and keys decides where a word
 * lands. The expected markup is a single string that is compared before and after the power cut.
 * The kill has to wait until the store holds it, or unsaved work would be lost with the program.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { visibleChars } from '#common/articles/blocks.ts'
import { blockHtml } from '#common/articles/markup.ts'
import type { GrowthArticle } from '#common/articles/records.ts'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { goTo, openTab, press, said } from '../support/moves.ts'
import { type RunningProgram, samples } from '../support/program.ts'

/**
 * The inline style, the onclick and the line breaks between the items must all be gone in the
 * expected markup below.
 */
const webPage =
  '<div style="color: #333; font-size: 17px"><h2 onclick="x()">三种面粉</h2>\n<ol>\n<li>高筋</li>\n<li>低筋</li>\n</ol></div>'

const body = ({ page }: RunningProgram) => page.frameLocator('iframe[title="文章正文编辑器"]').getByRole('textbox')

/** Types a word through an input method: composition first, then the chosen word. */
async function compose({ page }: RunningProgram, word: string) {
  // Composition goes through the browser's own protocol, as the page's keyboard offers only keys
  // and finished text. The chosen word then takes the place of the composed 'pin'.
  const keyboard = await page.context().newCDPSession(page)
  for (const text of ['p', 'pi', 'pin'])
    await keyboard.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  await keyboard.send('Input.insertText', { text: word })
  await keyboard.detach()
}

const paste = (program: RunningProgram, markup: string) =>
  body(program).evaluate((element, markup) => {
    // The event is made by hand, so the system clipboard stays untouched. It is cancelable, so an
    // editor that handles the paste itself can prevent the default.
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/html', markup)
    element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  }, markup)

async function stored(program: RunningProgram, articleId: string): Promise<GrowthArticle> {
  return (await program.call('wechatGrowth', { operation: 'read', articleId })) as GrowthArticle
}

hurriedJourney('an article that was written in every way is there after a power cut', patient, async ({ program }) => {
  const key = (name: string) => program.page.keyboard.press(name)
  await goTo(program, '公号获客')
  await press(program, '开始写作')
  await program.page.waitForURL(/write\?article/)
  await openTab(program, '文章仿写')
  await press(program, '直接粘贴文本')
  const original = program.page.getByLabel('参考文章内容')
  // The reference text must neither turn up in the field for the link nor be lost when switching
  // there and back.
  await original.fill('三种面粉的区别')
  await press(program, '粘贴文章链接')
  expect(await program.page.getByLabel('文章链接').inputValue()).toBe('')
  await press(program, '直接粘贴文本')
  expect(await original.inputValue()).toBe('三种面粉的区别')
  await program.page.getByLabel('文章标题').click()
  await compose(program, '清晨的面包')
  await body(program).click()
  await compose(program, '六点开炉')
  await key('Enter')
  await compose(program, '趁热吃')
  await press(program, '引用')
  // The first Enter opens an empty line in the quotation and the second leaves it. Otherwise the
  // list would not stand after the quotation, as the expected markup demands.
  await key('Enter')
  await key('Enter')
  await compose(program, '可颂')
  await press(program, '无序列表')
  await key('Enter')
  await compose(program, '吐司')
  await key('Enter')
  await key('Enter')
  await paste(program, webPage)
  await key('Enter')
  await key('Enter')

  await press(program, '插入链接')
  await program.page.getByLabel('链接文字').fill('小店')
  await program.page.getByLabel('链接地址').fill('https://shop.test/')
  await press(program, '插入')
  await press(program, '插入图片')
  await program.page.getByLabel('选择图片').setInputFiles(join(samples, 'shop.jpg'))
  await program.page.getByAltText('待插入图片').waitFor()
  await press(program, '插入')
  // Two steps back and two forward must end where they began, with both the link and the picture
  // in place.
  await press(program, '撤销')
  await press(program, '撤销')
  await press(program, '重做')
  await press(program, '重做')

  const src = `data:image/jpeg;base64,${readFileSync(join(samples, 'shop.jpg')).toString('base64')}`
  const written =
    '<p>六点开炉</p><blockquote>趁热吃</blockquote><ul><li>可颂</li><li>吐司</li></ul><h2>三种面粉</h2>' +
    `<ol><li>高筋</li><li>低筋</li></ol><p><a href="https://shop.test/">小店</a><img src="${src}"></p>`
  const articleId = new URL(program.page.url().replace('#/', '')).searchParams.get('article') ?? ''
  // Nothing here presses a save button, so the store is polled until it has caught up. The
  // picture's source becomes “…” on both sides, which keeps a failure readable and still needs the
  // exact source in the stored article.
  await expect
    .poll(async () => (await stored(program, articleId)).blocks.map(blockHtml).join('').replace(src, '…'))
    .toBe(written.replace(src, '…'))

  await program.kill({ browser: true })
  await program.startAgain()
  const after = await stored(program, articleId)
  // The markup is reduced to true or false, so a failure doesn't print the whole picture.
  expect([after.title, after.blocks.map(blockHtml).join('') === written]).toEqual(['清晨的面包', true])
  await program.page.evaluate(() => location.assign('#/wechat-growth/articles'))
  await said(program, '清晨的面包')
  await program.page.getByText(`${visibleChars(after.blocks)} 字`).waitFor()
  await program.page.evaluate(id => location.assign(`#/wechat-growth/write?article=${id}`), articleId)
  await expect.poll(() => body(program).innerHTML()).toBe(written)
})
