/*
 * Takes a mass message and an automatic plan from the empty form to a row in the list. In both
 * journeys the answer to the saving request fails to confirm it, the page asks for the original
 * request again, and the row is then looked up by name, which fails if it exists twice. The first
 * journey also follows the number of recipients: it is counted, raised by one new customer, named
 * in the confirmation and found again in the finished task.
 */
import { join } from 'node:path'
import { expect } from 'vitest'
import type { MassAudience } from '#common/channels/outreach.ts'
import { beginMassMessage, openSettings } from '../console/moves.ts'
import { journey, patient } from '../support/journey-shared.ts'
import { button, goTo, press, said } from '../support/moves.ts'
import { samples } from '../support/program.ts'

const API = '/v1/private-customer'
const ESTIMATE = `${API}/outreach/estimate`

journey(
  'a text and a picture go to the customers of one tag, once, and to as many as were counted',
  patient,
  async ({ program }) => {
    const { page, cloud } = program
    await program.signIn()
    await beginMassMessage(program, '周六新品')
    await press(program, '添加条件')
    await press(program, '请选择标签')
    await page.getByRole('dialog', { name: '请选择标签' }).getByRole('checkbox').first().check()
    await page.keyboard.press('Escape')
    // Holds the estimate back until `end` is called, which leaves time to look at the page during
    // the counting.
    const counting = cloud.order({ do: 'delay', method: 'POST', path: ESTIMATE })
    await press(program, '更新预计人数')
    await counting.met
    // Nothing is being sent: the button doesn't say "保存中...".
    expect(await button(program, '保存').isDisabled()).toBe(true)
    counting.end()
    const count = page.locator('.counts dd').last()
    // Waits for digits alone, so that `Number` doesn't read a text shown before the estimate has
    // arrived.
    await expect.poll(() => count.textContent()).toMatch(/^\d+$/)
    const counted = Number(await count.textContent())
    expect(counted).toBeGreaterThan(0)
    // The id of the checked tag is taken from the body of the page's own estimate request, so the
    // new customer gets exactly the tag that the message is meant for.
    const { body } = cloud.requests.find(({ path }) => path === ESTIMATE) ?? {}
    const tag_ids = (body as MassAudience).conditions[0]?.value
    cloud.order({ do: 'customer', name: '小可', text: '在吗', account: 'wecom' })
    cloud.order({ do: 'colleague', kind: 'customer', record: '小可', data: { tag_ids } })
    // If 5 were counted, the confirmation must name 6. This shows that the number is asked for
    // again before sending and not taken from the earlier count.
    const sendable = counted + 1

    await press(program, '添加内容')
    await page.getByRole('menuitem', { name: '文本内容' }).click()
    await page.getByPlaceholder('请输入群发文本内容').fill('周六上桂花吐司，要给您留一条吗？')
    await press(program, '添加内容')
    await page.getByRole('menuitem', { name: '图片/视频' }).click()
    // The wait begins before the click. If it began afterwards, the event could already have
    // passed.
    const choosing = page.waitForEvent('filechooser')
    await press(program, '选择图片或视频')
    await (await choosing).setFiles(join(samples, 'photo.jpg'))
    // A chosen file is not stored yet, so the message can't be saved until the upload is settled.
    expect(await button(program, '保存').isDisabled()).toBe(true)
    await goTo(program, '海报获客')
    const leaving = page.getByRole('dialog', { name: '有未保存的更改' })
    await leaving.getByText('素材还没有保存').waitFor()
    await leaving.getByRole('button', { name: '关闭' }).click()
    await said(program, '素材还没有保存')
    cloud.order({ do: 'lose', when: 'after', method: 'POST', path: `${API}/outreach/media` })
    await press(program, '保存素材')
    await press(program, '查询原上传结果')
    await page.getByRole('button', { name: '移除素材1' }).waitFor()

    const saving = { when: 'after', method: 'POST', path: `${API}/records/mass_send` } as const
    const stored = () => cloud.requests.filter(({ method, path }) => method === 'POST' && path === saving.path)
    await press(program, '保存')
    const question = page.getByRole('alertdialog')
    await question.getByText(`将立即发送给所选的 ${sendable} 位顾客，发出后不能撤回`).waitFor()
    await question.getByRole('button', { name: '取消' }).click()
    // Leaving by the menu with 保存后，继续 must lead to the same confirmation as the save button.
    // Cancelling there sends nothing either, as the count of 0 shows.
    await press(program, '企微群发任务')
    await page.getByRole('dialog').getByRole('button', { name: '保存后，继续' }).click()
    await question.getByRole('button', { name: '取消' }).click()
    await page.getByRole('dialog').getByRole('button', { name: '关闭' }).click()
    expect(stored()).toHaveLength(0)

    cloud.order({ do: 'answer', status: 408, ...saving })
    // Without an estimate the question can't name a number and speaks of all matching customers
    // instead.
    cloud.order({ do: 'lose', when: 'before', method: 'POST', path: ESTIMATE })
    await press(program, '保存')
    await question.getByText('将立即发送给所有符合条件的顾客，发出后不能撤回').waitFor()
    await question.getByRole('button', { name: '发送' }).click()
    await said(program, '保存结果待确认，请保留原请求查询。')
    expect(await page.getByPlaceholder('请输入群发文本内容').isDisabled()).toBe(true)
    cloud.order({ do: 'lose', ...saving })
    await press(program, '查询原保存请求')
    await press(program, '继续查询')
    // Waits for the second request before asking once more, so that the next click is a new query
    // after the lost answer.
    await expect.poll(() => stored().length).toBe(2)
    await press(program, '查询原保存请求')
    await press(program, '继续查询')
    await said(program, '任务已提交，等待渠道回执')
    const task = page.getByRole('row').filter({ hasText: '周六新品' })
    // Fails if the task exists twice.
    await task.waitFor()
    // Each round of the poll queries the state through the row's menu and then reads the row, so
    // the polling itself brings the result onto the page.
    await expect
      .poll(async () => {
        await task.getByRole('button', { name: '操作 周六新品' }).click()
        await page.getByRole('menuitem', { name: '查询原请求与状态' }).click()
        return task.textContent()
      })
      .toContain('已完成')
    expect(await task.textContent()).toContain(`${sendable} / 失败`)
    await task.getByRole('button', { name: '操作 周六新品' }).click()
    await page.getByRole('menuitem', { name: '详情', exact: true }).click()
    await page.getByRole('dialog', { name: '周六新品' }).getByAltText('photo.jpg').waitFor()
  },
)

