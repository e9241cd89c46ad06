/*
 * Follows one webhook from its form to its deletion: it is filled in, saved although an answer
 * gets lost, seen failing and succeeding in the log, and removed. The steps share one program and
 * build on each other, so their order matters: the row saved first is the one that the log and the
 * last deletion look for. Faults and colleagues' changes are ordered from `cloud` shortly before
 * the click that has to meet them.
 */
import { expect } from 'vitest'
import { openSettings } from '../console/moves.ts'
import { journey, patient } from '../support/journey-shared.ts'
import { button, press, said } from '../support/moves.ts'

const API = '/v1/private-customer'

journey(
  'a group is told of new leads: three fields in the merchant’s order, once, and again where it failed',
  patient,
  async ({ program }) => {
    const { page, cloud } = program
    await program.signIn()
    await openSettings(program, 'Webhooks')
    await press(program, '添加 Webhook')
    const editor = page.getByRole('dialog', { name: '添加 Webhook' })
    await editor.getByLabel('名称').fill('客资进群')
    await editor.getByLabel('订阅事件').selectOption('顾客成为客资')
    await editor.getByRole('button', { name: '选择不推送的客资' }).click()
    await page.getByRole('checkbox', { name: '手动标记为客资' }).check()
    await page.keyboard.press('Escape')
    // A look at another way of signing in, or of filling a field, costs nothing.
    await editor.getByLabel('推送平台').selectOption('EC')
    await editor.getByPlaceholder('请输入Token').fill('secret')
    await editor.getByRole('radio', { name: 'APP ID和APP Secret' }).check()
    await editor.getByPlaceholder('请输入APP Secret').fill('another')
    await editor.getByRole('radio', { name: 'Token' }).check()
    expect(await editor.getByPlaceholder('请输入Token').inputValue()).toBe('secret')
    await editor.getByRole('button', { name: '添加一条' }).click()
    const mapping = page.getByRole('dialog', { name: '添加 EC字段' })
    await mapping.getByRole('radio', { name: '固定值' }).check()
    await mapping.getByRole('textbox', { name: '固定值' }).fill('门店活动')
    // Going to the other mode and back has to leave the typed value in place, which the next line
    // reads.
    for (const mode of ['Morvia字段', '固定值']) await mapping.getByRole('radio', { name: mode }).check()
    expect(await mapping.getByRole('textbox', { name: '固定值' }).inputValue()).toBe('门店活动')
    await mapping.getByRole('button', { name: '取消' }).click()
    await editor.getByLabel('推送平台').selectOption('飞书')
    // The log further down expects the first push to this address to fail and the retry to
    // succeed.
    await editor.getByLabel('推送至 URL').fill('https://robot.feishu.example/fail-once')
    await editor.getByRole('button', { name: '自定义' }).click()
    const confirm = editor.getByRole('button', { name: '确定' })
    // Read before the three fields are ticked: custom fields without a choice can't be confirmed.
    expect(await confirm.isDisabled()).toBe(true)
    for (const field of ['顾客名称', '电话', '渠道账号']) await editor.getByLabel(`推送${field}`).check()
    // The account first, by the keyboard: Space lifts it, the arrow moves it up.
    await editor.getByRole('button', { name: '拖动渠道账号' }).focus()
    // Four moves are to end at the top of the list, so the pushed JSON has 渠道账号 as its first key.
    for (const key of ['Space', 'ArrowUp', 'ArrowUp', 'ArrowUp', 'ArrowUp', 'Space']) await page.keyboard.press(key)
    // Nor does a look at the default fields, at another platform, also one that stays off, or at another event.
    for (const fields of ['默认', '自定义']) await editor.getByRole('button', { name: fields, exact: true }).click()
    await editor.getByLabel('推送平台').selectOption('EC')
    expect(await editor.getByPlaceholder('请输入Token').inputValue()).toBe('secret')
    // Ends on 飞书, the platform whose URL and fields are to be saved.
    for (const platform of ['销售易', '飞书']) await editor.getByLabel('推送平台').selectOption(platform)
    for (const event of ['对话结束', '顾客成为客资']) await editor.getByLabel('订阅事件').selectOption(event)
    // The 1 is the box ticked at the start, which has survived the change of event and back.
    await editor.getByRole('button', { name: '选择不推送的客资（1）' }).waitFor()

    // The request arrives and its answer is lost, so the page can't know whether the webhook
    // exists. The second click has to repeat the same request; a new one could leave two rows,
    // which the count of cells below would show.
    cloud.order({ do: 'lose', when: 'after', method: 'POST', path: `${API}/webhooks` })
    await confirm.click()
    await editor.getByText('提交结果尚未确认。点击确定重试同一请求。').waitFor()
    // An edited form would no longer be the same request, so the fields are locked until the
    // result is known.
    expect(await editor.getByLabel('名称', { exact: true }).isDisabled()).toBe(true)
    await confirm.click()
    await said(program, '已保存')
    await page.getByRole('cell', { name: '客资进群', exact: true }).waitFor()
    expect(await page.getByRole('cell', { name: '客资进群', exact: true }).count()).toBe(1)

    // The customer gives the number in the text alone; the push has to carry it as 电话.
    cloud.order({ do: 'customer', name: '小桃', text: '周六取蛋糕，我的电话13900001234' })
    await press(program, '日志')
    const entry = page.getByRole('row').filter({ hasText: '客资进群' })
    await entry.getByText('失败').waitFor()
    await entry.getByRole('button', { name: '查看' }).first().click()
    const pushed = JSON.parse((await page.getByRole('dialog', { name: '推送内容' }).locator('pre').textContent()) ?? '')
    // Object.keys gives these names in the order of the JSON text, so this checks the order as
    // well as the choice of fields. The match on values below wouldn't notice a different order.
    expect(Object.keys(pushed)).toEqual(['渠道账号', '顾客名称', '电话'])
    expect(pushed).toMatchObject({ 顾客名称: '小桃', 电话: '13900001234' })
    await page.keyboard.press('Escape')
    await entry.getByRole('button', { name: '重试' }).click()
    await said(program, '已加入重试队列')
    await entry.getByText('成功').waitFor()
    await button(program, 'Webhooks').last().click()

    // The switch does what it says, though a colleague has pressed it, too, and the page hasn't heard of it.
    const unheard = cloud.order({ do: 'delay', method: 'GET', path: `${API}/events*`, times: 'all' })
    await unheard.met
    cloud.order({ do: 'colleague', kind: 'webhook', record: '会员系统同步', data: { enabled: true } })
    const pushes = page.getByRole('switch', { name: '开启会员系统同步' })
    await pushes.click()
    // The page still shows the switch as off, so the press means on: the body has to say true
    // though the record is on already.
    await expect.poll(() => cloud.requests.findLast(({ method }) => method === 'PUT')?.body?.enabled).toBe(true)
    unheard.end()

    // A colleague's change makes one deletion fail; the next attempt uses the new version.
    await press(program, '删除会员系统同步')
    cloud.order({ do: 'colleague', kind: 'webhook', record: '会员系统同步', data: { enabled: false } })
    const remove = page.getByRole('alertdialog').getByRole('button', { name: '确定' })
    await remove.click()
    // Shows that the page has taken in the change; a click before that could send the old version
    // again.
    await page.locator('tr', { hasText: '会员系统同步' }).getByText('已关闭').waitFor()
    await remove.click()
    await said(program, '已删除')
    // A deletion whose answer was lost has taken place: the row disappears.
    await press(program, '删除客资进群')
    cloud.order({ do: 'lose', when: 'after', method: 'DELETE', path: `${API}/webhooks/<id>` })
    // A locator is looked up anew at each use, so `remove` finds the button in this second dialog,
    // too.
    await remove.click()
    await page.getByRole('alertdialog').waitFor({ state: 'detached' })
    expect(await page.locator('tr', { hasText: '客资进群' }).count()).toBe(0)
  },
)
