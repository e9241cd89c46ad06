/*
 * Covers the settings of a team: roles, members, handing over, closing, and the order and weight
 * of its people. Each journey signs in on its own and checks the effect of a change where a user
 * would notice it, such as in the main navigation after a change of role. Several let the cloud
 * hold, refuse or lose an answer, to prove that an operation is carried out once and that a
 * refused change is taken back.
 */
import { expect } from 'vitest'
import { openConsole, openSettings } from '../console/moves.ts'
import { journey, patient } from '../support/journey-shared.ts'
import { button, press, said } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'

const pagesOf = ({ page }: RunningProgram) => page.getByRole('navigation', { name: '客服主导航' }).getByRole('button')

journey('a new role decides what a new colleague finds after signing in', patient, async ({ program }) => {
  const { page } = program
  await program.signIn()
  await openSettings(program, '角色权限')
  await press(program, '添加角色')
  await page.getByPlaceholder('输入角色名称').fill('前台')
  await page.keyboard.press('Enter')
  await said(program, '保存成功')
  await page.getByRole('heading', { name: '前台' }).waitFor()
  await page.getByLabel('顾客指定信息').check()
  await button(program, '以下字段加密').click()
  await page.getByLabel('手机号', { exact: true }).check()
  await page.keyboard.press('Escape')
  // A look at the other choice doesn't show the phone numbers.
  await page.getByLabel('顾客所有信息').check()
  await page.getByLabel('顾客指定信息').check()
  // The button names the encrypted fields, so its text proves that 手机号 is still chosen after the
  // switch there and back.
  await button(program, '以下字段加密：手机号').waitFor()
  await page.getByRole('checkbox', { name: '顾客' }).check()

  // Leaving with unsaved changes asks for confirmation.
  await press(program, '客服列表')
  // Saves the role on the way out. The new colleague gets this role next, so its rights must have
  // been stored by then.
  await press(program, '保存后，继续')
  await press(program, '添加客服')
  const dialog = page.getByRole('dialog', { name: '添加客服' })
  await dialog.getByLabel('姓名 *').fill('小夏')
  // Entered with country code, blank and hyphen, while the sign-in below uses the bare
  // 13900005678. Both must lead to the same member.
  await dialog.getByLabel('手机号 *').fill('+86 139 0000-5678')
  await dialog.getByLabel('角色').selectOption('前台')
  await dialog.getByRole('button', { name: '添加' }).click()
  await said(program, '添加成功')
  await page.getByRole('row').filter({ hasText: '小夏' }).getByText('前台').waitFor()

  await program.signIn('13900005678')
  await openConsole(program)
  await page.getByText('小满面包房').first().waitFor()
  // Compares the whole list in its order, so an additional page such as 设置 would fail as well.
  expect(await pagesOf(program).allTextContents()).toEqual(['首页', '对话', '顾客', '产品介绍'])
})

journey('a team is handed over once, however long the cloud takes', patient, async ({ program }) => {
  const { page, cloud } = program
  await program.signIn()
  await openSettings(program, '团队信息')
  await press(program, '转让')
  const dialog = page.getByRole('dialog', { name: '转让团队' })
  const confirm = dialog.getByRole('button', { name: '确定' })
  await confirm.click()
  await said(program, '请选择接收管理员的成员')
  await dialog.getByLabel('新的超级管理员').selectOption('阿南')
  // Leaves the operation undecided, so the dialog offers a query and can't be cancelled. The next
  // order lets it fail, after which it can be confirmed again.
  cloud.order({ do: 'platform', as: 'hold', kind: 'team' })
  await confirm.click()
  const query = dialog.getByRole('button', { name: '查询原请求' })
  await query.waitFor()
  expect(await dialog.getByRole('button', { name: '取消' }).isDisabled()).toBe(true)
  cloud.order({ do: 'platform', as: 'fail', kind: 'team' })
  await query.click()
  await said(program, '操作失败')
  // The new permissions may close the page before the user can query the outcome.
  cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/private-customer/team/operations' })
  await confirm.click()
  await said(program, '转让成功，你的角色权限已变成「普通用户」')
  const sent = cloud.requests.filter(({ method, path }) => method === 'POST' && path.endsWith('/team/operations'))
  // Two requests with two keys: the handover that failed and the one that succeeded. Had the lost
  // answer led to another attempt, there would be a third.
  expect(new Set(sent.map(({ key }) => key)).size).toBe(2)
  expect(sent).toHaveLength(2)
  // The new role has no access to the settings.
  await expect.poll(() => pagesOf(program).allTextContents()).not.toContain('设置')
})