journey('a plan is made once though its answer came too late, and closed', patient, async ({ program }) => {
  const { page, cloud } = program
  await program.signIn()
  await openSettings(program, '自动触达')
  await press(program, '新建计划')
  const dialog = page.getByRole('dialog', { name: '新建计划' })
  const confirm = dialog.getByRole('button', { name: '确定' })
  // An empty form is not sent: the page names the first input it needs and keeps the dialog open.
  await confirm.click()
  await said(program, '请输入计划名称')
  await dialog.getByLabel('名称', { exact: true }).fill('直播提问')
  await dialog.getByRole('button', { name: '直播' }).click()
  await dialog.getByLabel('渠道账号').selectOption({ index: 1 })
  await press(program, '使用推荐话术')
  // Enter by habit must not throw the plan away: not even while its dialog is open below the question.
  await page.goBack()
  // The focus has to be on the button that keeps the changes, since Enter presses the focused one.
  // Escape then leads back to the dialog with its inputs.
  await expect.poll(() => page.locator(':focus').textContent()).toBe('保存后，继续')
  await page.keyboard.press('Escape')
  // The cloud creates the plan, but the page receives a 408 and has to treat the outcome as open
  // until it has asked again.
  cloud.order({ do: 'answer', when: 'after', status: 408, method: 'POST', path: `${API}/records/auto_reach` })
  await confirm.click()
  await press(program, '创建')
  await said(program, '提交结果待确认，请查询原保存请求。')
  await press(program, '查询原保存请求')
  await press(program, '继续查询')
  await said(program, '计划已提交，等待渠道回执')
  const plan = page.getByRole('row').filter({ hasText: '直播提问' })
  // Fails if the plan exists twice.
  await plan.waitFor()

  // Another plan, not the one just made, is closed here.
  await button(program, '操作 可颂视频的评论').click()
  await page.getByRole('menuitem', { name: '关闭' }).click()
  await page.getByRole('row').filter({ hasText: '可颂视频的评论' }).getByText('已关闭').waitFor()
})
