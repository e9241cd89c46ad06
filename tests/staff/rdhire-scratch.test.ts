/*
 * Walks the staff pages from the creation wizard through the preview chat to deleting everybody,
 * with requests lost on the way. It asserts nothing: pictures go to `out`, and results, focus and
 * page errors go to the console for a person to read. `tryIt` catches the failure of a step, so
 * the later ones still run. They share one page and one cloud, though, and the employee made in
 * the first two steps is used until 'delete-lost' removes it.
 */
import { journey, patient } from '../support/journey.ts'
import { button, press } from '../support/moves.ts'

const out = '/tmp/rdhire'
const big = { width: 1680, height: 978 }
const small = { width: 1000, height: 700 }
const API = '/v1/private-customer'

journey('look', patient, async ({ program }) => {
  const { page, cloud } = program
  // Calls without a timeout of their own give up after 8 seconds, which turns a stuck step into a
  // FAILED line.
  page.setDefaultTimeout(8000)
  // The pauses let animations and the new layout settle. A name gives two pictures, such as
  // unclear-b.png and unclear-s.png, and the large size is put back so that the next step starts
  // from it.
  const shot = async (name: string) => {
    await page.waitForTimeout(350)
    for (const [size, label] of [[big, 'b'], [small, 's']] as const) {
      await page.setViewportSize(size)
      await page.waitForTimeout(250)
      await page.screenshot({ path: `${out}/${name}-${label}.png` })
    }
    await page.setViewportSize(big)
  }
  // Names the focused element by its tag and aria-label, or by the first 40 characters of its text
  // where it has no label.
  const focus = () => page.evaluate(() => {
    const e = document.activeElement
    return `${e?.tagName} ${e?.getAttribute('aria-label') ?? e?.textContent?.slice(0, 40)}`
  })
  // The result of `work` is logged as JSON, or left out if undefined. After an error the page
  // stays as it was, so the next step begins with whatever is still open.
  const tryIt = async (name: string, work: () => Promise<unknown>) => {
    try {
      const said = await work()
      console.log(`OK ${name}`, said === undefined ? '' : JSON.stringify(said))
    } catch (error) {
      console.log(`FAILED ${name}: ${String(error).slice(0, 500)}`)
      await page.screenshot({ path: `${out}/failed-${name}.png` })
    }
  }
  const keys = async (...names: string[]) => { for (const n of names) { await page.keyboard.press(n); await page.waitForTimeout(60) } }
  // Both listeners are set before the sign-in, so messages from loading the program are logged
  // too.
  page.on('console', m => ['error', 'warning'].includes(m.type()) && console.log('PAGE', m.text().slice(0, 300)))
  page.on('pageerror', e => console.log('PAGEERROR', e.message))
  await program.signIn()
  await page.getByRole('link', { name: 'AI客服' }).click()
  await press(program, 'AI员工')
  await button(program, '查看 小麦 详情').waitFor()
  await tryIt('wizard', async () => {
    await press(program, '新增')
    await press(program, '法律服务')
    await page.getByRole('group', { name: '场景' }).getByRole('button', { name: '法律服务' }).click()
    for (const n of [1,2,3,4,5,6]) await press(program, '下一步')
    // 5 characters times 10 make a name of 50, which tries the layout. Later steps find this
    // employee by the beginning of the name alone.
    await page.getByPlaceholder('给 TA 起个好记的名字').fill('很长的名字'.repeat(10))
  })
  await tryIt('lost-before', async () => {
    // Two posts are lost before they reach the cloud, so a later one has to create the employee.
    // The Enters go to whatever holds the focus, so the step gets through only if the focus is on
    // the right control each time.
    cloud.order({ do: 'lose', when: 'before', method: 'POST', path: `${API}/records/staff`, times: 2 })
    await page.getByPlaceholder('给 TA 起个好记的名字').focus()
    await keys('Enter')
    await button(program, '查询原创建请求').waitFor()
    await shot('unclear')
    // Read before the next Enter, which may move the focus.
    const f = await focus()
    await keys('Enter')
    await page.waitForTimeout(800)
    await keys('Enter')
    await button(program, '进入员工详情页').waitFor()
    await shot('created')
    return [f, await focus()]
  })
  await tryIt('enter', async () => {
    await press(program, '进入员工详情页')
    await press(program, '关闭引导')
    await press(program, '返回员工列表')
    await button(program, /^查看 很长/).waitFor()
    await shot('list2')
    await press(program, '列表视图')
    await shot('rows2')
    await press(program, '卡片视图')
  })
  await tryIt('preview', async () => {
    const log: string[] = []
    await page.getByRole('button', { name: /^很长.*操作$/ }).focus()
    // The menu is worked by keyboard alone: one Enter for the button, one for the entry that then
    // has the focus.
    await keys('Enter', 'Enter')
    await page.getByText('请先进行获线设置').waitFor()
    log.push(await focus())
    await shot('setup')
    await button(program, '开始对话').focus()
    await keys('Enter')
    await page.getByPlaceholder('请输入消息').waitFor()
    log.push(await focus())
    await shot('started')
    const input = page.getByPlaceholder('请输入消息')
    await input.fill('朋友借了我八万不还，没有借条怎么办？')
    await input.press('Enter')
    // The wording of the reply isn't known here, so a fixed pause stands in for waiting on a text.
    await page.waitForTimeout(1500)
    log.push(await focus())
    await shot('talk1')
    // Short questions come first, then 600 characters without a break, to see how a long message
    // wraps.
    for (const text of ['前年转的，没写借条', '能赢吗', '我的电话是13812345678', '律师费怎么算', '长'.repeat(600)]) {
      await input.fill(text); await input.press('Enter'); await page.waitForTimeout(900)
    }
    await shot('talk2')
    await press(program, '顾客信息'); await shot('facts'); await keys('Escape')
    await press(program, /^获线设置/); await shot('settings'); await keys('Escape')
    log.push(await focus())
    await press(program, '更多消息类型')
    await page.getByRole('menuitem', { name: '事件' }).click()
    await page.getByRole('combobox', { name: '选择事件' }).selectOption({ index: 3 })
    await shot('event')
    await page.getByRole('combobox', { name: '事件名称' }).selectOption({ index: 1 })
    await press(program, '发送')
    await page.waitForTimeout(1200)
    log.push(await focus())
    await shot('event-sent')
    return log
  })
  await tryIt('lost', async () => {
    const log: unknown[] = []
    const input = page.getByPlaceholder('请输入消息')
    // The message arrives but its answer doesn't. The conversation is then reset while that result
    // is still open, to see which alerts remain.
    cloud.order({ do: 'lose', when: 'after', method: 'POST', path: `${API}/previews/<id>/messages` })
    await input.fill('答案丢了'); await input.press('Enter')
    await button(program, '查询本次结果').waitFor()
    await shot('lost')
    await press(program, '重置对话')
    await page.waitForTimeout(800)
    await shot('reset-after-lost')
    log.push(await page.getByRole('alert').allTextContents())
    return log
  })
  await tryIt('cut', async () => {
    const log: unknown[] = []
    const input = page.getByPlaceholder('请输入消息')
    // The step before may have left an open result or none. `isVisible` answers at once, so
    // neither case costs a timeout.
    if (await button(program, '查询本次结果').isVisible()) await press(program, '查询本次结果')
    await page.waitForTimeout(500)
    // With no method and `times: 'all'` this hits each request under the API until `cut.end()`.
    // The result is asked for once during the cut and once after it, and the alerts are logged
    // both times.
    const cut = cloud.order({ do: 'lose', when: 'before', path: `${API}/*`, times: 'all' })
    await input.fill('网断了'); await input.press('Enter')
    await button(program, '查询本次结果').waitFor()
    await page.waitForTimeout(500)
    await press(program, '查询本次结果')
    await page.waitForTimeout(500)
    await shot('cut')
    log.push(await page.getByRole('alert').allTextContents())
    cut.end()
    await press(program, '查询本次结果')
    await page.waitForTimeout(500)
    log.push(await page.getByRole('alert').allTextContents())
    await shot('cut2')
    await press(program, '重置对话')
    await page.waitForTimeout(500)
    // The input's value is logged as well, to show whether the typed text outlives the reset.
    log.push(await page.getByRole('alert').allTextContents(), await input.inputValue())
    await keys('Escape')
    await page.getByRole('dialog').waitFor({ state: 'detached' })
    log.push(await focus())
    return log
  })
  await tryIt('open-cut', async () => {
    // Only the previews path is cut, so the list and its menu go on working while the preview
    // can't open.
    const cut = cloud.order({ do: 'lose', when: 'before', path: `${API}/previews`, times: 'all' })
    await press(program, '小麦操作')
    await page.getByRole('menuitem', { name: '预览' }).click()
    await page.getByText('预览没有打开').waitFor()
    await shot('open-cut')
    cut.end()
    await page.getByRole('dialog').getByRole('button', { name: /重/ }).click()
    await button(program, '开始对话').waitFor()
    await keys('Escape')
  })
  await tryIt('delete-lost', async () => {
    // The employee is already gone from the cloud when the second confirm is pressed, because only
    // the answer to the first was lost.
    cloud.order({ do: 'lose', when: 'after', method: 'DELETE', path: `${API}/records/staff/<id>` })
    await page.getByRole('button', { name: /^很长.*操作$/ }).click()
    await page.getByRole('menuitem', { name: '删除' }).click()
    await press(program, '确认删除')
    await page.waitForTimeout(600)
    await shot('delete-lost')
    await press(program, '确认删除')
    await page.waitForTimeout(800)
    await shot('delete-again')
    const log: unknown[] = await page.locator('.toast').allTextContents()
    // The record changes just before it is deleted, so the program may ask again. That is why the
    // second confirm below is pressed only if its button is there.
    cloud.order({ do: 'colleague', kind: 'staff', record: '阿桂', data: { opening: '同事写的' } })
    await press(program, '阿桂操作')
    await page.getByRole('menuitem', { name: '删除' }).click()
    await press(program, '确认删除')
    await page.waitForTimeout(1500)
    if (await button(program, '确认删除').isVisible()) await press(program, '确认删除')
    await button(program, '查看 阿桂 详情').waitFor({ state: 'detached' })
    // These two are deleted one by one, each wait ending before the next menu opens, to reach the
    // picture of the list without them.
    for (const name of ['小麦', '小满课堂']) {
      await press(program, `${name}操作`)
      await page.getByRole('menuitem', { name: '删除' }).click()
      await press(program, '确认删除')
      await button(program, `查看 ${name} 详情`).waitFor({ state: 'detached' })
    }
    await page.waitForTimeout(800)
    await shot('nobody')
    log.push(await focus())
    return log
  })
})
