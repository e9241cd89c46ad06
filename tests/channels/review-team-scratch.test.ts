/*
 * Takes pictures of the comments pages, with ordinary and with very long texts, and logs what
 * happens on the way. `step` wraps each piece of work and notes its duration and result; a failure
 * is logged with a screenshot and not thrown on, so the next step still runs. The steps share one
 * page and close their dialogs with Escape, because the next one starts from where they end.
 */
import { writeFileSync, appendFileSync } from 'node:fs'
import { journey, patient } from '../support/journey.ts'
import { press, said } from '../support/moves.ts'
import { takePictures } from '../tools/pictures.ts'

const out = '/tmp/review-team'
const log = (...all: unknown[]) => appendFileSync(`${out}/log.txt`, `${all.map(x => (typeof x === 'string' ? x : JSON.stringify(x))).join(' ')}\n`)

journey('look', { timeout: 600_000 }, async ({ program }) => {
  const { page, cloud } = program
  // Empties the log of an earlier run, since `log` only appends.
  writeFileSync(`${out}/log.txt`, '')
  page.setDefaultTimeout(15_000)
  page.on('pageerror', e => log('PAGEERROR', String(e)))
  page.on('console', m => m.type() === 'error' && log('CONSOLE', m.text()))
  await program.signIn()
  await page.getByRole('link', { name: 'AI客服' }).click()
  await page.getByText('小满面包房').first().waitFor()
  // Read by `api` at the time of each call. It is still empty for the bootstrap request, which
  // therefore goes out without a workspace, and is filled from that answer.
  let workspaceId = ''
  // A POST other than the bootstrap carries an idempotency key, a new one for each call unless the
  // caller passes its own to repeat a request.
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
  // Other characters than letters, digits and underscores are replaced in the screenshot's name: a
  // failure in "comments wx" is saved as fail-comments_wx.png.
  const step = async (name: string, work: () => Promise<unknown>) => {
    const begin = Date.now()
    try { const r = await work(); log('OK', name, `${Date.now() - begin}ms`, r === undefined ? '' : JSON.stringify(r)) }
    catch (e) { log('FAIL', name, String(e).slice(0, 600)); await page.screenshot({ path: `${out}/fail-${name.replace(/\W+/g, '_')}.png` }).catch(() => {}) }
  }
  // With a single character for `c` the phrase has 14 characters and is repeated five times, so
  // the result ends at 70 however large `n` is. Longer texts are made by repeating it:
  // `L(60).repeat(6)` has 360.
  const L = (n: number, c = '长') => `${c}江后浪推前浪一浪更比一浪高`.repeat(5).slice(0, n)

  await press(program, '设置')

  await step('comments', async () => { await press(program, '评论'); await page.getByRole('row').nth(1).waitFor(); await shot('comments')
    const start = page.getByLabel('评论开始日期'); await start.click(); const seen = []
    // Types the date part by part and notes the field's value after each. The notes are returned,
    // and so `step` writes them to the log.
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
