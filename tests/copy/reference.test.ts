/*
 * Follows copy from the library, a search or a pasted link into the editor, and checks that text
 * there is replaced when the user confirms it and not by accident. What the cloud received is
 * counted beside what the screen shows, because a screen can look right while a step is ordered
 * twice. Further journeys cover favourites and their pages, a project that is slow to open and a
 * rewrite still under way. The last one runs in an ordinary browser without the program, where
 * samples are shown.
 */
import { expect } from 'vitest'
import { libraryCopies } from '#platform/cloud/catalog/library/copies.ts'
import { address, browserJourney } from '../frame/browser.ts'
import { journey as freshJourney, hurriedJourney as journey } from '../support/journey-shared.ts'
import { button, goTo, press, said } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'

const field = ({ page }: RunningProgram) => page.getByRole('combobox', { name: '行业搜索关键词' })
const editor = ({ page }: RunningProgram) => page.getByRole('textbox', { name: '文案内容' })
/**
 * Compares the start alone: the question mark in `GET /v1/library/items?` leaves out requests for
 * a single item below that path.
 */
const sent = ({ cloud }: RunningProgram, start: string) =>
  cloud.requests.filter(({ method, path }) => `${method} ${path}`.startsWith(start))

async function openReference(program: RunningProgram, step = '数字人视频') {
  await goTo(program, step)
  await program.page.getByRole('link', { name: '爆款参考' }).click()
}

async function search(program: RunningProgram, text: string) {
  await field(program).fill(text)
  await field(program).press('Enter')
}

journey(
  'an industry leads through the library to a video, whose rewrite a pasted link does not replace',
  async ({ program }) => {
    const { page, cloud } = program
    await openReference(program)
    await search(program, '餐饮')
    // Each press shows 24 more: 5 × 24 = 120, and the fifth press brings the last 10 of the 130.
    for (const shown of [24, 48, 72, 96, 120]) {
      await page.getByText(`库内共 130 条 · 已显示 ${shown} 条`).waitFor()
      await press(program, '加载更多文案')
    }
    await button(program, '已显示全部文案').waitFor()
    // Six portions on the screen came from two requests, so pressing the button mostly shows what
    // is already loaded.
    expect(sent(program, 'GET /v1/library/items?')).toHaveLength(2)

    // The search's answer is lost, and found again by its idempotency key.
    cloud.order({ do: 'answer', when: 'after', status: 504, method: 'POST', path: '/v1/discovery/searches' })
    await press(program, '继续搜索抖音')
    // The 130 of the library and 12 more from the search.
    await page.getByText('已显示 142 条').waitFor()
    const card = page.getByRole('article').filter({ hasText: '选餐饮之前，先问老板这三句话' })
    await card.getByRole('button', { name: '查看原文案' }).click()
    await card.getByText('先问用的是什么').waitFor()
    await card.getByRole('button', { name: '仿写' }).click()
    // Read before the dialog is confirmed; the editor is held against it now and again at the end.
    const written = await page.getByRole('dialog', { name: '确认生成文案' }).getByText('先问用的是什么').textContent()
    await press(program, '确认使用')
    await expect.poll(() => editor(program).inputValue()).toBe(written)
    // One discovery job in spite of the lost answer, and one transcription: 仿写 uses the one that
    // 查看原文案 had made.
    expect(cloud.counts.jobsByKind).toEqual({ discovery: 1, transcription: 1, rewrite: 1 })
    expect(sent(program, 'POST /v1/copy/transcriptions')).toHaveLength(1)

    await openReference(program, '文案创作')
    // The link sits among other words. The search has to find it there, while the field keeps the
    // text as it was pasted.
    const shared = '3.21 这家店真不错 https://v.douyin.com/iRb8xQ2k/ 复制此链接，打开观看'
    await search(program, shared)
    const offered = await page.getByRole('region', { name: '新文案' }).textContent()
    // Declining leaves the extracted text in its own field, and the editor keeps the earlier
    // rewrite.
    await press(program, '保留当前文案')
    expect(await page.getByLabel('提取的视频文案').inputValue()).toBe(offered)
    expect(await field(program).inputValue()).toBe(shared)
    await goTo(program, '文案确认')
    expect(await editor(program).inputValue()).toBe(written)
  },
)

