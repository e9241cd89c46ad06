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

  await step('unknown save', async () => {
    await press(program, '客服排序与权重'); await page.getByRole('row').nth(1).waitFor()
    cloud.order({ do: 'lose', when: 'after', method: 'PUT', path: '/v1/private-customer/team/assignment' })
    const off = cloud.order({ do: 'answer', when: 'before', status: 503, times: 'all', method: 'GET', path: '/v1/private-customer/team/settings' } as never) as any
    await page.getByRole('row').nth(3).dragTo(page.getByRole('row').nth(1))
    await page.getByText('保存结果尚未确认。').waitFor(); await shot('unknown')
    const names = (await page.getByRole('row').allTextContents()).slice(1, 4)
    await press(program, '查询当前配置'); await page.waitForTimeout(500); const still = await page.getByText('保存结果尚未确认。').count()
    off.end(); await press(program, '查询当前配置'); await page.getByText('保存结果尚未确认。').waitFor({ state: 'detached' })
    return [names, still, (await page.getByRole('row').allTextContents()).slice(1, 4)] })
  await step('role owner', async () => { await press(program, '角色权限'); await page.getByRole('heading', { name: '超级管理员' }).waitFor(); await shot('role-owner') })
  await step('dialogs unclear', async () => { await press(program, '客服列表'); await press(program, '添加分组')
    cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/private-customer/team/groups' })
    await page.getByLabel('分组名称').fill('早班'); await page.keyboard.press('Enter'); await page.getByText('回执未确认，请重试原添加请求。').waitFor(); await page.keyboard.press('Escape'); await shot('group-unclear')
    await page.getByRole('dialog').getByRole('button', { name: '添加' }).click(); await said(program, '添加成功'); return page.getByText('早班', { exact: true }).count() })
  await step('comments', async () => { await press(program, '评论'); await page.getByRole('row').nth(1).waitFor(); await shot('comments')
    const start = page.getByLabel('评论开始日期'); await start.click(); const seen = []
    for (let i = 0; i < 3; i++) await page.keyboard.press('ArrowLeft'); await page.keyboard.type('2025'); seen.push(await start.inputValue()); await page.keyboard.press('ArrowRight'); await page.keyboard.type('0102'); seen.push(await start.inputValue())
    await press(program, '搜索'); await page.waitForTimeout(800); seen.push(String(await page.getByRole('row').count())); return seen })
  await step('comments wx', async () => { await page.getByRole('tab', { name: '视频号' }).click(); await page.getByRole('row').nth(1).waitFor(); await shot('comments-wx')
    await page.getByRole('button', { name: /^操作 / }).first().click(); await shot('comments-menu'); await page.keyboard.press('Escape')
    await page.getByRole('row').nth(1).getByRole('cell').nth(4).getByRole('button').click(); await page.getByRole('heading', { name: '聊天记录' }).waitFor(); await shot('commenter'); await page.keyboard.press('Escape') })
  await step('comments long', async () => {
    cloud.order({ do: 'customer', name: L(40, '顾'), account: 'wx_video', text: L(60).repeat(6), below: L(60) })
    cloud.order({ do: 'customer', name: L(40, '顾'), account: 'xiaohongshu', text: L(60).repeat(6), below: L(60) })
    await page.getByText(L(40, '顾')).first().waitFor(); await shot('comments-wx-long')
    await page.getByRole('tab', { name: '小红书' }).click(); await page.getByText(L(40, '顾')).first().waitFor(); await shot('comments-long')
    await page.getByRole('button', { name: '回复', exact: true }).first().click(); await shot('answer'); await page.keyboard.press('Escape')
    await page.getByRole('button', { name: '查看' }).first().click(); await shot('comment-detail'); await page.keyboard.press('Escape') })

})
