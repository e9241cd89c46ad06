import { journey, patient } from '../support/journey.ts'
import { button, openTab, press } from '../support/moves.ts'

const out = '/tmp/read19'
const big = { width: 1680, height: 978 }
const small = { width: 1000, height: 700 }

journey('look', patient, async ({ program }) => {
  const { page, cloud } = program
  page.setDefaultTimeout(8000)
  const shot = async (name: string) => {
    await page.waitForTimeout(350)
    for (const [size, label] of [[big, 'b'], [small, 's']] as const) {
      await page.setViewportSize(size)
      await page.waitForTimeout(250)
      await page.screenshot({ path: `${out}/${name}-${label}.png` })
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
      for (const _ of [1, 2, 3]) await page.keyboard.press('Escape')
    }
  }
  page.on('console', m => ['error', 'warning'].includes(m.type()) && console.log('PAGE', m.text().slice(0, 300)))
  page.on('pageerror', e => console.log('PAGEERROR', e.message))
  await program.signIn()
  await page.getByRole('link', { name: 'AI客服' }).click()
  await press(program, 'AI员工')
  await press(program, /^查看 小麦/)
  await button(program, '返回员工列表').waitFor()
  await shot('persona')
  const field = (name: string) => page.getByRole('group', { name, exact: true })
  await tryIt('insert-at-caret', async () => {
    const rules = field('话术约束').getByRole('textbox')
    await rules.click()
    await page.keyboard.press('Control+Home')
    await press(program, '查看示例')
    await page.waitForTimeout(300)
    await page.screenshot({ path: `${out}/examples.png` })
    await press(program, '插入')
    await page.waitForTimeout(300)
    await page.keyboard.type('X')
    return [await rules.innerText(), await page.evaluate(() => document.activeElement?.outerHTML.slice(0, 80))]
  })
  await tryIt('insert-fullscreen', async () => {
    await field('话术约束').getByRole('button', { name: '全屏编辑' }).click()
    const large = page.getByRole('dialog', { name: '话术约束' })
    await large.getByRole('button', { name: '变量说明' }).click()
    await page.waitForTimeout(300)
    await shot('variables')
    await press(program, '插入')
    await page.waitForTimeout(400)
    await page.keyboard.type('Y')
    const text = await large.getByRole('textbox').innerText()
    await shot('full')
    await page.keyboard.press('Escape')
    await large.waitFor({ state: 'detached' })
    return [text, await field('话术约束').getByRole('textbox').innerText()]
  })
  await tryIt('pace', async () => {
    const pace = page.getByLabel('消息聚合间隔')
    await pace.fill('99')
    await shot('pace')
    await pace.fill('')
    await pace.blur()
    return pace.inputValue()
  })
  await tryIt('checks', async () => {
    await press(program, '场景和知识库检查')
    const dialog = page.getByRole('dialog', { name: '场景和知识库检查' })
    await dialog.getByRole('group', { name: '场景描述' }).getByRole('textbox').fill('问价格')
    await shot('checks')
    await dialog.getByRole('group', { name: '场景描述' }).getByRole('button', { name: '全屏编辑' }).click()
    await page.waitForTimeout(300)
    await page.keyboard.type('一二')
    await page.screenshot({ path: `${out}/checks-full.png` })
    await page.keyboard.press('Escape')
    await page.waitForTimeout(300)
    const text = await dialog.getByRole('group', { name: '场景描述' }).getByRole('textbox').innerText()
    await dialog.getByRole('button', { name: '确定' }).click()
    await press(program, '场景和知识库检查')
    const kept = await dialog.getByRole('group', { name: '场景描述' }).getByRole('textbox').innerText()
    await dialog.getByRole('button', { name: '取消' }).click()
    return [text, kept]
  })
  await tryIt('checkbox', async () => {
    await page.getByRole('checkbox', { name: '微信替换' }).check()
    await page.getByLabel('电话/手机号替代表述').fill('长'.repeat(120))
    await shot('replace')
    await press(program, '保存')
    await page.getByText('已保存', { exact: true }).waitFor()
  })
  await tryIt('info', async () => {
    await press(program, '编辑 AI 信息')
    await page.getByLabel('昵称').fill('名'.repeat(30))
    await page.getByLabel('备注信息').fill('备'.repeat(100))
    await shot('info')
    await page.getByRole('dialog').getByRole('button', { name: '保存' }).click()
    await page.getByRole('dialog').waitFor({ state: 'detached' })
    await shot('long-head')
  })
  await tryIt('scope', async () => {
    await press(program, '工作范围')
    await shot('scope')
    await press(program, '自定义接待')
    await page.getByText('周三', { exact: true }).click()
    await press(program, '添加时间段')
    await press(program, /^时间段/)
    await shot('time')
    await press(program, '确认')
    await openTab(program, '筛选顾客')
    await press(program, '添加筛选')
    await openTab(program, '高级设置')
    await page.getByRole('radio', { name: '自定义团队角色' }).check()
    await page.getByLabel('团队角色专长').fill('专'.repeat(200))
    await shot('team')
    await press(program, '接待渠道')
    await shot('channels')
    await page.keyboard.press('Escape')
    await press(program, '保存')
    await page.getByText('已保存', { exact: true }).waitFor()
  })
  await tryIt('pause', async () => {
    await press(program, '暂停接待')
    const input = page.getByLabel('暂停关键词')
    for (const word of ['转人工', '投诉', '长'.repeat(100), '投诉']) {
      await input.fill(word)
      await input.press('Enter')
    }
    await shot('pause')
    await page.getByRole('switch', { name: '小红书平台消息暂停' }).check()
    await press(program, /^小红书消息白名单/)
    await press(program, '添加规则')
    for (const _ of Array.from({ length: 8 })) await press(program, '添加规则')
    await shot('whitelist')
    await page.keyboard.press('Escape')
    await page.waitForTimeout(300)
    return page.getByRole('button', { name: /^小红书消息白名单/ }).getAttribute('aria-label')
  })
  await tryIt('learning', async () => {
    await press(program, '保存')
    await page.getByText('已保存', { exact: true }).waitFor()
    await press(program, '学习资料')
    await shot('learning')
    await openTab(program, '业务知识')
    await press(program, '业务知识')
    await shot('knowledge-ids')
  })
  void cloud
})

