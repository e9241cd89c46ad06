/*
 * Lets a colleague change records while the same ones are open on the screen. Changes to different
 * fields are both kept; where the same field was changed, the user can copy the words, reopen the
 * record and paste them. The second journey does this with settings, which are saved under a
 * version number, and with a list that shrinks while it's scrolled to its end.
 */
import { expect } from 'vitest'
import type { ConversationSetting, Exclusions, Thresholds } from '#common/console/conversations.ts'
import { journey, patient } from '../support/journey-shared.ts'
import { button, press, said } from '../support/moves.ts'
import { openConsole, openSettings } from './moves.ts'

journey(
  'two people change the same texts: both stand, or the words can be taken along',
  patient,
  async ({ program }) => {
    const { page, cloud } = program
    await program.signIn()
    await openConsole(program)
    await press(program, 'AI员工')
    await press(program, /^查看 小麦/)
    const opening = page.getByRole('textbox', { name: '开场白' })
    const change = (data: Record<string, unknown>) =>
      cloud.order({ do: 'colleague', kind: 'staff', record: '小麦', data })
    await opening.fill('今天的吐司刚出炉')
    // The colleague changes other fields than the one being edited, so the save goes through, and
    // the switch that was turned off shows up beside the user's opening.
    change({ company: '同事写的公司', enabled: false })
    await press(program, '保存')
    await said(program, '已保存')
    expect(await opening.inputValue()).toBe('今天的吐司刚出炉')
    await page.getByRole('switch', { name: '接待', checked: false }).waitFor()

    await opening.fill('我写的开场白')
    // The same field this time: the save doesn't settle it, and the user's words are taken along
    // by the clipboard while the colleague's text stays until the next save.
    change({ opening: '同事写的开场白' })
    await press(program, '保存')
    await press(program, '复制已写内容')
    await said(program, '已复制')
    await press(program, '返回员工列表')
    await page.getByRole('dialog').getByRole('button', { name: '不保存，继续' }).click()
    await press(program, /^查看 小麦/)
    await expect.poll(() => opening.inputValue()).toBe('同事写的开场白')
    await opening.press('ControlOrMeta+a')
    await opening.press('ControlOrMeta+v')
    expect(await opening.inputValue()).toBe('我写的开场白')
    await press(program, '保存')
    await button(program, '返回员工列表').click()

    await openSettings(program, '快捷回复')
    await press(program, '生日蛋糕价格操作')
    await page.getByRole('menuitem', { name: '编辑' }).click()
    const text = page.getByLabel('文本消息内容').first()
    await text.fill('周一休息，周二照常')
    // The title and the text are different fields, so both changes stand. From here on the entry
    // is found under its new title.
    cloud.order({ do: 'colleague', kind: 'quick_reply', record: '生日蛋糕价格', rename: '同事取的标题' })
    await press(program, '确定')
    await said(program, '保存成功')
    await press(program, '同事取的标题操作')
    await page.getByRole('menuitem', { name: '编辑' }).click()
    expect(await text.inputValue()).toBe('周一休息，周二照常')
  },
)

journey('a colleague changes settings that are open here', patient, async ({ program }) => {
  const { page, cloud } = program
  await program.signIn()
  await openSettings(program, '对话规则')
  const threshold = page.getByLabel('首次响应超时时间')
  const root = '/v1/private-customer/settings'
  const read = <Data>(section: string) =>
    program.call('privateCustomerRequest', { method: 'GET', path: `${root}/${section}` }) as Promise<
      ConversationSetting<Data>
    >
  async function change<Data>(section: string, part: Partial<Data>) {
    // The version is read right before the write, so that this change counts as built on the
    // current state. `part` replaces single fields and the others go back as they were read.
    const { version, data } = await read<Data>(section)
    const body = { expected_version: version, data: { ...data, ...part } }
    await program.call('privateCustomerRequest', { method: 'PUT', path: `${root}/${section}`, body })
  }

  // Something was typed: it stays, can't be saved, and gives way to the colleague's version.
  await threshold.fill('60')
  await change<Thresholds>('conversation_rules', { first_response_seconds: 90 })
  const reads = () => cloud.requests.filter(({ method, path }) => method === 'GET' && path.endsWith('rules')).length
  // Opening the screen and `change` each read the rules. A third read is the screen asking again,
  // so the colleague's version has arrived before the field is left.
  await expect.poll(reads).toBeGreaterThan(2)
  await threshold.press('Tab')
  await said(program, '内容已在别处更新，请重新打开后再修改')
  await press(program, '对话规则')
  await press(program, '不保存，继续')
  await expect.poll(() => threshold.inputValue()).toBe('90')
  await threshold.fill('75')
  // Leaving the field is what saves it; there is no button to press.
  await threshold.press('Tab')
  await said(program, '保存成功')
  expect((await read<Thresholds>('conversation_rules')).data.first_response_seconds).toBe(75)

  // A list that was scrolled to its end becomes much shorter.
  await press(program, '线索识别')
  await page.getByRole('heading', { name: '微信识别' }).waitFor()
  await change<Exclusions>('clue_identify', { text_list: Array.from({ length: 100 }, (_, at) => `短语${at}`) })
  const table = page.getByRole('table').locator('..')
  await said(program, '短语0')
  await table.evaluate(element => element.scrollTo(0, element.scrollHeight))
  await said(program, '短语99')
  // Not awaited here, because the observer has to be watching before the list gets shorter, and
  // waiting for it now would block the change that it waits for.
  const rowsAfterChange = table.evaluate(
    element =>
      new Promise(resolve => {
        // "短语9" is also part of 短语90 to 短语99, the rows in view at the end of the list. Once none
        // is left, the cells are counted at two a row: four cells for the two new phrases give 2,
        // while a table left blank by its old scroll position would give 0.
        const look = () =>
          element.textContent?.includes('短语9') || resolve(element.querySelectorAll('tbody td').length / 2)
        new MutationObserver(look).observe(element, { childList: true, subtree: true })
      }),
  )
  await change<Exclusions>('clue_identify', { text_list: ['微信支付', '微信群'] })
  expect(await rowsAfterChange).toBe(2)
})