journey('the library remembers the industry and the favourites, and gives a copy as it is', async ({ program }) => {
  const { page, cloud } = program
  const dialog = page.getByRole('dialog')
  await openReference(program)
  await press(program, '设置我的行业')
  await dialog.getByRole('button', { name: '烘焙' }).click()
  await press(program, '保存行业')
  // A reload drops what the page held in memory, so the industry has to come from where it was
  // saved.
  await page.reload()
  await page.getByRole('heading', { name: '烘焙 · 最新爆款文案' }).waitFor()

  // Lasts for as many tries as the screen makes, so it has to end before 重试 is pressed.
  const cut = cloud.order({ do: 'lose', when: 'before', path: '/v1/library/items', times: 'all' })
  await press(program, '更多爆款文案')
  await page.getByText('文案库没有打开').waitFor()
  cut.end()
  await press(program, '重试')
  await page.getByText('共 30 条 · 第 1 / 2 页').waitFor()

  // 21 is one more than a page of favourites shows, which gives a second page with a single item.
  const path = '/v1/library/items?industry_id=bakery&limit=21'
  const { items } = (await program.call('cloudRequest', { method: 'GET', path })) as { items: { id: string }[] }
  // Marks 20 of the 21 without the screen's buttons and leaves the first for the press below.
  // After that press a full page of 20 has to show as favourites, the ones marked here among them.
  for (const { id } of items.slice(1))
    await program.call('cloudRequest', {
      method: 'POST',
      path: `/v1/library/items/${id}/favorite`,
      body: { favorite: true },
    })
  await button(program, '收藏').first().click()
  await expect.poll(() => button(program, '取消收藏').count()).toBe(20)
  await press(program, '我的收藏')
  await page.getByText('共 21 条 · 第 1 / 2 页').waitFor()
  await press(program, '下一页')
  await page.getByText('共 21 条 · 第 2 / 2 页').waitFor()
  // Without its only item the last page disappears.
  await press(program, '取消收藏')
  await page.getByText('共 20 条 · 第 1 / 1 页').waitFor()

  await press(program, '全部文案')
  await page.getByLabel('行业分类').selectOption('')
  // Looks up the first catalogue copy that may, or may not, be referenced and opens it by its
  // title.
  async function open(isUsable: boolean) {
    const { title = '' } = libraryCopies.find(({ summary }) => summary.can_reference === isUsable)?.summary ?? {}
    await page.getByLabel('关键词').fill(title)
    await press(program, '搜索')
    await page.getByRole('article').filter({ hasText: title }).getByRole('button', { name: '查看详情' }).click()
  }
  await open(false)
  await dialog.getByText('可用的转写或整理文案尚未就绪，暂不能引用二创。').waitFor()
  expect(await button(program, '引用仿写').isDisabled()).toBe(true)
  await press(program, '关闭')
  await open(true)
  // Takes the text right after the heading 整理文案, so that another text of the same class isn't read
  // by mistake.
  const copy = await dialog.locator('h3:text("整理文案") + .spoken-copy').textContent()
  await press(program, '直接使用')
  await said(program, '已使用原文案，可编辑确认')
  expect(await editor(program).inputValue()).toBe(copy)
})

freshJourney('nothing can be typed or ordered on a screen that a project is about to replace', async ({ program }) => {
  const { page, cloud } = program
  const holdProjects = () => cloud.order({ do: 'delay', method: 'POST', path: '/v1/creation/projects' })
  // Has to be ordered before the sign-in, which creates the first project.
  const first = holdProjects()
  await program.signIn()
  await first.met
  // Goes to the reference screen while the project is still being created; its field must not be
  // there yet.
  await page.evaluate(() => location.assign('#/industry?mode=reference'))
  await said(program, '正在打开项目…')
  expect(await field(program).count()).toBe(0)
  first.end()
  // `fill` waits for the field, which appears once the project is open.
  await field(program).fill('餐饮')

  const second = holdProjects()
  await press(program, '新建项目')
  await second.met
  await field(program).focus()
  // Keys go to whatever has the focus, whereas `fill` would wait for a field that can be edited.
  // The x has to be lost.
  await page.keyboard.type('x')
  expect(await field(program).inputValue()).toBe('餐饮')
  second.end()
  await said(program, '这条视频，从哪里写起？')
})

journey('a rewrite that is paid for is not left behind', async ({ program }) => {
  const { page, cloud } = program
  await openReference(program)
  await press(program, '设置我的行业')
  await page.getByRole('dialog').getByRole('button', { name: '烘焙' }).click()
  await press(program, '保存行业')
  await press(program, /^01/)
  // Holds the answer until `slow.end()`, so the rewrite is still under way while the user tries to
  // leave.
  const slow = cloud.order({ do: 'delay', path: '/v1/copy/generate' })
  await press(program, '开始复刻')
  await press(program, '收起等待')
  for (const name of ['选择创作方式', '我的作品']) await page.getByRole('link', { name }).click()
  await said(program, '请等待当前文案生成完成')
  slow.end()
  await button(program, '确认使用').waitFor()
  // The dialog opens by itself while the user types: no slip takes the text.
  for (const key of ['Space', 'Enter', 'Escape']) await page.keyboard.press(key)
  // Going back in the history mustn't dismiss the result either: the button below has to be there
  // still, and declines it openly.
  await page.evaluate(() => history.back())
  await press(program, '关闭，重新选择')
  await said(program, '生成结果已保留在历史中，当前文案保持不变')
  await goTo(program, '文案确认')
  await press(program, '更多文案操作')
  await page.getByRole('menuitem', { name: '历史文案' }).click()
  await page.getByText('共 1 条历史文案').waitFor()
  // One rewrite in all: declining it and finding it again in the history ordered no other.
  expect(cloud.counts.jobsByKind).toEqual({ rewrite: 1 })
})

browserJourney('an ordinary browser shows samples, and says what needs the program', async ({ page }) => {
  await page.goto(`${address}index.html#/industry?mode=reference`)
  const input = page.getByRole('combobox', { name: '行业搜索关键词' })
  // Extracting from a link needs the desktop program, so the page has to say so; the search for an
  // industry below works on samples.
  await input.fill('https://v.douyin.com/iRb8xQ2k/')
  await input.press('Enter')
  await page.getByText('视频链接提取仅在桌面客户端可用', { exact: true }).waitFor()
  await input.fill('家政')
  await input.press('Enter')
  await page.getByRole('button', { name: '仿写' }).first().click()
  await page.getByText('演示选题不用于生成，请选择真实来源文案', { exact: true }).waitFor()
  await page.getByRole('button', { name: '换个行业' }).click()
  // The list has the industry searched last selected, and Enter takes it again.
  await input.press('ArrowDown')
  expect(await page.getByRole('option', { selected: true }).textContent()).toBe('家政')
  await input.press('Enter')
  expect(await page.getByRole('article').count()).toBe(3)
})
