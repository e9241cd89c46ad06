/*
 * Drives the copywriting screens against a simulated cloud that can lose, delay or hold its
 * answers. The journeys interrupt the writing by a lost answer, a kill, a change of user or a move
 * to another screen, and then look for the same text again. New copy passes through `takeNewCopy`,
 * which compares the offer with the editor. The charges counted by the cloud show that no text was
 * paid for twice. An order to the cloud has to be placed before the click whose request it
 * concerns.
 */
import { expect } from 'vitest'
import { hurriedJourney as journey } from '../support/journey-shared.ts'
import { button, openStep, press, said } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'

/**
 * Reads the page from the program at each call, so it still fits after a restart has replaced the
 * page.
 */
const editor = ({ page }: RunningProgram) => page.getByRole('textbox', { name: '文案内容' })

async function choose(program: RunningProgram, name: string) {
  await press(program, '更多文案操作')
  await program.page.getByRole('menuitem', { name }).click()
}

/**
 * Doesn't wait for the new copy: callers go on with `takeNewCopy`, or kill the program in between.
 */
async function askForRevision(program: RunningProgram, notes: string) {
  await press(program, '不满意，重新生成')
  await program.page.getByLabel('修改意见（选填）').fill(notes)
  await press(program, '重新生成')
}

/** Accepts the offered copy, and returns it once the editor shows it. */
async function takeNewCopy(program: RunningProgram) {
  // The region's whole text is compared with the editor's value below, so it must hold the copy
  // and nothing else.
  const offered = await program.page.getByRole('region', { name: '新文案' }).textContent()
  await press(program, '确认使用')
  await expect.poll(() => editor(program).inputValue()).toBe(offered)
  // A null would have failed the comparison above already; the fallback only satisfies the type.
  return offered ?? ''
}

journey('a topic with a hook becomes a copy that is revised, checked and taken to dubbing', async ({ program }) => {
  const { page, cloud } = program
  const values = { name: '小满面包房', background: '', description: '' }
  // Stored before any copy is ordered, since the first copy is expected to name the shop.
  await program.call('cloudRequest', { method: 'PUT', path: '/v1/my-context/categories/ip', body: { values } })
  await page.getByRole('button', { name: /数字人视频.*开始创作/ }).click()
  await page.getByRole('link', { name: '钩子创作' }).click()
  await page.getByLabel('这次想讲什么？').fill('我们的可颂用最好的黄油')
  // A topic alone isn't enough: the button stays disabled until a hook is chosen.
  expect(await page.getByRole('button', { name: '创作文案' }).isDisabled()).toBe(true)
  await press(program, '展开更多钩子')
  await page.getByRole('radio', { name: '对话切入' }).check()

  // The answer is lost, and fetched again after the same click.
  cloud.order({ do: 'lose', path: '/v1/text/generate', when: 'after' })
  await press(program, '创作文案')
  // The opening belongs to the hook, then come the topic and the stored name. The `s` flag lets
  // `.*` cross line breaks.
  expect(await editor(program).inputValue()).toMatch(/^“老板，.*我们的可颂用最好的黄油.*小满面包房/s)

  await askForRevision(program, '周末第二只半价')
  const revised = await takeNewCopy(program)
  expect(revised).toMatch(/最好的黄油.*周末第二只半价/s)

  // The check stays unanswered until `checking.end()`, so the attempt to leave surely finds it
  // running.
  const checking = cloud.order({ do: 'delay', path: '/v1/text/generate' })
  await choose(program, 'AI违禁检查')
  await page.getByRole('link', { name: '我的作品' }).click()
  await said(program, '请等待AI违禁检查完成')
  checking.end()
  await page.getByText('违禁词：最好').waitFor()
  // The report is paid for, and no slip closes it.
  await page.keyboard.press('Escape')
  // A click near the window's left edge is the other way to dismiss a dialog. The next press works
  // only if the report is still open.
  await page.mouse.click(5, 300)
  await press(program, '应用审查后的文案')
  await press(program, '确认使用')
  const script = page.getByRole('region', { name: '配音文案' }).getByRole('textbox')
  // With a string as pattern, `replace` changes the first match only: 用最好的黄油 becomes 用很好的黄油, and
  // all else must equal the revised copy.
  expect(await script.innerText()).toBe(revised.replace('最好', '很好'))
  // Two copies are the first one and its revision; the answer that was lost and fetched again adds
  // no third.
  expect(cloud.counts.chargesByKind).toEqual({ copy: 2, review: 1 })
})

