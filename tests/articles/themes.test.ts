/*
 * Dresses one article in two themes and compares how its text looks in the editor, in the preview
 * and after being pasted into an empty page. The common measure is looks, which runs inside the
 * page and turns each visible text into a line of words and computed styles. The preview of the
 * second theme is the promise that the pasted copy must keep. The Markdown export and the stored
 * theme are checked last, on the same article.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import type { GrowthArticle } from '#common/articles/records.ts'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { press, said } from '../support/moves.ts'

/** Every text of an element with its computed style. */
function looks(root: Element): string[] {
  // evaluate sends this function to the page as source, so it may use only its argument and the
  // page's own globals.
  const texts = document.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  const found: string[] = []
  for (let node = texts.nextNode(); node; node = texts.nextNode()) {
    let element = node.parentElement
    if (!element || !node.textContent?.trim()) continue
    const { color, fontSize, fontWeight } = getComputedStyle(element)
    const fillOf = (at: Element) => getComputedStyle(at).backgroundColor
    // A transparent element shows what lies behind it, so the search climbs to the nearest
    // ancestor with a fill. It stops at the root, even if that is transparent too.
    while (element !== root && element.parentElement && fillOf(element) === 'rgba(0, 0, 0, 0)')
      element = element.parentElement
    found.push([node.textContent.trim(), color, fontSize, fontWeight, fillOf(element)].join(' '))
  }
  return found
}

hurriedJourney('an article changes its dress and looks the same where it is pasted', patient, async ({ program }) => {
  const { page, dialogs, downloads } = program
  const { keyboard } = page
  const body = page.frameLocator('iframe[title="文章正文编辑器"]').getByRole('textbox')
  const apply = async (theme: string) => {
    await press(program, '◉ 预览')
    await press(program, `选择${theme}主题`)
    await said(program, '应用后将调整文章排版，正文和图片保持不变。')
    await press(program, '应用主题')
    // The next step must not start while the dialog still covers the editor.
    await page.getByRole('dialog').waitFor({ state: 'detached' })
  }

  await page.evaluate(() => location.assign('#/wechat-growth/console'))
  await press(program, '开始写作')
  await page.getByLabel('文章标题').fill('清晨的面包')

  // An empty article is replaced by a sample. Closing the preview returns the focus to the theme's card.
  await press(program, '◉ 预览')
  const card = page.locator('.theme-card').filter({ has: page.getByRole('button', { name: '选择史鉴主题' }) })
  await card.getByRole('button', { name: '整文预览' }).click()
  const preview = page.frameLocator('[title="完整文章预览"]')
  await preview.getByText('把顾客的问题，变成一篇有用的文章').waitFor()
  await keyboard.press('Escape')
  await expect.poll(() => page.locator(':focus').getAttribute('aria-label')).toBe('选择史鉴主题')
  await keyboard.press('Escape')

  await apply('赛博')
  await body.click()
  await keyboard.type('六点开炉')
  // Enter splits the paragraph, and Backspace at the start of the second part joins it again. The
  // result must come out as the single text “六点开炉，趁热吃”, not as two pieces with styles of their
  // own.
  await keyboard.press('Enter')
  await keyboard.type('，趁热吃')
  await keyboard.press('Home')
  await keyboard.press('Backspace')
  await keyboard.press('End')
  await keyboard.press('Enter')
  await keyboard.type('慢慢来')
  await press(program, '引用')
  const dark = await body.evaluate(looks)
  await apply('森系')
  const light = await body.evaluate(looks)
  // A line reads text, colour, size, weight and fill. The fill goes from rgb(15, 23, 42) to white
  // with the second theme, while the words stay the same. The quotation is matched only up to its
  // colour.
  expect([dark, light]).toEqual([
    [
      '六点开炉，趁热吃 rgb(148, 163, 184) 15px 400 rgb(15, 23, 42)',
      expect.stringContaining('慢慢来 rgb(203, 213, 225)'),
    ],
    ['六点开炉，趁热吃 rgb(74, 84, 64) 15px 400 rgb(255, 255, 255)', expect.stringContaining('慢慢来 rgb(74, 84, 64)')],
  ])

  await press(program, '◉ 预览')
  await page
    .locator('.theme-card')
    .filter({ has: page.getByRole('button', { name: '选择森系主题' }) })
    .getByRole('button', { name: '整文预览' })
    .click()
  await preview.getByText('慢慢来').waitFor()
  // Read while the preview is open, since the first Escape below closes it and the second closes
  // the themes.
  const promised = await preview.locator('body > section').evaluate(looks)
  await keyboard.press('Escape')
  await keyboard.press('Escape')
  await press(program, '复制全文')
  await said(program, '已复制')
  const empty = await page.context().newPage()
  await empty.setContent('<!doctype html><body contenteditable="true" style="background:#fff"></body>')
  await empty.locator('body').focus()
  await empty.keyboard.press('Control+V')
  // Polled, as the pasted content need not be there yet when the key press returns.
  await expect.poll(() => empty.locator('body').evaluate(looks)).toEqual(promised)
  await empty.close()

  const file = join(downloads, '清晨的面包.md')
  await dialogs.answer('save', file)
  await press(program, '导出 Markdown')
  await expect.poll(() => readFileSync(file, 'utf8')).toBe('# 清晨的面包\n\n六点开炉，趁热吃\n\n\n> 慢慢来\n')
  // The article's id stands behind the #, where URL doesn't look for parameters. Without '#/' the
  // query becomes the address's own.
  const articleId = new URL(page.url().replace('#/', '')).searchParams.get('article') ?? ''
  const article = (await program.call('wechatGrowth', { operation: 'read', articleId })) as GrowthArticle
  expect(article.theme).toBe(10)
})
