/*
 * Walks through the article editor and the rewriting screen and saves pictures of their states
 * under /tmp, for looking at. The steps share one program and one article, so each finds what the
 * earlier ones left: a topic, a text, then a title and a cover. A step that throws is logged and
 * the next one still runs, so the log has to be read together with the pictures.
 */
import { expect, test } from 'vitest'
import type { GrowthArticle } from '#common/articles/records.ts'
import { button, press } from './support/moves.ts'
import { savePicture, startDemo, takePictures } from './tools/pictures.ts'
import { articleBody, openArticle } from './articles/moves.ts'

const stiff =
  '在当今快节奏的时代，小满面包房赋能每一个清晨。我们每天六点开炉，可颂十八块，吐司二十二块。\n\n首先，我们坚持用法国黄油。其次，我们坚持手工折叠二十七层。最后，希望能帮到你，欢迎你来店里尝尝刚出炉的可颂。'

test('look', { timeout: 560_000 }, async () => {
  const program = await startDemo()
  const { page, cloud } = program
  // The width is part of the file's name, so pictures of one state at different widths don't
  // overwrite each other. Faults are logged and don't end the step.
  const take = (name: string, route?: string) =>
    takePictures(program, route, (picture, width, faults) => {
      savePicture(`/tmp/rev113-${name}-${width}.png`, picture)
      for (const fault of faults) console.log(name, width, fault)
    })
  // Catches what the work throws, logs up to 600 characters of it and then the time in
  // milliseconds, whether the work succeeded or not.
  const step = async (name: string, work: () => Promise<unknown>) => {
    const at = Date.now()
    try {
      await work()
    } catch (error) {
      console.log('STEP FAILED', name, String(error).slice(0, 600))
    }
    console.log(name, Date.now() - at)
  }
  const inDialog = (name: string) => page.getByRole('dialog').getByRole('button', { name, exact: true }).click()
  const show = async (side: string) => {
    const to = page.getByRole('radio', { name: side, exact: true })
    if (await to.isVisible().catch(() => false)) await to.click()
  }
  // The copy button serves as the sign that writing is over; the wait may take up to 90 seconds.
  const free = () => expect.poll(() => button(program, '复制全文').isEnabled(), { timeout: 90_000 }).toBe(true)
  const call = (operation: string, fields: object = {}) =>
    program.call('wechatGrowth', { operation, ...fields }) as Promise<GrowthArticle>
  await page.setViewportSize({ width: 1680, height: 978 })
  const { articleId } = await call('create')
  await openArticle(program, articleId)
  await articleBody(program).waitFor()
  await step('empty', () => take('empty'))
  // Each step begins at the same size, whatever size the pictures before it left the page in.
  await page.setViewportSize({ width: 1680, height: 978 })
  await step('topics', async () => {
    await press(program, '开始选题')
    const topics = page.getByRole('list', { name: 'AI选题' }).getByRole('listitem')
    // Counting starts at 0, so this waits for the fifth topic before the first one is chosen.
    await topics.nth(4).waitFor({ timeout: 60_000 })
    await topics.first().getByRole('button').first().click()
    await take('topics')
  })
  await page.setViewportSize({ width: 1680, height: 978 })
  await step('written', async () => {
    // The halt is ordered before writing begins and holds the article half written, so that this
    // state can be photographed at leisure.
    const halted = cloud.order({ do: 'article', as: 'halt' })
    await press(program, '开始写作')
    await inDialog('开始写作')
    await page.waitForTimeout(700)
    savePicture('/tmp/rev113-first-step.png', await page.screenshot())
    // Waits until the cloud has come to the halt; a picture taken earlier could still show the
    // first step.
    await halted.met
    await page.getByRole('region', { name: '正在生成的文案' }).waitFor()
    await take('mid')
    await page.setViewportSize({ width: 1680, height: 978 })
    halted.end()
    await free()
    await take('written')
  })
  await page.setViewportSize({ width: 1680, height: 978 })
  await step('titles', async () => {
    await press(program, '生成爆款标题')
    await page.getByRole('radio').filter({ hasText: '型' }).nth(3).click()
    await take('titles')
    await press(program, '应用标题')
  })
  await page.setViewportSize({ width: 1680, height: 978 })
  await step('cover', async () => {
    await press(program, '封面生成')
    await page.getByRole('dialog').getByRole('figure').waitFor({ timeout: 90_000 })
    await page.getByText('不满意？我要修改').click()
    await press(program, '手绘插画')
    await take('cover')
    await press(program, '关闭')
  })
  await page.setViewportSize({ width: 1680, height: 978 })
  await step('invalid', async () => {
    // Up to nine answers are made invalid, so that repeated attempts within this step meet the
    // same failure.
    cloud.order({ do: 'article', as: 'invalid', times: 9 })
    await page.getByRole('textbox', { name: '写作指令' }).fill('改得更轻松')
    await press(program, '发送写作指令')
    // Right after sending, the copy button may still be enabled from before, and `free()` would
    // return at once. The pause lets the work begin first.
    await page.waitForTimeout(1500)
    await free()
    await take('failed')
  })
  await page.setViewportSize({ width: 1680, height: 978 })
  await step('rounds', async () => {
    for (const wish of ['改得更轻松', '开头再短一点', '多写一点顾客的故事', '结尾加一句邀请']) {
      await page.getByRole('textbox', { name: '写作指令' }).fill(wish)
      await press(program, '发送写作指令')
      // Each wish has to be finished before the next is sent, so that the final picture shows the
      // rounds one after another.
      await page.waitForTimeout(1500)
      await free()
    }
    await take('rounds')
  })
  await page.setViewportSize({ width: 1680, height: 978 })
  await step('deai', async () => {
    // Changes the address inside the running page, since the route is a hash and needs no reload.
    await page.evaluate(() => location.assign('#/wechat-growth/deai'))
    await page.getByRole('textbox', { name: '原文' }).waitFor()
    await take('deai-empty')
    await page.setViewportSize({ width: 1680, height: 978 })
    await page.getByRole('textbox', { name: '原文' }).fill(stiff)
    await press(program, '开始改写')
    await page.waitForTimeout(1500)
    // Taken with a plain screenshot while the rewriting is under way; the wait for the score below
    // marks its end.
    savePicture('/tmp/rev113-deai-running.png', await page.screenshot())
    await page.getByText('改写后表达评分').waitFor({ timeout: 90_000 })
    await take('deai')
  })
  await program.stop()
})
