/*
 * Drives the page of connected accounts through connecting, cards, revoking and remarks, mostly
 * with something going wrong on the way. Orders to the local cloud lose an answer, hold the
 * platform back or let a colleague change a record, and each is given before the step that meets
 * it. The journeys then check what the page says and, where a repeated or unwanted request
 * matters, what the cloud has received.
 */
import { join } from 'node:path'
import { expect } from 'vitest'
import { openSettings } from '../console/moves.ts'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { button, press, said } from '../support/moves.ts'
import { type RunningProgram, samples } from '../support/program.ts'

const API = '/v1/private-customer'

/**
 * Waiting for the count means that the list has loaded before a journey opens an account's menu.
 */
async function openAccounts(program: RunningProgram) {
  await openSettings(program, '新媒体平台')
  await said(program, '已接入 7 个账号')
}
async function choose({ page }: RunningProgram, account: string, entry: string) {
  await page.getByRole('button', { name: `账号操作 ${account}` }).click()
  await page.getByRole('menuitem', { name: entry }).click()
}

hurriedJourney(
  'an account is connected on the platform’s own page, and a card whose answer is lost is made once',
  patient,
  async ({ program }) => {
    const { page, cloud, dialogs } = program
    await openAccounts(program)
    await press(program, '新增授权')
    await press(program, '授权接入 →')
    await said(program, '等待扫码或授权')
    const query = button(program, '查询授权结果')
    const count = page.getByText('已接入 8 个账号')
    // The result may take several queries, so each try presses the button if it is there and then
    // looks for the eighth account. isVisible doesn't wait, so a missing button just leads to the
    // next try.
    await expect
      .poll(async () => {
        if (await query.isVisible()) await query.click()
        return count.isVisible()
      })
      .toBe(true)
    const opened = (await dialogs.log()).filter(entry => 'opened' in entry)
    // Comparing the whole list also fails if a second page was opened.
    expect(opened).toEqual([{ opened: expect.stringContaining('https://open.douyin.com/') }])

    await page.getByRole('region', { name: '新媒体平台' }).getByRole('button', { name: '新媒体平台' }).click()
    await choose(program, '抖音 · 小满 2', '管理卡片')
    await said(program, '暂无卡片数据')
    await press(program, '添加卡片')
    const form = page.getByRole('dialog', { name: '新建' })
    await form.getByLabel('引导语*').fill('您想了解什么？')
    await form.getByLabel('问题1*').fill('生日蛋糕')
    // A look at the other type costs nothing.
    const type = form.getByLabel('卡片类型*')
    // The first type is remembered rather than named, so the form returns to where it began. The
    // question typed before must still be there.
    const chosen = await type.inputValue()
    await type.selectOption('留资卡片')
    await form.getByLabel('手机号').check()
    await type.selectOption(chosen)
    expect(await form.getByLabel('问题1*').inputValue()).toBe('生日蛋糕')
    // Lost 'after' means that the cloud has done the work and only the answer is missing. Sending
    // the card again could make a second one, so the page has to ask about the first request.
    cloud.order({ do: 'lose', when: 'after', method: 'POST', path: `${API}/channels/<id>/card-operations` })
    await form.getByRole('button', { name: '完成' }).click()
    await said(program, '操作结果尚未确认，请查询原请求。')
    // While the outcome is open the form is locked, so its text can't drift from the request being
    // asked about.
    expect(await form.getByLabel('引导语*').isDisabled()).toBe(true)
    // The card is in the list though the first reading after the save is lost.
    cloud.order({ do: 'lose', when: 'before', method: 'GET', path: `${API}/channels/<id>/cards` })
    await form.getByRole('button', { name: '查询操作结果' }).click()
    await page.locator('.toast', { hasText: '卡片已更新' }).waitFor()
    await form.waitFor({ state: 'detached' })
    const cards = page.getByRole('table', { name: '抖音卡片' }).locator('tbody tr')
    await cards.getByText('您想了解什么？').waitFor()
    // A single row shows that asking for the result didn't create the card again.
    expect(await cards.count()).toBe(1)

    // Confirms the deletion but waits for no outcome, because one call below is refused and the
    // other is held up.
    const remove = async (card: string) => {
      await page.getByRole('button', { name: `操作卡片 ${card}` }).click()
      await page.getByRole('menuitem', { name: '删除' }).click()
      await page.getByRole('dialog').getByRole('button', { name: '删除' }).click()
    }
    // A colleague has changed the card: the deletion is refused, and the new version is shown first.
    cloud.order({ do: 'colleague', kind: 'card', record: '您想了解什么？', rename: '想订蛋糕吗？' })
    // The page still shows the old name, so the card is sought under it. The next deletion uses
    // the new one.
    await remove('您想了解什么？')
    await said(program, '内容已在别处更新，请重新打开后再修改')
    await page.getByRole('dialog').getByRole('button', { name: '取消' }).click()

    // An operation that was pending when the page was left blocks the next ones until it is queried.
    const held = cloud.order({ do: 'platform', as: 'hold' })
    await remove('想订蛋糕吗？')
    await said(program, '平台正在处理，请稍后查询。')
    await page.getByRole('dialog').getByRole('button', { name: '取消' }).click()
    // Cancelling closed the dialog but not the pending deletion, so no other card can be added
    // yet.
    expect(await page.getByRole('button', { name: '添加卡片' }).isDisabled()).toBe(true)
    // The platform has to be released before the query, which then finds the deletion done and the
    // list empty.
    held.end()
    await press(program, '查询操作结果')
    await said(program, '暂无卡片数据')
    expect(await page.getByRole('button', { name: '添加卡片' }).isEnabled()).toBe(true)
  },
)