journey('knowledge', patient, async ({ program }) => {
  const { page, cloud } = program
  page.setDefaultTimeout(8000)
  const shot = async (name: string) => {
    await page.waitForTimeout(350)
    for (const [size, label] of [[big, 'b'], [small, 's']] as const) {
      await page.setViewportSize(size)
      await page.waitForTimeout(250)
      await page.screenshot({ path: `${out}/k-${name}-${label}.png` })
    }
    await page.setViewportSize(big)
  }
  page.on('console', m => ['error', 'warning'].includes(m.type()) && console.log('PAGE', m.text().slice(0, 300)))
  page.on('pageerror', e => console.log('PAGEERROR', e.message))
  await program.signIn()
  await page.getByRole('link', { name: 'AI客服' }).click()
  await press(program, '知识与素材')
  await shot('spaces')
  const choose = (entry: string) => page.getByRole('menuitem', { name: entry }).click()
  await press(program, /操作$/)
  await choose('关联 AI')
  await page.getByRole('combobox').click()
  await shot('binding')
  await page.keyboard.press('Escape')
  await page.waitForTimeout(200)
  await page.screenshot({ path: `${out}/k-binding-esc.png` })
  if (await page.getByRole('dialog').count()) await press(program, '取消')
  await press(program, /^打开/)
  await shot('documents')
  await press(program, '新增知识')
  await shot('menu')
  await choose('导入文本文件')
  await shot('import')
  await page.keyboard.press('Escape')
  await openTab(program, '参考知识')
  await shot('references')
  await press(program, '添加参考知识')
  await shot('reference')
  await page.getByLabel('参考知识账号').selectOption({ index: 1 })
  await press(program, '请选择笔记卡片')
  await shot('cards')
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
  await page.waitForTimeout(300)
  await shot('ask')
  await press(program, '不保存，继续')
  await press(program, '自动学习')
  await shot('learn')
  void cloud
})
