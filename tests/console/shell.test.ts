/*
 * Checks that the console keeps what the user has when something around it fails: typed text, the
 * open enterprise, the pages beside a broken one. Failures are made with `cloud.order`, which has
 * to be placed before the step that meets it. With `times: 'all'` an order lasts until its
 * `end()`; without it, the first request that fits uses it up. The last journey has no failure and
 * looks at the scroll position alone.
 */
import { expect } from 'vitest'
import { journey, patient } from '../support/journey-shared.ts'
import { button, press, said } from '../support/moves.ts'

const API = '/v1/private-customer'

journey('what is typed outlives a cloud that is away, and a refusal locks nobody out', patient, async ({ program }) => {
  const { page, cloud } = program
  await program.signIn()
  await page.getByRole('link', { name: 'AI客服' }).click()
  await press(program, '设置')
  await press(program, '对话规则')
  // Changes the page without leaving the field first: it saves on blur.
  const threshold = page.getByLabel('首次响应超时时间')
  // 601 comes back as 600: the number is brought down to the limit on its way to being saved.
  await threshold.fill('601')
  await press(program, '线索识别')
  await page.getByRole('heading', { name: '微信识别' }).waitFor()
  await press(program, '对话规则')
  await expect.poll(() => threshold.inputValue()).toBe('600')

  // Closing the window asks about a half-typed number. Saved, it would hold for the whole team.
  await threshold.fill('4')
  program.closeWindow()
  await expect.poll(async () => (await program.dialogs.log()).at(-1)).toMatchObject({ dialog: 'message' })
  // Asks the cloud and not the screen: the 600 of the first visit still stands, so the 4 was not
  // saved.
  const stored = await program.call('cloudRequest', { method: 'GET', path: `${API}/settings/conversation_rules` })
  expect(stored).toMatchObject({ data: { first_response_seconds: 600 } })

  await press(program, '线索识别')
  await page.getByRole('switch', { name: '排除固定短语' }).setChecked(true)
  await press(program, '添加一条固定短语')
  const phrase = page.getByLabel('输入固定短语')
  await phrase.fill('微信支付')
  const away = cloud.order({ do: 'answer', when: 'before', status: 503, times: 'all', path: `${API}/capabilities` })
  await page.getByText('客服工作台暂时无法连接').waitFor()
  // Hidden but not dropped: the same text has to be in the field after 重试.
  expect(await phrase.isVisible()).toBe(false)
  // Another screen asks first, also now.
  await page.getByRole('link', { name: '我的作品' }).click()
  await page.getByRole('dialog', { name: '有未保存的更改' }).getByRole('button', { name: '关闭' }).click()
  away.end()
  await press(program, '重试')
  await phrase.waitFor()
  expect(await phrase.inputValue()).toBe('微信支付')
  // Saving by the mouse applies it, as if nothing had happened.
  await expect.poll(() => phrase.evaluate(field => field === document.activeElement)).toBe(true)

  const own = await button(program, '切换企业').innerText()
  // The open enterprise carries （当前） and is filtered out. A locator is looked up anew at each use,
  // so it follows a switch; a click on it needs exactly one match.
  const other = page.getByRole('dialog').getByRole('button').filter({ hasNotText: '（当前）' })
  await press(program, '切换企业')
  await said(program, `${own}（当前）`)
  await other.click()
  // Refuses all: the enterprise that is open asks for itself now and then.
  const refusal = cloud.order({ do: 'answer', when: 'before', status: 403, times: 'all', path: `${API}/bootstrap` })
  await press(program, '不保存，继续')
  await button(program, '重试').waitFor()
  refusal.end()
  await press(program, '重试')
  // After the refusal the console is back at the enterprise that was open before, not stuck on the
  // one that refused.
  await expect.poll(() => button(program, '切换企业').innerText()).toBe(own)

  // The chosen enterprise is still open after a look at another screen.
  await press(program, '切换企业')
  // The name has to be read while the dialog still shows it.
  const chosen = await other.innerText()
  await other.click()
  await expect.poll(() => button(program, '切换企业').innerText()).toBe(chosen)
  await page.getByRole('link', { name: '我的作品' }).click()
  // Waits until the console has left the page; otherwise the check below could read the old
  // screen.
  await button(program, '切换企业').waitFor({ state: 'detached' })
  await page.getByRole('link', { name: 'AI客服' }).click()
  expect(await button(program, '切换企业').innerText()).toBe(chosen)
})

journey('a page that breaks leaves the rest of the console alone, and opens again', patient, async ({ program }) => {
  const { page, cloud } = program
  await program.signIn()
  await page.getByRole('link', { name: 'AI客服' }).click()
  await press(program, '设置')
  // The request succeeds but its body has no roles in it, so the page breaks on its data and not
  // on the connection.
  cloud.order({ do: 'answer', when: 'before', status: 200, body: {}, path: `${API}/roles` })
  await press(program, '角色权限')
  await said(program, '页面没有打开')
  await press(program, '客服排序与权重')
  await page.getByRole('heading', { name: '客服排序与权重' }).waitFor()
  // The first visit used up the order, so a new request would have opened the page. It is still
  // broken: coming back doesn't ask again, 重试 does.
  await press(program, '角色权限')
  await said(program, '页面没有打开')
  await press(program, '重试')
  await page.getByRole('navigation', { name: '角色列表' }).waitFor()
})

journey('each page of the console opens at its top', async ({ program }) => {
  const { page } = program
  await program.signIn()
  await page.setViewportSize({ width: 1000, height: 700 })
  await page.getByRole('link', { name: 'AI客服' }).click()
  await said(program, '累计运营')
  await press(program, '数据报表')
  await page.getByText('3分钟回复率').scrollIntoViewIfNeeded()
  const top = () => page.locator('.console-page').evaluate(({ scrollTop }) => scrollTop)
  // Without this, a page that had not scrolled at all would pass the check for 0 as well.
  expect(await top()).toBeGreaterThan(0)
  await press(program, '首页')
  await said(program, '累计运营')
  expect(await top()).toBe(0)
})
