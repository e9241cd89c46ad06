/*
 * Walks one staff member's pages and writes screenshots and log lines to be read by a person; it
 * compares nothing with an expected result. The parts run in order on the same page through
 * `tryIt`, which logs a failure and lets the next part start, whereas a failure in the sign-in or
 * the setup before them ends the test. Later parts build on what earlier ones left open: the skill
 * editor opened under `keyboard` is where the silence, filter and lead parts select their nodes.
 */
import { journey, patient } from '../support/journey.ts'
import { button, press } from '../support/moves.ts'
import { audit } from '../tools/audit.ts'

const out = '/tmp/skread'
const big = { width: 1680, height: 978 }
const small = { width: 1000, height: 700 }
const API = '/v1/private-customer'

journey('look', patient, async ({ program }) => {
  const { page, cloud } = program
  // With 8 seconds for each action, a missing element makes its part fail soon enough for the rest
  // to get their turn.
  page.setDefaultTimeout(8000)
  // Takes each picture twice and leaves the window big: `shot('formula')` writes `formula-b.png`
  // and `formula-s.png`. The pauses let the layout settle after each resize.
  const shot = async (name: string) => {
    await page.waitForTimeout(350)
    for (const [size, label] of [[big, 'b'], [small, 's']] as const) {
      await page.setViewportSize(size)
      await page.waitForTimeout(300)
      await page.screenshot({ path: `${out}/${name}-${label}.png` })
      // `evaluate` sends the source of `audit` to the page, so that function can't use anything
      // outside itself. An error in it becomes one more fault in the log instead of ending the
      // part.
      const faults = await page.evaluate(audit).catch(e => [String(e).slice(0, 200)])
      if (faults.length) console.log(`FAULTS ${name}-${label}`, JSON.stringify(faults).slice(0, 1500))
    }
    await page.setViewportSize(big)
    await page.waitForTimeout(200)
  }
  // Names the focused element by its tag and `aria-label`, or by the first 30 characters of its
  // text if it has no such attribute.
  const focus = () => page.evaluate(() => {
    const e = document.activeElement
    return `${e?.tagName} ${e?.getAttribute('aria-label') ?? e?.textContent?.slice(0, 30)}`
  })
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
  page.on('console', m => ['error', 'warning'].includes(m.type()) && console.log('PAGE', m.text().slice(0, 300)))
  page.on('pageerror', e => console.log('PAGEERROR', e.message))
  await program.signIn()
  await page.getByRole('link', { name: 'AI客服' }).click()
  await button(program, '知识与素材').waitFor()
  // The names grow to 60 and 160 characters before the staff page is opened, so what shows them
  // later has long text to fit.
  cloud.order({ do: 'colleague', kind: 'channel', record: '抖音 · 小满面包房', rename: '抖'.repeat(60) })
  cloud.order({ do: 'colleague', kind: 'knowledge_space', record: '价格与常见问题', rename: '名'.repeat(160) })
  await press(program, 'AI员工')
  await press(program, /^查看 小麦/)
  await tryIt('tour', async () => {
    const log: unknown[] = []
    await press(program, '新手引导')
    await page.setViewportSize(small)
    for (let step = 1; step <= 7; step++) {
      // Waiting for the counter, `01 / 07` to `07 / 07`, makes sure the new step is measured and
      // not the one before. The pattern for the button also takes 完成, for a step that doesn't
      // offer 下一步.
      await page.getByRole('alertdialog').getByText(`0${step} / 07`).waitFor()
      log.push(await page.getByRole('alertdialog').evaluate(e => { const r = e.getBoundingClientRect(); return [r.top, r.bottom, r.height] }))
      await page.screenshot({ path: `${out}/t${step}.png` })
      await page.getByRole('alertdialog').getByRole('button', { name: /下一步|完成/ }).click()
    }
    await page.getByRole('alertdialog').waitFor({ state: 'detached' })
    log.push(await focus())
    await page.setViewportSize(big)
    await press(program, 'AI人设')
    // An unsaved change makes the guide ask before it starts. The question is first dismissed with
    // Escape, then answered, and the focus is logged after each.
    await page.getByRole('textbox', { name: '开场白' }).fill('改了')
    await button(program, '新手引导').focus()
    await keys('Enter')
    await page.getByRole('dialog', { name: '有未保存的更改' }).waitFor()
    log.push(await focus())
    await keys('Escape')
    await page.waitForTimeout(300)
    log.push(await focus())
    await button(program, '新手引导').focus()
    await keys('Enter')
    await page.getByRole('button', { name: '不保存，继续' }).click()
    await page.getByRole('alertdialog').waitFor()
    log.push(await focus())
    await page.getByRole('alertdialog').getByRole('button', { name: '下一步' }).click()
    await page.getByRole('alertdialog').getByText('02 / 07').waitFor()
    await keys('Escape')
    log.push(await focus())
    return log
  })
  await tryIt('keyboard', async () => {
    const log: string[] = []
    await page.getByRole('navigation', { name: '员工设置' }).getByRole('button', { name: '技能矩阵' }).focus()
    await keys('Enter')
    await page.getByRole('region', { name: '编辑·筛选' }).waitFor()
    for (let n = 0; n < 30; n++) { await keys('Tab'); log.push(await focus()) }
    return log
  })
  await tryIt('keyboard-silence', async () => {
    const log: string[] = []
    await page.locator('.skill-node .title', { hasText: '沉默追问' }).focus()
    await keys('Enter')
    await page.getByRole('region', { name: '编辑·沉默追问' }).waitFor()
    log.push(await focus())
    await button(program, '添加指定客户目标').focus()
    await keys('Enter')
    await button(program, '添加条件').focus()
    // The second Enter reaches the button only while it keeps the focus; the fields of 条件2 used
    // below depend on both presses.
    await keys('Enter', 'Enter')
    await page.getByLabel('指定客户1条件1字段').focus()
    await keys('ArrowDown', 'ArrowDown')
    log.push(await focus())
    await page.getByLabel('指定客户1条件2关系').selectOption('为空')
    await page.getByLabel('指定客户1条件1内容').fill('很长的内容'.repeat(20))
    await page.getByLabel('指定客户1第1次内容方式').selectOption('指定内容')
    await page.getByLabel('指定客户1第1次消息内容').fill('很长的消息'.repeat(60))
    await page.locator('.silence-target').last().getByRole('button', { name: '添加追问' }).click()
    await page.locator('.silence-target').last().getByRole('button', { name: '添加追问' }).click()
    await page.getByLabel('所有沉默客户第2次内容方式').selectOption('参考话术')
    await shot('silence-full')
    // A position beyond the end is cut to the end by the browser, and `instant` overrides smooth
    // scrolling, so the picture shows the final position.
    await page.locator('.skill-scroll').evaluate(e => e.scrollTo({ top: 9999, behavior: 'instant' }))
    await shot('silence-full2')
    await press(program, '保存')
    await page.locator('.toast.done').last().waitFor()
    return log
  })
  await tryIt('filter-full', async () => {
    await page.locator('.skill-node .title', { hasText: '筛选' }).click()
    await press(program, '自定义条件')
    for (let n = 0; n < 12; n++) await press(program, '添加目标解释')
    for (const token of ['1 目标解释', '且', '(', '12 目标解释', '或', '3 目标解释', ')', '且', '4 目标解释', '或', '(', '5 目标解释', '且', '11 目标解释']) await press(program, token)
    await page.locator('.skill-scroll').evaluate(e => e.scrollTo({ top: 0, behavior: 'instant' }))
    await shot('formula')
    await press(program, '定位光标4')
    const f = await focus()
    await shot('formula2')
    await page.getByRole('tab', { name: '成功标志' }).click()
    await page.waitForTimeout(700)
    await shot('done')
    await press(program, '保存')
    await page.locator('.toast.done').last().waitFor()
    return f
  })
  await tryIt('lead-full', async () => {
    await page.locator('.skill-node .title', { hasText: '获线' }).click()
    // The order matters: the labels below count the platforms as they were added, 抖音第1项 and
    // 小红书第2项.
    for (const name of ['抖音', '小红书', '抖音来客广告']) {
      await press(program, '添加指定平台')
      await page.getByRole('menuitem', { name, exact: true }).click()
    }
    await shot('platforms')
    await page.getByLabel('抖音第1项消息类型').selectOption('抖音留资卡')
    await press(program, '抖音第1项渠道账号')
    for (const box of await page.getByRole('dialog').getByRole('checkbox').all()) await box.check()
    await shot('picker')
    await page.keyboard.press('Escape')
    // From here to `cut.end()` requests for the card catalog are lost, so choosing an account ends
    // in 重试. The picture has to be taken before the cut ends, and the retry pressed after it.
    const cut = cloud.order({ do: 'lose', when: 'before', path: `${API}/staff-card-catalog`, times: 'all' })
    await page.getByLabel('小红书第2项消息类型').selectOption('小红书留资卡')
    await press(program, '小红书第2项渠道账号')
    await page.getByRole('dialog').getByRole('checkbox').first().check()
    await page.keyboard.press('Escape')
    await button(program, '重试').first().waitFor()
    await shot('matches')
    cut.end()
    await press(program, '重试')
    await page.waitForTimeout(500)
    await page.getByRole('tab', { name: '业务知识' }).click()
    await press(program, '添加技能专属知识')
    await press(program, '获线专属业务知识')
    await page.getByRole('dialog').getByRole('checkbox').first().check()
    await shot('knowledge')
    await page.keyboard.press('Escape')
    await shot('knowledge2')
    // Taken after Escape has closed the picker; the second value returned shows where the focus
    // goes once the editor is closed.
    const f = await focus()
    await press(program, '保存')
    await page.locator('.toast.done').last().waitFor()
    await press(program, '关闭技能编辑')
    await shot('closed-full')
    return [f, await focus()]
  })
})
