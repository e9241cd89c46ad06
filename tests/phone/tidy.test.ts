/*
 * Drives one conversation from the phone through rename, pin, the smart search switch and removal.
 * Each change is made on the home page and then checked where it takes effect: in the helper's
 * page, in a later conversation or after a restart. The steps build on each other, because the row
 * is looked up by its new name from the rename on.
 */
import { expect } from 'vitest'
import { openHelper } from '../helper/moves.ts'
import { journey, patient } from '../support/journey-shared.ts'
import { isOnline, openPhone } from './phone.ts'

journey('conversations that the phone has put in order stay so', patient, async ({ program }) => {
  await program.signIn()
  await isOnline(program)
  const phone = await openPhone(program)
  const { page, press, home, shown } = phone
  const row = (name: string) => page.getByRole('link', { name })
  // Takes the conversation's id out of the link's address; it is undefined if the link carries
  // none.
  const idOf = async (name: string) => /morvia_session=(.+)/.exec((await row(name).getAttribute('href')) ?? '')?.[1]
  const search = page.getByRole('switch', { name: '智能搜索' })
  /** Asks in the helper's page, and waits for the complete answer. */
  async function ask(text: string, answer: RegExp) {
    await page.getByLabel('消息').fill(text)
    await press('发送')
    // Only the last answer counts: an earlier one may have the same words.
    const last = page.locator('.markdown').last()
    await expect.poll(() => last.innerText()).toMatch(answer)
    await page.getByRole('button', { name: '停止' }).waitFor({ state: 'detached' })
  }

  try {
    await phone.signIn()
    await phone.send('草莓的最新行情')
    await shown(/查到这些/)
    await page.getByRole('button', { name: '停止' }).waitFor({ state: 'detached' })

    await home()
    await press('管理“草莓的最新行情”')
    await page.getByLabel('名称').fill('草莓进货')
    await press('重命名')
    await row('草莓进货').waitFor()
    await press('置顶')
    await page.getByLabel('已置顶').waitFor()
    await search.tap()
    await expect.poll(() => search.isChecked()).toBe(false)
    // Read now, because the list no longer has this link after the removal.
    const first = await idOf('草莓进货')
    await row('草莓进货').tap()
    await ask('车厘子的最新行情', /此对话已关闭智能搜索/)

    await home()
    await press('管理“草莓进货”')
    await expect.poll(() => search.isEnabled()).toBe(true)
    await search.tap()
    await expect.poll(() => search.isChecked()).toBe(true)
    await row('草莓进货').tap()
    // The earlier refusal stays in the conversation: the switch only affects what is asked
    // afterwards.
    await page
      .getByText(/此对话已关闭智能搜索/)
      .last()
      .waitFor()
    await ask('蓝莓的最新行情', /查到这些/)

    await home()
    await press('管理“草莓进货”')
    await press('从列表移除')
    await press(/^移除$/)
    await row('草莓进货').waitFor({ state: 'detached' })
    await phone.send('写一条端午朋友圈')
    await page.getByLabel('消息').waitFor()
    const second = new URL(page.url()).searchParams.get('morvia_session')
    expect(second).not.toBe(first)
    await page.getByText('写一条端午朋友圈').last().waitFor()

    await program.restart()
    await isOnline(program)
    await home()
    // Waiting for the surviving row first makes sure the list has loaded; otherwise the count of 0
    // below could come from a list that is still empty.
    await row('写一条端午朋友圈').waitFor()
    expect(await row('草莓进货').count()).toBe(0)
    const { page: helper } = await openHelper(program)
    await helper.getByRole('navigation', { name: '对话' }).getByText('写一条端午朋友圈').waitFor()
    expect(await helper.getByText('草莓进货').count()).toBe(0)
  } finally {
    await phone.close()
  }
})
