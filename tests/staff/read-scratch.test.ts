/*
 * Two journeys look at what happens when somebody leaves while a request is still under way: going
 * back from the staff editor during a save, and pressing Escape during an import. Both get their
 * helpers from `tools`, which also sets up the page's timeout and logging. An order holds the
 * request, `met` tells that it has arrived, and `end` lets it go on. Results are only logged and
 * pictured, without assertions.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { journey, patient } from '../support/journey.ts'
import { button, openTab, press } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'

const out = '/tmp/read19'
const big = { width: 1680, height: 978 }
const small = { width: 1000, height: 700 }
const API = '/v1/private-customer'

/**
 * Call this before signing in, since the listeners hear only what the page says from then on.
 */
function tools({ page }: RunningProgram) {
  page.setDefaultTimeout(8000)
  page.on('console', m => ['error', 'warning'].includes(m.type()) && console.log('PAGE', m.text().slice(0, 300)))
  page.on('pageerror', e => console.log('PAGEERROR', e.message))
  const shot = async (name: string, both = true) => {
    await page.waitForTimeout(350)
    // With `both` false only the small size is taken, so `shot('leaving', false)` writes
    // r-leaving-s.png alone. The large size is put back in either case.
    for (const [size, label] of both ? [[big, 'b'], [small, 's']] as const : [[small, 's']] as const) {
      await page.setViewportSize(size)
      await page.waitForTimeout(250)
      await page.screenshot({ path: `${out}/r-${name}-${label}.png` })
    }
    await page.setViewportSize(big)
  }
  const tryIt = async (name: string, work: () => Promise<unknown>) => {
    try {
      const said = await work()
      console.log(`OK ${name}`, said === undefined ? '' : JSON.stringify(said))
    } catch (error) {
      console.log(`FAILED ${name}: ${String(error).slice(0, 400)}`)
      await page.screenshot({ path: `${out}/failed-${name}.png` })
      // Several layers can be open after a failure, such as a menu over a dialog. Three Escapes
      // try to close them, so that the next step doesn't start behind one.
      for (const _ of [1, 2, 3]) { await page.keyboard.press('Escape'); await page.waitForTimeout(300) }
    }
  }
  const focus = () => page.evaluate(() => { const a = document.activeElement; return `${a?.tagName} ${a?.getAttribute('aria-label') ?? a?.textContent?.slice(0, 20)}` })
  return { shot, tryIt, focus }
}

journey('editor', patient, async ({ program }) => {
  const { page, cloud } = program
  const { shot, tryIt, focus } = tools(program)
  await program.signIn()
  await page.getByRole('link', { name: 'AI客服' }).click()
  await press(program, 'AI员工')
  await button(program, /^查看 小麦/).waitFor()
  await press(program, /^查看 小麦/)
  const field = (name: string) => page.getByRole('group', { name, exact: true })
  await tryIt('pause', async () => {
    await press(program, '暂停接待')
    const input = page.getByLabel('暂停关键词')
    // Tries the edges: a word entered twice, and lengths of 100 and 101 on both sides of a limit
    // of 100. The danger toasts collected below show which were refused.
    for (const word of ['转人工', '投诉', '长'.repeat(100), '投诉', '长'.repeat(101)]) {
      await input.fill(word)
      await input.press('Enter')
    }
    await shot('pause')
    const toast = await page.locator('.toast.danger').allInnerTexts()
    await input.fill('')
    await button(program, '删除关键词 转人工').focus()
    await page.keyboard.press('Enter')
    // The focused button goes away with its keyword, so this shows where the focus lands
    // afterwards.
    const after = await focus()
    await page.getByRole('switch', { name: '小红书平台消息暂停' }).check()
    await press(program, /^小红书消息白名单/)
    // After twenty rules the button's state tells whether the list counts as full. The dialog is
    // then cancelled, so the one rule added next is again the first.
    for (const _ of Array.from({ length: 20 })) await press(program, '添加规则')
    const isFull = await button(program, '添加规则').isDisabled()
    await shot('whitelist')
    await page.getByRole('dialog').getByRole('button', { name: '取消' }).click()
    await press(program, /^小红书消息白名单/)
    await press(program, '添加规则')
    // The spaces around the word are deliberate, and the label returned at the end shows what the
    // whitelist button says after confirming.
    await page.getByLabel('第1条匹配内容').fill(' 活动 ')
    await press(program, '确定')
    return [toast, after, isFull, await button(program, /^小红书消息白名单/).getAttribute('aria-label')]
  })
  await tryIt('back-while-saving', async () => {
    const slow = cloud.order({ do: 'delay', method: 'PUT', path: `${API}/records/staff/<id>` })
    await press(program, '保存')
    // Without this wait the press on the way back could come before the save was sent, and nothing
    // would be tested.
    await slow.met
    await press(program, '返回员工列表')
    await shot('leaving', false)
    slow.end()
    await page.waitForTimeout(1500)
    await page.screenshot({ path: `${out}/r-left.png` })
  })
})

journey('knowledge', patient, async ({ program }) => {
  const { page, cloud, home } = program
  const { shot, tryIt, focus } = tools(program)
  await program.signIn()
  await page.getByRole('link', { name: 'AI客服' }).click()
  await button(program, '知识与素材').waitFor()
  const choose = (entry: string) => page.getByRole('menuitem', { name: entry }).click()
  await press(program, '知识与素材')
  await tryIt('import-cut', async () => {
    await openTab(program, '业务知识')
    await press(program, /^打开/)
    await press(program, '新增知识')
    await choose('导入文本文件')
    // 6 characters times 12 make 72, which is 216 bytes in UTF-8 and 219 with the ending. That is
    // very long to show, yet below the 255 bytes that common file systems allow for a name.
    const file = join(home, `${'很长的文件名'.repeat(12)}.md`)
    writeFileSync(file, '营业时间：九点到二十点')
    await page.locator('input[type=file]').setInputFiles(file)
    const slow = cloud.order({ do: 'delay', method: 'POST', path: `${API}/knowledge-spaces/<id>/documents` })
    await press(program, '保存')
    await slow.met
    await page.keyboard.press('Escape')
    await shot('importing')
    // The import is let go only after Escape and the picture, and the success message can't come
    // before that.
    slow.end()
    await page.getByText('保存成功').waitFor()
    await shot('imported')
  })
})
