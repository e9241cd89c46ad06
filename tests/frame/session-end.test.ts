/*
 * Ends the session while something is being typed, saved or made, and checks what each user finds
 * at the next sign-in. The pattern repeats: `expireSession`, perhaps a sign-in as the other
 * account, which must see nothing, and then the first user, who gets his text back or a button to
 * copy it. Orders given to the cloud hold or lose an answer, so that the session ends at an exact
 * point of a request.
 */
import { expect } from 'vitest'
import { openConsole, openSettings } from '../console/moves.ts'
import { openPosters, poster, pressPoster } from '../posters/moves.ts'
import { hurriedJourney, journey, patient } from '../support/journey-shared.ts'
import { button, chooseInMenu, expireSession, goTo, press, said } from '../support/moves.ts'

journey('what is being typed when the session ends comes back to its user alone', patient, async ({ program }) => {
  const { page, cloud } = program
  const other = '13900000002'
  async function staysOpen() {
    // Only dialogs logged after this count are judged. One message must appear, as the kept text
    // still stands in the way of closing.
    const asked = (await program.dialogs.log()).length
    program.closeWindow()
    await expect.poll(async () => (await program.dialogs.log()).slice(asked)).toMatchObject([{ dialog: 'message' }])
  }
  await program.signIn()
  await chooseInMenu(page, '我的资料')
  const name = page.getByLabel('IP 名称')
  await name.fill('小满面包房')
  await expireSession(program)
  await staysOpen()
  await program.signIn(other)
  await expect.poll(() => name.inputValue()).toBe('')
  await program.signIn()
  await expect.poll(() => name.inputValue()).toBe('小满面包房')
  await press(program, '保存')
  await said(program, '已保存')

  await openConsole(program)
  await press(program, 'AI员工')
  await press(program, /^查看 小麦/)
  await page.getByRole('textbox', { name: '开场白' }).fill('今天的吐司刚出炉')
  const saving = cloud.order({ do: 'delay', method: 'PUT', path: '/v1/private-customer/*' })
  await press(program, '保存')
  // The change has reached the cloud but its answer is held back, so after the expiry the program
  // can't know whether it was saved.
  await saving.met
  await expireSession(program)
  saving.end()
  const copy = button(program, '复制已写内容')
  await program.signIn(other)
  await press(program, '对话')
  expect(await copy.count()).toBe(0)
  await program.signIn()
  await said(program, '提交结果未确认，请先核对列表')
  await copy.click()
  await said(program, '已复制')

  await openSettings(program, '企微群发任务')
  await press(program, '新增任务')
  await page.getByLabel('任务名称').fill('周六新品')
  await expireSession(program)
  await staysOpen()
  await program.signIn()
  await said(program, '登录中断时，有内容还没有保存')
  await press(program, 'AI员工')
  await press(program, '新增')
  await press(program, '教育培训')
  await press(program, '职业技能')
  for (const _ of [1, 2]) await press(program, '下一步')
  await expireSession(program)
  await program.signIn()
  await copy.click()
  await said(program, '已复制')
  await openSettings(program, '企微群发任务')
  await press(program, '新增任务')
  await page.getByLabel('任务名称').press('ControlOrMeta+V')
  // The clipboard holds what both interrupted forms contained, in the order they were lost: the
  // task's name from the first expiry, the chosen skill from the second.
  expect(await page.getByLabel('任务名称').inputValue()).toMatch(/^周六新品.*职业技能/)
  expect(await copy.count()).toBe(0)
})

hurriedJourney('a poster waits for its own user, who is asked before he leaves it', patient, async ({ program }) => {
  const { page, cloud, dialogs } = program
  const name = poster(program).getByLabel('店铺或商品名')
  const picture = poster(program).locator('svg image').first()
  await openPosters(program, 'moments')
  await name.fill('禾田烘焙')
  await expireSession(program)
  // A key pressed after the session has ended must not reach the poster: the name is expected back
  // without the `x`.
  await page.keyboard.type('x')
  await program.signIn()
  await expect.poll(() => name.inputValue()).toBe('禾田烘焙')

  cloud.order({ do: 'lose', method: 'POST', path: '/v1/posters/plans', when: 'after' })
  const lookup = cloud.order({ do: 'delay', path: '/v1/posters/plans/by-key/<key>' })
  await pressPoster(program, '生成 1 张海报')
  // The answer to the plan was lost, so the program looks it up by its key, and the session ends
  // during that lookup.
  await lookup.met
  await expireSession(program)
  lookup.end()
  await program.signIn()
  await poster(program).getByText('登录中断过，海报还没有提交，请再次点击生成。').waitFor()
  expect(cloud.counts.chargesByKind).toEqual({})

  // What is being made is there at the next sign-in.
  const making = cloud.order({ do: 'hold-jobs', kind: 'poster', stage: 'generating' })
  await pressPoster(program, '生成 1 张海报')
  await expect.poll(() => cloud.counts.jobsByKind.poster).toBe(1)
  await expireSession(program)
  making.end()
  await program.signIn()
  await picture.waitFor({ state: 'attached' })
  // Two presses of the button have led to one charge, as the first ended before a poster was
  // submitted.
  expect(cloud.counts.chargesByKind).toEqual({ poster: 1 })

  await goTo(program, '商品视频')
  await chooseInMenu(page, '退出登录')
  await said(program, '海报里有未保存的内容')
  await press(program, '取消')
  await dialogs.hold()
  await program.call('close')
  await expect.poll(async () => (await dialogs.log()).at(-1)).toMatchObject({ dialog: 'message' })
  await dialogs.answer('message', '留在此页')
  await said(program, '请先下载或清空“海报获客”里的内容')
  await openPosters(program, 'moments', 'adjust')
  await picture.waitFor({ state: 'attached' })

  await expireSession(program)
  await program.signIn('13900000002')
  await openPosters(program, 'moments')
  await expect.poll(() => name.inputValue()).toBe('')
  // Exactly one frame may be left, so the last user's isn't kept beside the new one.
  expect(await page.locator('iframe').count()).toBe(1)
})
