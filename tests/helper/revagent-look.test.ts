/*
 * Fills a chat host with invented conversations and takes screenshots of its page at three window
 * sizes, for somebody to look at. Nothing is compared: the test fails only if a step throws or the
 * time runs out. The data is set up once, and each size then gets a fresh page that goes through
 * the blank, end, top and file views.
 */
import { chromium } from 'playwright-core'
import { test } from 'vitest'
import { findChromium } from '#platform/shell/chromium/browser/launch.ts'
import { answered, asked, begins, ends, startChatHost } from './chat-host.ts'

test('look', async () => {
  const browser = await chromium.launch({ executablePath: findChromium() })
  const host = await startChatHost()
  host.presets.push({
    id: 'morvia-corvane',
    name: 'Corvane · 生意参谋',
    order: 0,
    description: '用商业智慧与经营数据，为商户做经营诊断、财税与法律资料整理、营销策划、图文制作和客户复购。',
  })
  // 3.6e6 ms is one hour, so talk 3 is three hours old and talk 199 a little over eight days. Two
  // of them show the running and the waiting mark.
  for (let at = 0; at < 200; at++)
    host.talk(`session-${at}`, {
      title: `第 ${at} 段对话：端午礼盒定价`,
      time: Date.now() - at * 3.6e6,
      blank: false,
      running: at === 3,
      waiting: at === 5,
    })
  const talk = host.talk('session-0', {
    title: '活动策划，一个名字很长很长很长很长的对话',
    blank: false,
    running: true,
  })
  // Builds the pair of log entries for one tool call. Both carry the same id, which ties the
  // result to its call, and the arguments are a JSON string inside the entry.
  const call = (name: string, label: string, args: object, id: string, result: string, isError = false) =>
    [
      { type: 'tool/call', data: { name, label, callId: id, arguments: JSON.stringify(args) } },
      {
        type: 'tool/result',
        data: { message: { toolCallId: id, isError, content: [{ type: 'text', text: result }] } },
      },
    ] as never[]
  // Turn 1 ends normally after tool calls, one of them failed, and a formatted answer. Turn 2 ends
  // with an error. Turn 3 has no end, so its approval is still open at the bottom of the talk.
  talk.log(
    begins(1),
    asked('u1', '帮我做个活动'),
    answered('a1', '好，先看资料。'),
    ...call('read', '读取文件', { path: 'attachments/九月销售.xlsx', limit: 200 }, 'c1', '【工作表：九月】\n日期,品名'),
    ...call(
      'morvia_media_prepare',
      '准备图片',
      { items: [{ prompt: '蛋糕海报', ratio: '3:4' }], count: 2 },
      'c2',
      '{"plan":"abc","tasks":[{"title":"蛋糕海报","state":"待确认"}]}',
    ),
    ...call('bash', '运行命令', { command: 'node x.js', purpose: '合并三张表' }, 'c3', '没有同意', true),
    answered(
      'a2',
      '## 结论\n\n**建议：**先做老客回店，满减3~5元。\n\n| 时间 | 要做的事 |\n| --- | --- |\n| 周一 | 定数量 |\n\n1. 第一\n2. 第二\n\n```\n今天刚做好\n```',
    ),
    { type: 'file/granted', data: { path: '/w/活动方案.md', name: '活动方案.md', presented: true } },
    ends(1),
    begins(2),
    asked('u2', '再跑一次'),
    { type: 'turn/end', data: { turn: 2, reason: { kind: 'error', error: { message: '额度不足，请充值后再试。' } } } },
    begins(3),
    asked('u3', '好了'),
    {
      type: 'interaction/asked',
      data: {
        kind: 'approval',
        id: 'i1',
        callId: 'c9',
        purpose: '把三张表合并成一张',
        detail: 'node merge.js attachments/a.csv attachments/b.csv',
      },
    },
  )
  // The same path as in the `file/granted` entry above, so that the file has a body when it is
  // opened.
  host.files.set('/w/活动方案.md', { body: '# 活动方案\n\n- 一\n- 二' })
  // Only the last size is below the 720 pixels under which the list must first be opened by a
  // button.
  for (const [width, height] of [
    [1456, 910],
    [776, 632],
    [390, 844],
  ] as const) {
    const page = await browser.newPage({ viewport: { width, height } })
    // The width keeps the sizes apart, as in `/tmp/revagent-blank-1456.png`.
    const shot = (name: string) => page.screenshot({ path: `/tmp/revagent-${name}-${width}.png` })
    await page.goto(host.url)
    await page.waitForTimeout(900)
    if (width < 720) await page.getByRole('button', { name: '对话列表' }).click()
    await page.getByRole('button', { name: '新对话' }).click()
    await page.locator('.hero').waitFor()
    await page.waitForTimeout(500)
    await shot('blank')
    if (width < 720) {
      await page.getByRole('button', { name: '对话列表' }).click()
      await page.waitForTimeout(300)
      await shot('list')
    }
    await page
      .getByRole('button', { name: /活动策划，一个/ })
      .first()
      .click()
    await page.waitForTimeout(900)
    await shot('end')
    await page.locator('.talk-scroll').evaluate(element => element.scrollTo(0, 0))
    // Opens every collapsed part for the picture. Playwright scrolls to what it clicks, hence the
    // second scroll to the top.
    for (const summary of await page.locator('summary').all()) await summary.click()
    await page.waitForTimeout(400)
    await page.locator('.talk-scroll').evaluate(element => element.scrollTo(0, 0))
    await page.waitForTimeout(300)
    await shot('top')
    await page
      .getByRole('button', { name: /活动方案.md/ })
      .first()
      .click()
    await page.waitForTimeout(500)
    await shot('file')
    await page.close()
  }
  await host.close()
  await browser.close()
}, 120_000)
