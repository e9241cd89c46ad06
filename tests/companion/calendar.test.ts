/*
 * Drives the content calendar through a running program: topics are typed by hand, taken from a
 * library copy, generated by the mentor, filtered, and edited while the mentor changes them.
 * Actions go through the screen, and results are checked there, through `mentorAgent` reads, or in
 * the list of cloud requests. Within a journey the steps build on each other and share one
 * signed-in account, so their order matters.
 */
import { readdirSync } from 'node:fs'
import { expect } from 'vitest'
import { createCompanionStore } from '#main/helper/host/plugins/ip-mentor/store.ts'
import { accountHome, ownerKey } from '#main/helper/runtime.ts'
import { hurriedJourney as journey, patient } from '../support/journey-shared.ts'
import { button, goTo, press, said } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'
import { fillCalendar, topicOn } from './full-calendar.ts'

/**
 * Setting the hash changes the route without loading the page anew. The wait for a month heading
 * such as "2025年3月" keeps callers from pressing buttons of the screen they just left.
 */
const openCalendar = async ({ page }: RunningProgram) => {
  await page.evaluate(() => location.assign('#/ip-companion/calendar'))
  await page.getByRole('heading', { name: /^\d{4}年\d+月/ }).waitFor()
}
/**
 * Without `exact` a name also matches as a part of a longer one, so a title that begins another
 * title would find two buttons and the click would be refused.
 */
const topic = ({ page }: RunningProgram, title: string) =>
  page.getByRole('button', { name: `查看选题：${title}`, exact: true })

/**
 * The folder belongs to whoever is signed in at the moment of the call, so it has to be asked for
 * before a logout.
 */
const homeOf = async (program: RunningProgram) => accountHome(program.userData, ownerKey(await program.owner()))

journey('a copy of the library becomes a topic, a copy of its own, and a published one', async ({ program }) => {
  const { page } = program
  await openCalendar(program)
  await press(program, '手动添加')
  // Saving without a title is refused with a message, and the form stays open: the next steps fill
  // in the same form.
  await press(program, '保存到日历')
  await said(program, '请填写选题标题')
  await page.getByLabel('选题标题').fill('第一炉面包几点出炉')
  await page.getByRole('checkbox', { name: '创作类型：探店视频' }).check()
  await press(program, '保存到日历')
  await topic(program, '第一炉面包几点出炉').waitFor()

  await goTo(program, '数字人视频')
  await page.getByRole('link', { name: '爆款参考' }).click()
  await press(program, '设置我的行业')
  await page.getByRole('dialog').getByRole('button', { name: '烘焙' }).click()
  await press(program, '保存行业')
  await page.getByRole('button', { name: /^01/ }).click()
  const dialog = page.getByRole('dialog', { name: '复刻爆款文案' })
  // Read before the copy goes to the calendar. The comparison with 参考原文 further down shows that
  // the text came through the topic into the rewriting screen unchanged.
  const original = await dialog.locator('.spoken-copy').innerText()
  await press(program, '加入日历')
  const title = await page.getByLabel('选题标题').inputValue()
  await page.getByRole('checkbox', { name: '创作类型：文案创作' }).check()
  await press(program, '保存到日历')
  await button(program, '已加入日历').waitFor()

  await openCalendar(program)
  await topic(program, title).click()
  await press(program, '文案创作：去生成')
  await press(program, '仿写')
  expect(await page.getByLabel('参考原文').inputValue()).toBe(original)
  await press(program, '开始创作')
  await page.getByRole('textbox', { name: '文案内容' }).waitFor()

  await openCalendar(program)
  await topic(program, title).click()
  // The button read 去生成 before; 查看成果 means that the finished copy has found its way back to the
  // topic it was started from.
  await button(program, '文案创作：查看成果').waitFor()
  await press(program, '关闭弹窗')
  await press(program, '管理选题')
  await page.getByRole('checkbox', { name: '记录已发布 · 文案' }).check()
  await page.keyboard.press('Escape')

  // The window's cross asks before it takes a topic along that Escape doesn't close either.
  await press(program, '手动添加')
  await page.getByLabel('选题标题').fill('收摊以后')
  program.closeWindow()
  await expect.poll(async () => (await program.dialogs.log()).at(-1)).toMatchObject({ dialog: 'message' })
  // Typed without a click into the field first. "收摊以后" becomes "收摊以后去哪儿" if the question left both
  // the form and its focus as they were.
  await page.keyboard.type('去哪儿')
  expect(await page.getByLabel('选题标题').inputValue()).toBe('收摊以后去哪儿')
  await program.dialogs.answer('message', '离开')
  await program.restart(program.closeWindow)
  await openCalendar(program)
  // `page` still stands for the window before the restart, hence `program.page`. With these two
  // filters off, the published topic stays and the one that was just typed in goes. Waiting for
  // the first keeps the count of 0 from being taken on a screen that isn't drawn yet.
  await program.page.getByRole('checkbox', { name: '选题', exact: true }).uncheck()
  await program.page.getByRole('checkbox', { name: '已生成' }).uncheck()
  await topic(program, title).waitFor()
  expect(await topic(program, '第一炉面包几点出炉').count()).toBe(0)
  // The agent host wasn't started: it would have left files here.
  expect(readdirSync(await homeOf(program))).toEqual(['ip-companion'])
})