journey('a team is closed once though the answer is lost', patient, async ({ program }) => {
  const { page, cloud } = program
  await program.signIn()
  await openSettings(program, '团队信息')
  await press(program, '注销团队')
  cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/private-customer/team/operations' })
  await press(program, '确认注销')
  await press(program, '查询原请求')
  await page.getByRole('heading', { name: '团队已注销，无法再进入工作台' }).waitFor()

  await press(program, '切换企业')
  const others = page.getByRole('dialog', { name: '选择要切换的企业' }).getByRole('button')
  await others.first().waitFor()
  // The closed team is no longer on offer, which leaves exactly one other.
  expect(await others.allTextContents()).toEqual(['小满咖啡（筹备中）'])
  await page.keyboard.press('Escape')

  // The closed workspace can't be opened any more: every page shows the other one.
  await press(program, '对话')
  await expect.poll(() => button(program, '切换企业').textContent()).toBe('小满咖啡（筹备中）')
  // A new workspace already has a default role for colleagues.
  await press(program, '设置')
  await press(program, '客服列表')
  await press(program, '添加客服')
  const role = page.getByRole('dialog', { name: '添加客服' }).getByLabel('角色')
  expect(await role.locator('option:checked').textContent()).toBe('普通用户')
})

journey('a colleague’s change of a role is neither overwritten nor in the way', patient, async ({ program }) => {
  const { page, cloud } = program
  const menu = (name: string) => page.getByRole('checkbox', { name, exact: true })
  await program.signIn()
  await openSettings(program, '角色权限')
  await press(program, '数据运营')
  await menu('顾客').check()
  // Comes between the user's own change and the save, so the save starts from an outdated role.
  // The cloud must refuse it instead of overwriting the colleague's menus.
  cloud.order({ do: 'colleague', kind: 'role', record: '数据运营', data: { menus: ['team'] } })
  await press(program, '保存')
  await said(program, '内容已在别处更新，请重新打开后再修改')
  expect(await menu('顾客').isChecked()).toBe(true)

  await press(program, '店长')
  await press(program, '不保存，继续')
  await press(program, '数据运营')
  // Opened again, the role shows the colleague's menu. A change made on top of this version is
  // accepted.
  await expect.poll(() => menu('团队管理').isChecked()).toBe(true)
  await menu('公共素材').check()
  await press(program, '保存')
  await said(program, '保存成功')
})

journey('people are put into another order, and back where the cloud refuses it', patient, async ({ program }) => {
  const { page, cloud } = program
  await program.signIn()
  await openSettings(program, '客服排序与权重')
  // Skips the heading row and takes three members. The pattern strips the position number, which
  // changes with a move, and the one character behind it: "2甲乙丙" gives "乙丙".
  const names = async () =>
    (await page.getByRole('row').allTextContents()).slice(1, 4).map(text => text.replace(/^\d+./u, ''))
  // Row 0 is the heading, so this waits for the third member; read earlier, `before` could hold
  // fewer names.
  await page.getByRole('row').nth(3).waitFor()
  const before = await names()
  const drag = (from: number, to: number) => page.getByRole('row').nth(from).dragTo(page.getByRole('row').nth(to))
  await drag(3, 1)
  await said(program, '修改成功')
  // [A, B, C] has become [C, A, B].
  expect(await names()).toEqual([before[2], before[0], before[1]])

  const refused = cloud.order({
    do: 'answer',
    when: 'before',
    status: 409,
    method: 'PUT',
    path: '/v1/private-customer/team/assignment',
  })
  await drag(1, 3)
  // The order expected after the refusal equals the one before the drag, so the comparison could
  // succeed too early if the request had not been refused by then.
  await refused.met
  await expect.poll(names).toEqual([before[2], before[0], before[1]])
  await drag(1, 2)
  await expect.poll(names).toEqual([before[0], before[2], before[1]])
  // Three moves leave two bodies here, because the request refused beforehand is recorded without
  // one. The total of 4 further down counts it: three moves and one weight.
  const sent = () =>
    cloud.requests.flatMap(({ path, body }) => (path.endsWith('/team/assignment') && body ? [body] : []))
  // The dragged member is moved, not the neighbour. The table shows it before the cloud has heard of it.
  await expect.poll(sent).toMatchObject([{ position: 1 }, { position: 2 }])

  await page.getByRole('button', { name: '客服权重' }).click()
  const weights = page.getByLabel(/^权重 /)
  const weight = weights.first()
  await weight.fill('2000000')
  // A weight above 1,000,000 is cut to that limit while it is being typed, before the field is
  // left.
  expect(await weight.inputValue()).toBe('1000000')
  await weight.press('Tab')
  await expect.poll(() => cloud.requests.filter(({ path }) => path.endsWith('/team/assignment')).length).toBe(4)
  // Tab has moved the focus to the second weight, and storing the first must not take it away from
  // there.
  expect(await weights.nth(1).evaluate(field => field === document.activeElement)).toBe(true)
})
