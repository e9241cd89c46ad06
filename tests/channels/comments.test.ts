/*
 * Answers one comment by private message and then checks the paging of the comments table. The
 * draft has to survive clicks and attempts to leave, then a refused reply, unconfirmed answers and
 * a final query, with the same dialog carried from step to step. The requests recorded by the
 * cloud show at the end, by their keys, which attempts were one and the same request.
 */
import { expect } from 'vitest'
import { openConsole } from '../console/moves.ts'
import { journey, patient } from '../support/journey-shared.ts'
import { button, press, said } from '../support/moves.ts'

const API = '/v1/private-customer'

journey(
  'a comment is answered once though the receipt is lost, and its channel’s word is read later',
  patient,
  async ({ program }) => {
    const { page, cloud } = program
    await program.signIn()
    await openConsole(program)
    await press(program, '首页')
    cloud.order({
      do: 'customer',
      name: '小桃',
      account: '小红书',
      text: '周六还有位置吗？',
      below: '五岁小朋友的第一块饼干',
    })
    await press(program, '评论')
    const row = page.getByRole('row').filter({ hasText: '小桃' })
    await row.getByRole('button', { name: '回复', exact: true }).click()
    const dialog = page.getByRole('dialog', { name: '私信回复' })
    await dialog.getByLabel('回复内容').fill('有的，下午两点见！')
    // Neither a click outside nor Escape discards the text.
    await page.mouse.click(8, 300)
    await page.keyboard.press('Escape')
    expect(await dialog.getByLabel('回复内容').inputValue()).toBe('有的，下午两点见！')
    // Leaving by the mouse's back button asks; the usual Enter there sends nothing half-written.
    const question = page.getByRole('dialog', { name: '有未保存的更改' })
    // Filters anew at each call: no request while the reply is only a draft, and the attempts to
    // send it later on.
    const actions = () => cloud.requests.filter(({ path }) => path.endsWith('/actions'))
    await page.goBack()
    await question.waitFor()
    await page.keyboard.press('Enter')
    await said(program, '私信回复还没有发送')
    await page.keyboard.press('Escape')
    await question.waitFor({ state: 'detached' })
    expect(await dialog.getByLabel('回复内容').inputValue()).toBe('有的，下午两点见！')
    expect(actions()).toEqual([])
    // A reply that the platform refuses can be sent again unchanged.
    cloud.order({ do: 'platform', as: 'fail', kind: 'comment' })
    await dialog.getByRole('button', { name: '确定' }).click()
    await said(program, '渠道操作失败')
    const answered = { when: 'after', method: 'POST', path: `${API}/comments/<id>/actions` } as const
    cloud.order({ do: 'answer', status: 408, ...answered })
    await dialog.getByRole('button', { name: '确定' }).click()
    await dialog.getByText('提交回执未知，请查询原提交请求。').waitFor()
    // Escape must not close the dialog while the outcome is open, and 取消 is disabled as well,
    // because the query for the original request starts from here.
    await page.keyboard.press('Escape')
    expect(await dialog.getByRole('button', { name: '取消' }).isDisabled()).toBe(true)
    const lost = cloud.order({ do: 'lose', ...answered })
    await page.goBack()
    await question.getByRole('button', { name: '保存后，继续' }).click()
    await lost.met
    // The question can't be closed before the page knows that the answer is lost.
    await expect.poll(() => question.getByRole('button', { name: '保存后，继续' }).isEnabled()).toBe(true)
    await page.keyboard.press('Escape')
    await dialog.getByRole('button', { name: '查询原提交请求' }).click()
    await said(program, '已提交，等待渠道回执')
    // The first key belongs to the refused reply. Sending again after that is a new request with a
    // new key, while the attempts that follow repeat it under the same key. Keys such as [a, b, b,
    // b] leave a set of one once the first is taken off.
    const [turnedDown, ...answer] = actions().map(({ key }) => key)
    expect(answer).not.toContain(turnedDown)
    expect(new Set(answer).size).toBe(1)
    await row.getByText('已回复').waitFor()
    await button(program, '操作 小桃').click()
    await page.getByRole('menuitem', { name: '查询原请求' }).click()
    await said(program, '渠道操作已完成')

    await row.getByRole('button', { name: '小桃', exact: true }).click()
    await page.getByText('暂无可查看的聊天记录').waitFor()
    await page.keyboard.press('Escape')
    await page.getByLabel('每页显示').selectOption('50')
    await page.getByRole('tab', { name: '视频号' }).click()
    await page.getByText('评论区回复、私信回复').waitFor()
    // The page size chosen under one channel also holds under the next.
    expect(await page.getByLabel('每页显示').inputValue()).toBe('50')
    await page.getByRole('row').nth(1).getByRole('cell').nth(4).getByRole('button').click()
    await page.getByRole('dialog', { name: '客户详情' }).getByRole('list').first().waitFor()
    await page.keyboard.press('Escape')

    // Another page size leads to the first page, also back to the one whose second page was open.
    for (let i = 0; i < 17; i++)
      cloud.order({
        do: 'customer',
        name: `顾客${i}`,
        account: '小满的烤箱',
        text: '在哪里？',
        below: '一块黄油的旅行',
      })
    const rows = page.getByRole('table', { name: '评论' }).locator('tbody tr')
    const choose = (size: string) => page.getByLabel('每页显示').selectOption(size)
    await choose('20')
    await press(program, '下一页')
    // One row on the second page means 21 comments in all, 17 of them just added. When 20 per page
    // is chosen again, 20 rows prove that the first page is open; the second would show a single
    // row.
    await expect.poll(() => rows.count()).toBe(1)
    await choose('50')
    await choose('20')
    await expect.poll(() => rows.count()).toBe(20)
  },
)
