/*
 * Sends one topic from the calendar to the creative video, store visit and article screens, and
 * checks that going there again opens what was already begun. Around that it delays requests,
 * gives an opening up, deletes projects from outside and restarts the program. `openTopic` and
 * `make` use the shared `page` variable, which is replaced after the restart.
 */
import { expect } from 'vitest'
import { openSettings } from '../console/moves.ts'
import { button, hurryPage, press, said } from '../packaging/moves.ts'
import { hurriedJourney, patient } from '../support/journey-shared.ts'

const title = '第一次来门店，先看哪三个细节？'
/**
 * The Swedish locale writes a date like 2025-03-09 in local time. `toISOString` would give the day
 * in UTC, which can be another one around midnight.
 */
const topic = {
  id: 'first-visit',
  title,
  date: new Date().toLocaleDateString('sv'),
  targets: ['creative', 'store', 'wechat'],
  angle: '带新客人走一圈',
  goal: '到店了解',
  prompt: '十五秒内讲完',
}

hurriedJourney('one topic becomes two videos and an article, each once', patient, async ({ program }) => {
  const { cloud } = program
  let { page } = program
  await program.call('mentorAgent', { operation: 'companion', action: 'save_topic', input: { topic } })

  async function openTopic() {
    const calendar = page.getByRole('link', { name: '内容日历' })
    // The link is hidden while its menu group is folded, and pressing the group when it's open
    // could fold it.
    if (!(await calendar.isVisible())) await press(program, 'IP 导师菜单组')
    await calendar.click()
    await press(program, `查看选题：${title}`)
  }
  /** Presses "去生成" in the calendar and returns the text of the opened screen's field. */
  async function make(target: string, place: RegExp, field: string) {
    await openTopic()
    await press(program, `${target}：去生成`)
    await page.waitForURL(place)
    const box = page.getByRole('textbox', { name: field })
    await expect.poll(() => box.inputValue()).toContain(topic.prompt)
    return { box, address: page.url() }
  }

  // A project that is ready late doesn't move a user who is writing elsewhere by then.
  await openTopic()
  const late = cloud.order({ do: 'delay', method: 'POST', path: '/v1/creation/projects' })
  await press(program, '创意视频：去生成')
  // Escape has to come while the request is under way, so the test waits until the delayed request
  // has been met.
  await late.met
  await page.keyboard.press('Escape')
  await openSettings(program, '线索识别')
  await page.getByRole('switch', { name: '排除固定短语' }).setChecked(true)
  await press(program, '添加一条固定短语')
  const phrase = page.getByLabel('输入固定短语')
  await phrase.fill('微信支付')
  late.end()
  await said(program, '创意视频随时可以打开')
  expect(await phrase.inputValue()).toBe('微信支付')
  expect(await page.getByRole('dialog').count()).toBe(0)
  await press(program, '去打开')
  // The phrase in the settings is still unsaved, so 去打开 asks before it leaves them.
  await press(program, '不保存，继续')
  await button(program, '创意视频：去生成').waitFor()

  // On a dead line the user can give the opening up, and is back at the topic.
  const dead = cloud.order({ do: 'delay', method: 'GET', path: '/v1/creation/projects/<id>', times: 'all' })
  await press(program, '创意视频：去生成')
  await dead.met
  await press(program, '取消')
  await button(program, '创意视频：去生成').waitFor()
  expect(await page.getByText('已取消打开').count()).toBe(0)
  dead.end()
  await page.keyboard.press('Escape')

  // Opening a project discards what is typed, so nothing can be typed meanwhile.
  await openSettings(program, '线索识别')
  // The `*` also covers the addresses of single projects, so the opening lasts until `slow.end()`
  // and the check for `inert` falls within it.
  const slow = cloud.order({ do: 'delay', path: '/v1/creation/projects*', times: 'all' })
  await press(program, '探店引流')
  await said(program, '正在打开探店引流…')
  expect(await page.getByRole('main').evaluate((area: HTMLElement) => area.inert)).toBe(true)
  slow.end()
  await page.waitForURL(/#\/store-visit/)

  const idea = await make('创意视频', /#\/creative/, '你的创意需求')
  await idea.box.fill(`${topic.prompt}，从门口拍起`)
  await make('探店视频', /#\/store-visit/, '描述你的门店服务')
  await press(program, '回到原项目')
  // A locator searches anew at each use, so `idea.box` finds the field again after the screen was
  // left and reopened.
  await expect.poll(() => idea.box.inputValue()).toContain('从门口拍起')
  const article = await make('公众号图文', /#\/wechat-growth\/write/, '写作指令')

  const again = await make('创意视频', /#\/creative/, '你的创意需求')
  // The edited text shows that the earlier project was opened; a new one would hold the bare
  // prompt.
  expect(await again.box.inputValue()).toBe(`${topic.prompt}，从门口拍起`)
  await make('探店视频', /#\/store-visit/, '描述你的门店服务')
  expect((await make('公众号图文', /#\/wechat-growth\/write/, '写作指令')).address).toBe(article.address)
  const made = cloud.requests.filter(({ method, path }) => method === 'POST' && path === '/v1/creation/projects')
  // Filtering by name leaves out projects that weren't made from this topic. Two are left, one for
  // each video, although each was opened more than once; the article is compared by its address.
  expect(made.map(({ body }) => body?.name).filter(name => name === title)).toHaveLength(2)

  // Both projects are deleted on another computer: one while the program runs, the one that is open while it doesn't.
  const projects = async (mode: string) => {
    const all = await program.call('cloudRequest', { method: 'GET', path: '/v1/creation/projects' })
    return (all as { id: string; mode: string }[]).filter(project => project.mode === mode).map(({ id }) => id)
  }
  const remove = async (mode: string) => {
    for (const id of await projects(mode))
      await program.call('cloudRequest', { method: 'DELETE', path: `/v1/works/${id}` })
  }
  await remove('creative')
  // The first round finds its project gone and begins another with the words typed earlier. The
  // second has to open that one, and as `remove` deleted all projects of this mode, a count of one
  // proves it.
  for (const _ of ['begun again', 'opened again'])
    expect(await (await make('创意视频', /#\/creative/, '你的创意需求')).box.inputValue()).toContain('从门口拍起')
  expect(await projects('creative')).toHaveLength(1)
  // Leaves the store visit open, so that its project is the one that disappears before the
  // restart.
  await make('探店视频', /#\/store-visit/, '描述你的门店服务')
  await remove('store_visit')
  await program.restart()
  page = program.page
  await hurryPage(program)
  await make('探店视频', /#\/store-visit/, '描述你的门店服务')
  expect(await projects('store_visit')).toHaveLength(1)
})
