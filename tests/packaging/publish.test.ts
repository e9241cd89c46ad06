/*
 * Publishes one film to two accounts while answers get lost, and checks by the cloud's job counts
 * that no account gets the same content twice. It leads from the notice about an outdated film
 * through adding accounts and drafting texts to a first publish, its retry, and a second round
 * with sign-outs in between. The cloud keeps counting throughout, so the totals at the end cover
 * all rounds.
 */
import { expect } from 'vitest'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { button, generateFilm, goTo, makeTalkingVideo, press, said, script } from './moves.ts'

hurriedJourney('a publish whose answer was lost goes out once to each account', patient, async ({ program }) => {
  const { page, cloud } = program
  await makeTalkingVideo(program)
  await generateFilm(program)

  // A corrected offer isn't in the film: the user is told, and may publish it all the same.
  const former = page.getByText('视频说的还是修改前的文案。要用现在的文案，请重新配音并生成视频。')
  // Changes the text alone and generates nothing, which is what makes text and film differ.
  async function correct(copy: string) {
    await goTo(program, '配音合成')
    await page.getByRole('textbox', { name: '配音文案' }).fill(copy)
  }
  await correct(script.replace('半价', '八折'))
  await goTo(program, '特效包装')
  await former.waitFor()
  await goTo(program, '作品发布')
  expect(await button(program, '多平台发布').isEnabled()).toBe(true)
  await former.waitFor()
  // With the former text back, the film matches again and the notice has to go, although nothing
  // was generated anew.
  await correct(script)
  await goTo(program, '作品发布')
  await said(program, '请先在封面设计中填写标题与话题。')
  // count() doesn't wait; the hint awaited just before shows that the screen is there.
  expect(await former.count()).toBe(0)
  await press(program, '多平台发布')
  await said(program, '请先扫码添加发布账号。')

  // The first list after an account was added can't be read.
  cloud.order({ do: 'answer', when: 'before', method: 'GET', path: '/v1/social/accounts', status: 503 })
  for (const platform of ['抖音', '快手']) {
    // Holds the authorization at the scanning stage; otherwise it could be over before the code is
    // seen.
    const waiting = cloud.order({ do: 'hold-jobs', kind: 'social_authorization', stage: 'scanning' })
    await page.getByRole('combobox', { name: '平台' }).selectOption({ label: platform })
    await page.getByRole('textbox', { name: '账号备注' }).fill('小满面包房')
    await press(program, '扫码添加账号')
    await page.getByRole('img', { name: '平台授权二维码' }).waitFor()
    waiting.end()
    await page.getByRole('checkbox', { name: `${platform} · 小满面包房（备注）` }).check()
  }

  await press(program, 'AI 生成四平台草稿')
  await button(program, '重新生成未编辑内容').waitFor()
  const title = page.getByRole('textbox', { name: /^标题/ })
  expect(await title.inputValue()).toContain('面包刚刚出炉')
  // This title later identifies the published job in the list of results.
  await title.fill('第二只半价')
  program.closeWindow()
  // Closing the window only brings up a question: the program has to go on running for the steps
  // that follow.
  await expect.poll(async () => (await program.dialogs.log()).at(-1)).toMatchObject({ dialog: 'message' })
  // A double click only opens the question.
  await button(program, '核对并发布当前成片').dblclick()
  await said(program, '将向 抖音 · 小满面包房、快手 · 小满面包房 发布当前成片，请核对以下内容。')
  // The cloud has accepted the publish by the time the answer is lost, so a retry has to count as
  // the same request or there would be four jobs in place of two.
  cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/social/publishes' })
  await press(program, '确认发布')
  await said(program, '上次发布结果尚待确认，请核对后重试同一请求。')

  // The pending request is still there after leaving the screen.
  await page.keyboard.press('Escape')
  await goTo(program, '特效包装')
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
  // The log still holds the earlier question, so only entries beyond this length show that the
  // pending publish asks again.
  const asked = (await program.dialogs.log()).length
  program.closeWindow()
  await expect.poll(async () => (await program.dialogs.log()).slice(asked)).toMatchObject([{ dialog: 'message' }])
  await goTo(program, '作品发布')
  await press(program, '多平台发布')
  await press(program, '核对并重试上次发布')
  await press(program, '重试同一发布请求')
  const jobs = page.getByRole('region', { name: '发布任务' }).getByRole('listitem')
  // Refreshes on each poll, as the results may still be changing.
  const results = async () => {
    await press(program, '刷新结果')
    return jobs.allInnerTexts()
  }
  // The s flag lets a pattern run across the line breaks within a list item.
  await expect
    .poll(results)
    .toEqual([expect.stringMatching(/^快手.*平台结果待核实/s), expect.stringMatching(/^抖音 · 第二只半价.*成功/s)])

  // A second try for the account that has failed doesn't publish to the other one again.
  const accounts = page.getByRole('region', { name: '发布账号' }).getByRole('checkbox')
  // A finished publish leaves no account ticked, so going on takes a fresh choice. Ticking both
  // sends the same content to the same accounts, which is refused as a whole.
  expect(await accounts.and(page.locator(':checked')).count()).toBe(0)
  for (const account of await accounts.all()) await account.check()
  await press(program, '核对并发布当前成片')
  await press(program, '确认发布')
  await said(
    program,
    '同样的内容已提交给这些账号，没有再次发布。请只选择没有成功的账号；仍未发布时，再修改标题或摘要。',
  )
  // Two accounts make two jobs: neither the retry nor the attempt with both accounts has added
  // one.
  expect(cloud.counts.jobsByKind).toMatchObject({ social_publish: 2 })

  // After a sign-out the same user finds his drafts and the pending publish; another user in between doesn't.
  async function returnAs(phone?: string) {
    await program.call('logout')
    await program.signIn(phone)
    await goTo(program, '作品发布')
  }
  // Another title makes this new content, which both accounts may get.
  await title.fill('明天见')
  for (const account of await accounts.all()) await account.check()
  await returnAs()
  await press(program, '多平台发布')
  // The ticks set just before the sign-out are back, so the choice of accounts is kept along with
  // the drafts.
  await expect.poll(() => accounts.and(page.locator(':checked')).count()).toBe(2)
  await press(program, '核对并发布当前成片')
  cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/social/publishes' })
  await press(program, '确认发布')
  await said(program, '上次发布结果尚待确认，请核对后重试同一请求。')
  await returnAs('13900000002')
  expect(await button(program, '多平台发布').isDisabled()).toBe(true)
  await returnAs()
  await press(program, '多平台发布')
  await press(program, '核对并重试上次发布')
  await press(program, '重试同一发布请求')
  await jobs.filter({ hasText: '抖音 · 明天见' }).waitFor()
  // One authorization for each account, one drafting of texts, and two titles for two accounts
  // each, which makes four publishes. The lost answers have added nothing.
  expect(cloud.counts.jobsByKind).toMatchObject({ social_authorization: 2, social_metadata: 1, social_publish: 4 })
})
