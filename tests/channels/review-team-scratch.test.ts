import { writeFileSync, appendFileSync } from 'node:fs'
import { journey, patient } from '../support/journey.ts'
import { press, said } from '../support/moves.ts'
import { takePictures } from '../tools/pictures.ts'

const out = '/tmp/review-team'
const log = (...all: unknown[]) => appendFileSync(`${out}/log.txt`, `${all.map(x => (typeof x === 'string' ? x : JSON.stringify(x))).join(' ')}\n`)

journey('look', { timeout: 600_000 }, async ({ program }) => {
  const { page, cloud } = program
  writeFileSync(`${out}/log.txt`, '')
  page.setDefaultTimeout(15_000)
  page.on('pageerror', e => log('PAGEERROR', String(e)))
  page.on('console', m => m.type() === 'error' && log('CONSOLE', m.text()))
  await program.signIn()
  await page.getByRole('link', { name: 'AI客服' }).click()
  await page.getByText('小满面包房').first().waitFor()
  let workspaceId = ''
  const api = async (method: string, path: string, body?: unknown, key = crypto.randomUUID()): Promise<any> =>
    program.call('privateCustomerRequest', {
      method, path: `/v1/private-customer${path}`, ...(workspaceId && { workspaceId }), ...(body !== undefined && { body }),
      ...(method === 'POST' && path !== '/bootstrap' && { idempotencyKey: key }),
    } as never)
  workspaceId = ((await api('POST', '/bootstrap')) as any).workspace.id
  const shot = async (name: string) =>
    takePictures(program, undefined, (picture, width, faults) => {
      writeFileSync(`${out}/${name}-${width}.png`, picture)
      if (faults.length) log(name, String(width), ...faults)
    })
  const step = async (name: string, work: () => Promise<unknown>) => {
    const begin = Date.now()
    try { const r = await work(); log('OK', name, `${Date.now() - begin}ms`, r === undefined ? '' : JSON.stringify(r)) }
    catch (e) { log('FAIL', name, String(e).slice(0, 600)); await page.screenshot({ path: `${out}/fail-${name.replace(/\W+/g, '_')}.png` }).catch(() => {}) }
  }
  const L = (n: number, c = '长') => `${c}江后浪推前浪一浪更比一浪高`.repeat(5).slice(0, n)

  await press(program, '设置')
  await step('members sample', async () => { await press(program, '客服列表'); await page.getByRole('row').nth(1).waitFor(); await shot('members') })
  await step('team sample', async () => { await press(program, '团队信息'); await page.getByText('基本信息').waitFor(); })
  await step('assign sample', async () => { await press(program, '客服排序与权重'); await page.getByRole('row').nth(1).waitFor(); 
    await press(program, '客服权重'); })
  await step('handle drag adjacent', async () => {
    await press(program, '客服排序')
    const rows = page.getByRole('row')
    const before = await rows.allTextContents()
    await page.getByRole('button', { name: /^拖拽排序/ }).nth(0).dragTo(rows.nth(2))
    await said(program, '修改成功')
    const sent = cloud.requests.filter(({ path }) => path.endsWith('/team/assignment')).at(-1)
    return { before: before.slice(1, 4), after: (await rows.allTextContents()).slice(1, 4), sent }
  })
  await step('weights typing', async () => {
    await press(program, '客服权重')
    const w = page.getByLabel(/^权重 /).first()
    const seen = []
    await w.click(); await page.keyboard.press('Control+A'); await page.keyboard.press('Delete'); seen.push(await w.inputValue())
    await page.keyboard.type('5'); seen.push(await w.inputValue())
    await page.keyboard.press('Control+A'); await page.keyboard.type('-3'); seen.push(await w.inputValue())
    await page.keyboard.press('Control+A'); await page.keyboard.type('12.5'); seen.push(await w.inputValue())
    await page.keyboard.press('Control+A'); await page.keyboard.type('100'); seen.push(await w.inputValue())
    const count = cloud.requests.filter(({ path }) => path.endsWith('/team/assignment')).length
    await page.keyboard.press('Tab'); await page.waitForTimeout(500)
    seen.push(String(cloud.requests.filter(({ path }) => path.endsWith('/team/assignment')).length - count))
    return seen
  })
  await step('roles sample', async () => { await press(program, '角色权限'); await page.getByRole('heading', { name: '超级管理员' }).waitFor(); await shot('role-owner')
    return page.locator('.role-fields :is(input,button)').evaluateAll(all => all.filter(e => !e.matches(':disabled')).map(e => e.outerHTML.slice(0, 100))) })

  // long everything
  await step('fill', async () => {
    await api('PUT', '/team/settings', { revision: ((await api('GET', '/team/settings')) as any).revision, name: L(30) })
    const role = await api('POST', '/roles', { name: L(50), data: { conversation: { mode: 'specified', group_ids: ['a'.repeat(32)], channel_ids: ['b'.repeat(32)] }, customer: { mode: 'specified' }, field_mode: 'specified', hidden_fields: ['tel', 'phone', 'weixin'], comments: { xiaohongshu: { mode: 'specified', channel_ids: [] }, wx_video: { mode: 'all' } }, menus: ['comments_wx_video'] } })
    const group = await api('POST', '/team/groups', { name: L(50, '组') })
    log('made', role, group)
    await api('POST', '/team/members', { name: L(50, '客'), nickname: L(50, '昵'), role_id: role.id, group_id: group.id, phone: '13900001111' })
    for (let i = 0; i < 142; i++) { const r = await api('POST', '/team/members', { name: `客服${i + 1}号`, nickname: '', role_id: role.id, group_id: '', phone: `1390000${2000 + i}` }); if (r.cloudError) { log(r); break } }
  })
  await step('roles long', async () => { await press(program, L(50)); await page.getByRole('heading', { name: L(50) }).waitFor(); await shot('role-long')
    await page.getByLabel('菜单权限').scrollIntoViewIfNeeded(); await shot('role-long-end') })
  await step('hidden fields normalised', async () => {
    const picker = page.getByRole('button', { name: /^以下字段加密/ }); const text = await picker.textContent()
    await picker.click(); await page.getByRole('checkbox', { name: '微信', exact: true }).click(); await page.keyboard.press('Escape')
    await press(program, '保存'); await said(program, '保存成功')
    const sent = ((await api('GET', '/roles')) as any).items.at(-1).data.hidden_fields
    return { text, sent } })
  await step('members 150', async () => { await press(program, '客服列表'); await page.getByText(/共1\d\d条记录/).waitFor(); await shot('members-150')
    await press(program, '下一页'); await page.getByRole('button', { name: '下一页' }).scrollIntoViewIfNeeded(); await page.waitForTimeout(500); await shot('members-150-2'); return page.getByRole('row').count() })
  await step('member dialog', async () => {
    await page.getByRole('button', { name: /^全部客服/ }).click(); await press(program, '添加客服')
    const dialog = page.getByRole('dialog', { name: '添加客服' })
    await dialog.getByLabel('姓名 *').fill('重复')
    await dialog.getByLabel('手机号 *').fill('139-0000 1111')
    await shot('member-dialog')
    await dialog.getByRole('button', { name: '添加' }).click()
    await said(program, '该手机号已经是团队成员')
    await dialog.getByLabel('手机号 *').fill('12900001112')
    const off = await dialog.getByRole('button', { name: '添加' }).isDisabled()
    await dialog.getByLabel('手机号 *').fill('13900001112')
    await dialog.getByRole('button', { name: '添加' }).click()
    await said(program, '添加成功'); return off })
  await step('team long', async () => { await press(program, '团队信息'); await page.getByText('基本信息').waitFor(); await shot('team-long'); await press(program, '转让'); await page.keyboard.press('Escape') })
  await step('assign 150', async () => { await press(program, '客服排序与权重'); await page.getByRole('row').nth(100).waitFor(); await shot('assign-150'); await press(program, '客服权重'); await shot('weights-150') })
  await step('comments', async () => { await press(program, '评论'); await page.getByRole('row').nth(1).waitFor(); await shot('comments')
    const start = page.getByLabel('评论开始日期'); await start.click(); const seen = []
    for (let i = 0; i < 3; i++) await page.keyboard.press('ArrowLeft'); await page.keyboard.type('2025'); seen.push(await start.inputValue()); await page.keyboard.press('ArrowRight'); await page.keyboard.type('0102'); seen.push(await start.inputValue())
    await press(program, '搜索'); await page.waitForTimeout(800); seen.push(String(await page.getByRole('row').count())); return seen })
  await step('comments wx', async () => { await page.getByRole('tab', { name: '视频号' }).click(); await page.getByRole('row').nth(1).waitFor(); await shot('comments-wx')
    await page.getByRole('button', { name: /^操作 / }).first().click(); await shot('comments-menu'); await page.keyboard.press('Escape')
    await page.getByRole('row').nth(1).getByRole('cell').nth(4).getByRole('button').click(); await page.getByText('聊天记录').waitFor(); await shot('commenter'); await page.keyboard.press('Escape') })
  await step('comments long', async () => {
    cloud.order({ do: 'customer', name: L(40, '顾'), account: 'wx_video', text: L(60).repeat(6), below: L(60) })
    cloud.order({ do: 'customer', name: L(40, '顾'), account: 'xiaohongshu', text: L(60).repeat(6), below: L(60) })
    await page.getByText(L(40, '顾')).first().waitFor(); await shot('comments-wx-long')
    await page.getByRole('tab', { name: '小红书' }).click(); await page.getByText(L(40, '顾')).first().waitFor(); await shot('comments-long')
    await page.getByRole('button', { name: '回复', exact: true }).first().click(); await shot('answer'); await page.keyboard.press('Escape')
    await page.getByRole('button', { name: '查看' }).first().click(); await shot('comment-detail'); await page.keyboard.press('Escape') })
  await step('colleague', async () => {
    const saved = workspaceId
    await program.signIn('13900001111'); await page.getByRole('link', { name: 'AI客服' }).click(); await press(program, '评论'); await page.getByRole('row').nth(1).waitFor(); await shot('colleague-comments')
    await page.getByRole('row').nth(1).getByRole('cell').nth(4).getByRole('button').click(); await page.getByText('当前权限无法查看顾客资料。').waitFor(); await shot('colleague-commenter'); await page.keyboard.press('Escape')
    workspaceId = saved
    return [await api('GET', '/comments/resources/xiaohongshu'), await api('GET', '/team/members?offset=0&limit=100')] })
  await step('role conflict', async () => {
    await program.signIn(); await page.getByRole('link', { name: 'AI客服' }).click(); await press(program, '设置'); await press(program, '角色权限'); await press(program, '数据运营')
    await page.getByRole('checkbox', { name: '顾客', exact: true }).check()
    cloud.order({ do: 'colleague', kind: 'role', record: '数据运营', data: { menus: ['reports', 'team'] } })
    await page.waitForTimeout(5000)
    await press(program, '保存'); await page.getByText(/已在别处更新/).first().waitFor()
    await press(program, '店长'); await press(program, '不保存，继续'); await press(program, '数据运营')
    return [await page.getByRole('checkbox', { name: '团队管理' }).isChecked(), await page.getByRole('checkbox', { name: '顾客', exact: true }).isChecked()] })
  await step('role lost', async () => {
    await page.getByRole('checkbox', { name: '公共素材' }).check()
    cloud.order({ do: 'lose', when: 'after', method: 'PUT', path: '/v1/private-customer/roles/<id>' })
    await press(program, '保存'); await page.getByRole('button', { name: '查询原保存结果' }).waitFor(); 
    await press(program, '查询原保存结果'); await page.getByText(/已在别处更新/).last().waitFor(); await page.waitForTimeout(4000)
    await page.getByRole('checkbox', { name: '开放能力' }).check(); await press(program, '保存'); await said(program, '保存成功') })
  await step('close lost', async () => {
    await press(program, '团队信息'); await press(program, '注销团队')
    cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/private-customer/team/operations' })
    const d = page.getByRole('dialog', { name: '注销团队' }); await shot('close-dialog'); await d.getByRole('button', { name: '确认注销' }).click()
    await d.getByRole('button', { name: '查询原请求' }).waitFor(); await page.waitForTimeout(5000); await shot('close-unclear')
    await d.getByRole('button', { name: '查询原请求' }).click()
    await page.getByRole('heading', { name: '团队已注销，无法再进入工作台' }).waitFor(); await shot('closed')
    await press(program, '对话'); await page.waitForTimeout(2000); await shot('closed-chat')
    await page.getByRole('link', { name: '数字人视频' }).first().click().catch(() => {}); await page.waitForTimeout(500)
    await page.getByRole('link', { name: 'AI客服' }).click(); await page.waitForTimeout(4000); await shot('closed-again') })
})