hurriedJourney('a card whose picture is only picked can be left, but not saved', patient, async ({ program }) => {
  const { page, cloud } = program
  await openAccounts(program)
  await choose(program, '抖音 · 小满面包房', '管理卡片')
  await press(program, '添加卡片')
  const form = page.getByRole('dialog', { name: '新建' })
  await form.getByLabel('卡片类型*').selectOption('留资卡片')
  await form.getByLabel('引导语*').fill('留个电话，店长回您')
  await form.getByLabel('手机号').check()
  // The wait starts before the click that opens the file chooser, or the event could pass
  // unnoticed.
  const choosing = page.waitForEvent('filechooser')
  await form.getByRole('button', { name: '选择图片' }).click()
  await (await choosing).setFiles(join(samples, 'photo.jpg'))
  await form.getByText('图片还没有保存').waitFor()
  expect(await form.getByRole('button', { name: '完成' }).isDisabled()).toBe(true)

  await page.keyboard.press('Escape')
  const question = page.getByRole('dialog', { name: '有未保存的更改' })
  // Saving is tried first: it is refused with a message and the question stays open, so leaving
  // without saving can still be chosen.
  await question.getByRole('button', { name: '保存后，继续' }).click()
  await page.locator('.toast', { hasText: '图片还没有保存' }).waitFor()
  await question.getByRole('button', { name: '不保存，继续' }).click()
  await form.waitFor({ state: 'detached' })
  // Checked last, so it covers the refused save as well as the way out.
  expect(cloud.requests.some(({ method, path }) => method === 'POST' && path.includes('card-operations'))).toBe(false)
})

hurriedJourney(
  'a lost revocation is asked about under its own key, from a page that was opened anew',
  patient,
  async ({ program }) => {
    const { page, cloud } = program
    await openAccounts(program)
    // Two orders work together: the platform's outcome is unknown and the answer to the request is
    // lost as well, so the page is left in doubt.
    cloud.order({ do: 'platform', as: 'unknown' })
    cloud.order({ do: 'lose', when: 'after', method: 'POST', path: `${API}/channels/<id>/revocations` })
    await choose(program, '抖音 · 小满面包房', '取消授权')
    const dialog = page.getByRole('dialog', { name: '取消授权' })
    await dialog.getByRole('button', { name: '取消授权' }).click()
    await said(program, '撤销结果尚未确认，请查询原请求')
    await dialog.getByRole('button', { name: '取消' }).click()
    // Going to another section and back opens the page anew. The doubt about the revocation has to
    // survive that.
    await press(program, '对话规则')
    await press(program, '新媒体平台')
    await said(program, '撤销结果尚未确认')
    await choose(program, '抖音 · 小满面包房', '取消授权')
    await dialog.getByRole('button', { name: '查询撤销结果' }).click()
    await said(program, '授权已取消。')
    await dialog.getByRole('button', { name: '关闭', exact: true }).first().click()
    await said(program, '授权失效')
    // A request without a key of its own carries it in the path, as the part before the last:
    // '/revocations/k1/query' gives 'k1'.
    const keys = cloud.requests.flatMap(({ method, path, key }) =>
      method === 'POST' && path.includes('/revocations') ? (key ?? path.split('/').at(-2)) : [],
    )
    // Two requests with one key between them: the revocation and the question about it. A second
    // key would mean a new revocation.
    expect(new Set(keys).size).toBe(1)
    expect(keys).toHaveLength(2)
  },
)

hurriedJourney('a remark that a colleague writes meanwhile is not overwritten unseen', async ({ program }) => {
  const { page, cloud } = program
  const account = '抖音 · 小满面包房'
  await openAccounts(program)
  // The dialog opens before the colleague writes, so it rests on the older version.
  await choose(program, account, '编辑备注')
  // The page polls for changes from now on.
  await expect.poll(() => cloud.requests.some(({ path }) => path.endsWith('/events?after=0'))).toBe(true)
  cloud.order({ do: 'colleague', kind: 'channel', record: account, data: { remark: '城西店' } })
  // The new remark is on the page by now, yet saving from the open dialog must be refused.
  await said(program, '城西店')
  const dialog = page.getByRole('dialog', { name: '编辑备注' })
  await dialog.getByLabel('备注').fill('总店')
  await dialog.getByRole('button', { name: '保存' }).click()
  await said(program, '内容已在别处更新，请重新打开后再修改')
  await dialog.getByRole('button', { name: '取消' }).click()
  await choose(program, account, '编辑备注')
  // The reopened dialog starts from the colleague's text. The refused '总店' is gone.
  expect(await dialog.getByLabel('备注').inputValue()).toBe('城西店')
})