journey('a revision outlives a kill and gets a variant, and the first words can be had again', async ({ program }) => {
  const { cloud } = program
  await openStep(program, '文案确认')
  const own = '今天的面包刚刚出炉。欢迎来店里尝尝。'
  await editor(program).fill(own)
  await askForRevision(program, '下午三点还有一炉')
  const first = await takeNewCopy(program)

  const writing = cloud.order({ do: 'hold-jobs', kind: 'copy', stage: 'writing' })
  await askForRevision(program, '周末第二只半价')
  // The first revision was charge 1. Waiting for charge 2 makes sure that the kill comes after the
  // cloud has accepted the second.
  await expect.poll(() => cloud.counts.chargesByKind.copy).toBe(2)
  await program.kill({ browser: true })
  await program.startAgain()
  // Taken only now, because the kill ended the browser that the earlier page belonged to.
  const { page } = program
  // Another text has to wait for it, unless the user gives it up.
  await openStep(program, '文案创作')
  await page.getByRole('link', { name: '我有想法' }).click()
  await page.getByLabel('写下你的想法，或粘贴文案').fill('今天有新口味')
  await press(program, 'AI 加工')
  await said(program, '上一条文案的结果尚待确认，请返回原操作继续查询')
  await press(program, '放弃原请求')
  // Declines to give the request up after all, so that it can still be queried below.
  await press(program, '保留')
  writing.end()
  await openStep(program, '文案确认')
  await press(program, '查询上次生成结果')
  // While the cloud is still writing, the query finds nothing and its button stays.
  const look = button(program, '查询结果')
  const offered = page.getByRole('region', { name: '新文案' })
  // Placed before the copy is accepted, since accepting it sends the text to the history.
  const saving = cloud.order({ do: 'delay', method: 'POST', path: '/v1/copy/history' })
  const lookAgain = async () => {
    // The button can vanish between the look and the click. The short timeout and the `catch` turn
    // that into one more round of the poll.
    if (await look.isVisible()) await look.click({ timeout: 5000 }).catch(() => {})
    return offered.isVisible()
  }
  await expect.poll(lookAgain).toBe(true)
  const second = await takeNewCopy(program)
  expect(second).toMatch(/下午三点还有一炉.*周末第二只半价/s)
  expect(cloud.counts.chargesByKind).toEqual({ copy: 2 })

  // The text is on its way into the history, and is waited for however often the dialog opens.
  await saving.met
  await choose(program, '历史文案')
  await press(program, '关闭弹窗')
  await choose(program, '历史文案')
  await page.getByText('加载中...').waitFor()
  saving.end()
  await page.getByText('共 3 条历史文案').waitFor()
  expect(await page.getByRole('radio').locator('.words').allTextContents()).toEqual([second, own, first])

  await page.getByRole('radio').first().click()
  // Lost before the cloud handles it, unlike the answer lost in the first journey. The second
  // press must therefore lead to the one fission that is charged.
  cloud.order({ do: 'lose', when: 'before', path: '/v1/copy/history/<id>/fission' })
  await press(program, '文案裂变')
  await said(program, '上次生成结果待确认')
  await press(program, '文案裂变')
  const variant = await takeNewCopy(program)
  expect(variant).toContain('下午三点还有一炉')
  expect([first, second]).not.toContain(variant)
  expect(cloud.counts.chargesByKind).toEqual({ copy: 2, fission: 1 })

  await choose(program, '历史文案')
  await page.getByText('共 4 条历史文案').waitFor()
  // Going by the order checked above, the last of the four is `first`; variant, second and own
  // remain.
  await page.getByRole('button', { name: /^删除/ }).last().click()
  await press(program, '删除')
  await page.getByRole('radio').first().waitFor()
  // `toMatchObject` also compares the length of arrays, so a fourth item would fail here.
  expect(await program.call('cloudRequest', { method: 'GET', path: '/v1/copy/history' })).toMatchObject({
    items: [{ content: variant }, { content: second }, { content: own }],
  })
  await page.getByRole('radio').last().click()
  await press(program, '使用这条文案')
  // A text from the history is offered like a new one and has to be confirmed, too.
  expect(await takeNewCopy(program)).toBe(own)
})

journey('a copy that is being written when another user signs in waits for its own, paid once', async ({ program }) => {
  const { page, cloud } = program
  await page.getByRole('button', { name: /数字人视频.*开始创作/ }).click()
  await page.getByRole('link', { name: '钩子创作' }).click()
  await page.getByLabel('这次想讲什么？').fill('我们的可颂用最好的黄油')
  await page.getByRole('radio').first().check()
  const writing = cloud.order({ do: 'delay', path: '/v1/text/generate' })
  await press(program, '创作文案')
  // Without this wait the user might change before the request has reached the cloud, and there
  // would be no paid copy to come back to.
  await writing.met

  await program.signIn('13800000002')
  writing.end()
  await openStep(program, '文案确认')
  expect(await editor(program).inputValue()).toBe('')
  // `allTextContents` doesn't wait: it looks at the toasts present now, after the other user's
  // answer was released.
  expect(await page.locator('.toast').allTextContents()).toEqual([])

  // Back to the first user, whose copy is found by a query instead of a second order.
  await program.signIn()
  await openStep(program, '文案创作')
  await page.getByRole('link', { name: '钩子创作' }).click()
  await press(program, '查询本次结果')
  await expect.poll(() => editor(program).inputValue()).toContain('我们的可颂用最好的黄油')
  expect(cloud.counts.chargesByKind).toEqual({ copy: 1 })
})

journey('a copy that came while the user was elsewhere is the next step, before another one', async ({ program }) => {
  const { page, cloud } = program
  await openStep(program, '文案创作')
  await page.getByRole('link', { name: '我有想法' }).click()
  await page.getByLabel('写下你的想法，或粘贴文案').fill('今天有新口味')
  const writing = cloud.order({ do: 'delay', path: '/v1/text/generate' })
  await press(program, 'AI 加工')
  await writing.met
  await page.getByRole('link', { name: '选择创作方式' }).click()
  writing.end()
  await said(program, '文案已生成，可返回创作页查看结果')
  await page.getByRole('link', { name: '我有想法' }).click()
  // The footer's main button, whatever its label. A locator is evaluated at each use, so the same
  // one serves again at the end.
  const nextStep = page.locator('.step-footer .button:not(.outline, .secondary)')
  await nextStep.click()
  await expect.poll(() => editor(program).inputValue()).toContain('今天有新口味')
  // Still one: the next step led to the copy that had arrived, and ordered none.
  expect(cloud.counts.chargesByKind).toEqual({ copy: 1 })

  // One that he waits for is offered at once, and moves no button below the question.
  await openStep(program, '文案创作')
  await page.getByRole('link', { name: '我有想法' }).click()
  await press(program, 'AI 加工')
  await button(program, '保留当前文案').waitFor()
  expect(await nextStep.textContent()).toBe('加工中…')
})