journey('what the mentor changes in a topic that is being edited stands beside the edit', async ({ program }) => {
  const { page } = program
  const written = topicOn(0, '第一炉面包几点出炉')
  const save = (topic: object) =>
    program.call('mentorAgent', { operation: 'companion', action: 'save_topic', input: { topic } })
  const stored = () => program.call('mentorAgent', { operation: 'companion', action: 'read', input: {} })
  await save(written)
  await openCalendar(program)
  await press(program, '管理选题')
  await press(program, '编辑／改期')
  await page.getByLabel('选题标题').fill('第一炉吐司几点出炉')
  // The version names the state that this save builds on. The first save leaves 0, this one makes
  // 1 and the form's makes 2, which is the number the mentor passes further down. The form changed
  // the title and the mentor the copy, so both are kept.
  await save({ ...written, copy: '导师写好的正文', version: 0 })
  await press(program, '保存到日历')
  await topic(program, '第一炉吐司几点出炉').waitFor()
  expect(await stored()).toMatchObject({ topics: [{ title: '第一炉吐司几点出炉', copy: '导师写好的正文' }] })

  await press(program, '管理选题')
  await press(program, '编辑／改期')
  const angle = page.getByLabel('选题切入角度')
  await angle.fill('我想讲排队的人')
  // Now both sides change the same field. The mentor's angle stays stored, and the user's words
  // can be taken along by copying.
  await save({ ...written, angle: '导师想讲价格', version: 2 })
  await press(program, '保存到日历')
  await press(program, '复制已写内容')
  await said(program, '已复制')
  // Pasting over the whole field is how the test reads the clipboard.
  await angle.press('ControlOrMeta+a')
  await angle.press('ControlOrMeta+v')
  expect(await angle.inputValue()).toContain('我想讲排队的人')
  expect(await stored()).toMatchObject({ topics: [{ angle: '导师想讲价格' }] })
})

journey(
  'an unchanged calendar is not sent again; a change from elsewhere is, and only to its own account',
  async ({ program }) => {
    const { page } = program
    // The mentor writes to the same file from another process.
    const mentor = createCompanionStore(await homeOf(program))
    await mentor.execute('save_topic', { topic: topicOn(0, '第一炉面包几点出炉') })
    await openCalendar(program)
    await topic(program, '第一炉面包几点出炉').waitFor()
    // `known` carries the mark of a state the caller already holds. If it still fits, the answer
    // has no topics at all, which the exact `toEqual` below makes sure of.
    const read = (known = '') =>
      program.call('mentorAgent', { operation: 'companion', action: 'read', input: { known } })
    const { mark } = (await read()) as { mark: string }
    expect(await read(mark)).toEqual({ schema: 1, unchanged: mark })
    // `topicOn` draws a new id at each call, so this adds a second topic and doesn't rename the
    // first; `{}` lets the first one pass whatever it holds.
    await mentor.execute('save_topic', { topic: topicOn(0, '第一炉吐司几点出炉') })
    expect(await read(mark)).toMatchObject({ topics: [{}, { title: '第一炉吐司几点出炉' }] })

    await program.call('logout')
    await program.signIn('13800000002')
    await openCalendar(program)
    await page.getByText('日历还是空的').waitFor()
    expect(await page.getByRole('button', { name: /^查看选题/ }).count()).toBe(0)
    await program.call('logout')
    await program.signIn()
    await openCalendar(program)
    await topic(program, '第一炉吐司几点出炉').waitFor()
  },
)

journey('an answer that is no list of topics is paid once, and can be given up', patient, async ({ program }) => {
  const { page, cloud } = program
  const asked = () => cloud.requests.filter(({ path }) => path === '/v1/assistant/messages').length
  await program.call('saveMyContextCategory', 'audience', { audience: '附近的上班族' })
  // `index % 60` spreads the 600 topics over 60 days from today on, ten a day.
  await fillCalendar(program, 600, index => index % 60)
  await openCalendar(program)
  await press(program, 'AI 选题')
  await page.getByLabel('这次想围绕什么？').fill('让老客户多来一次')
  cloud.order({ do: 'say', replies: [{ text: '这十条选题我先口头说说。' }] })
  await press(program, '生成 10 条选题')
  const sentence = page.getByText('导师回复未形成完整选题结构，原回复已保留；不会自动再调用 AI。')
  await sentence.waitFor()
  const before = asked()
  // The reload drops what the page had in memory, so the request has to be found again. An equal
  // count afterwards shows that looking it up sent no further message to the assistant.
  await page.reload()
  await press(program, 'AI 选题')
  await press(program, '查询原选题请求')
  await sentence.waitFor()
  expect(asked()).toBe(before)

  await press(program, '放弃原请求')
  // The button that confirms has the same name as the one that opened the question, so the search
  // is limited to the `alertdialog`.
  await page.getByRole('alertdialog').getByRole('button', { name: '放弃原请求' }).click()
  await press(program, '生成 10 条选题')
  await expect.poll(() => page.getByRole('checkbox', { name: /^选择选题/ }).count()).toBe(10)
  expect(asked()).toBeGreaterThan(before)
})
