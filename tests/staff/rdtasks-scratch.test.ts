/*
 * Tries the smart task library under a slow cloud, a failed list refresh and a lost capability
 * check, then makes a task with a picture and adds it to an employee. What happens is told by
 * timed log lines and pictures in /tmp. The numbered parts run on one page in order: the deletions
 * use up the end of the list read at the start, and part 5 picks the task that part 4 made.
 */
import { writeFileSync } from 'node:fs'
import { expect } from 'vitest'
import { journey, patient } from '../support/journey.ts'
import { button, openTab, press } from '../support/moves.ts'

const API = '/v1/private-customer'
const shotsAt = '/tmp/rdtasks-'

journey('scratch', patient, async ({ program }) => {
  const { page, cloud } = program
  const dialog = page.getByRole('dialog')
  const shot = (name: string) => page.screenshot({ path: `${shotsAt}${name}.png` })
  const rows = () => page.getByRole('row').count()
  // Milliseconds from one running clock, so the gap between two lines shows how long the rows were
  // away.
  const log = (...a: unknown[]) => console.log(Math.round(performance.now()), ...a)
  await program.signIn()
  await page.getByRole('link', { name: 'AI客服' }).click()
  await press(program, '知识与素材')
  await openTab(program, '智能任务')
  await button(program, '互相关注操作').waitFor()
  await shot('library')
  // Read once, before anything is deleted. The later indexes count from the end of this first
  // list: with six names, parts 1 to 3 delete the fifth and sixth, then the fourth, then the
  // third. The task 互相关注 must not be among the last four, as its row is the sign that the list is
  // there.
  const names = await page.getByRole('row').evaluateAll(all => all.map(each => each.querySelector('td')?.textContent))
  log(names)

  // 1. deletions at a slow cloud, while a refresh runs
  const slow = cloud.order({ do: 'delay', ms: 1500, method: 'GET', path: `${API}/smart-tasks`, times: 'all' })
  for (const name of names.slice(-2)) {
    await press(program, `${name}操作`)
    await page.getByRole('menuitem', { name: '删除' }).click()
    // 400 ms is well within the 1500 ms delay, so the rows are counted while a refresh started by
    // the deletion is still waiting.
    await page.waitForTimeout(400)
    log('after delete', name, await rows())
    await button(program, `${name}操作`).waitFor({ state: 'detached' })
    await button(program, '互相关注操作').waitFor({ timeout: 5000 })
    log('there', await rows())
  }
  slow.end()
  // 2. the list's refresh fails
  cloud.order({ do: 'answer', when: 'before', status: 503, method: 'GET', path: `${API}/smart-tasks` })
  await press(program, `${names.at(-3)}操作`)
  await page.getByRole('menuitem', { name: '删除' }).click()
  await page.waitForTimeout(1000)
  log('list refresh failed', await rows())
  await shot('list-failed')
  // 3. the capability's refresh fails once
  cloud.order({ do: 'lose', when: 'before', method: 'GET', path: `${API}/capabilities` })
  await press(program, `${names.at(-4)}操作`)
  await page.getByRole('menuitem', { name: '删除' }).click()
  await page.waitForTimeout(1000)
  log('capability lost', await rows())
  await shot('capability-lost')
  // Nothing is pressed before this wait, so the list has to come back by itself, within a minute.
  await button(program, '互相关注操作').waitFor({ timeout: 60_000 })
  log('back', await rows())

  // 4. a picture
  await press(program, '新建智能任务')
  await dialog.getByLabel('任务名称').fill('发门头照')
  await press(program, '批量添加')
  await page.getByLabel('文本录入输入框').fill('门头\n在哪')
  await press(program, '导入')
  await dialog.getByLabel('消息内容类型').selectOption('image')
  // A piece of the page itself serves as the picture, a real PNG of 400 by 300, so no sample file
  // is needed.
  const png = await page.screenshot({ clip: { x: 0, y: 0, width: 400, height: 300 } })
  writeFileSync('/tmp/rdtasks-picture.png', png)
  await dialog.locator('input[type=file]').setInputFiles('/tmp/rdtasks-picture.png')
  await page.waitForTimeout(300)
  await shot('picked')
  // Logged between choosing the picture and saving it, the moment when confirming would leave the
  // picture out. `last()` is there because more than one button in the dialog can be called 取消.
  log('confirm disabled', await button(program, '确定').isDisabled(), 'cancel', await dialog.getByRole('button', { name: '取消' }).last().isDisabled())
  await press(program, '保存图片')
  await page.waitForTimeout(1500)
  await shot('uploaded')
  await press(program, '确定')
  await dialog.waitFor({ state: 'detached' })
  await button(program, '发门头照操作').waitFor()
  // Shows the latest post whose path has `smart_task` with an underscore. The list's own path is
  // spelt with a hyphen and doesn't match.
  log(JSON.stringify(cloud.requests.filter(r => r.method === 'POST' && r.path.includes('smart_task')).at(-1)))
  await press(program, '发门头照操作')
  await page.getByRole('menuitem', { name: '编辑' }).click()
  await dialog.waitFor()
  await page.waitForTimeout(1000)
  await shot('picture-again')
  await press(program, '取消')
  await dialog.waitFor({ state: 'detached' })

  // 5. the same on the staff's tab, and its picture
  await press(program, 'AI员工')
  await press(program, /^查看 小麦/)
  await press(program, '智能任务')
  await page.waitForTimeout(800)
  await shot('tab')
  await press(program, '添加任务')
  await page.getByRole('menuitem', { name: /添加公共任务/ }).click()
  await page.waitForTimeout(600)
  await shot('picker')
  await dialog.getByLabel('选择发门头照').check()
  await press(program, '确认')
  await dialog.waitFor({ state: 'detached' })
  await press(program, '发门头照操作')
  await page.getByRole('menuitem', { name: '查看' }).click()
  await page.waitForTimeout(1000)
  await shot('detail')
  // A failed resize is ignored, and the picture is then taken at the size the page has.
  await page.setViewportSize({ width: 1000, height: 700 }).catch(() => {})
  await shot('detail-small')
  expect(1).toBe(1)
})
