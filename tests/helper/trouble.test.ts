/*
 * Breaks the helper in two ways, by cutting a reply short and by killing its host process, and
 * checks that it answers again afterwards. `asked` counts the message requests that reached the
 * cloud; the expected 1, 2, 3 and 4 match the messages typed, so a hidden repeat would show.
 * `comeBack` replaces `helper` when the view is opened anew, and `say` and `shown` then use the
 * new page.
 */
import { execFileSync } from 'node:child_process'
import { expect } from 'vitest'
import { journey, patient } from '../support/journey-shared.ts'

journey(
  'a cut line and a dead helper each cost one answer, and nothing is asked twice',
  patient,
  async ({ program }) => {
    await program.signIn()
    const { cloud, page } = program
    await page.getByRole('link', { name: '生意帮手' }).click()
    await page.getByLabel('生意帮手加载中').waitFor()
    // The window is resized while the view is loading: the view must take the new size.
    await page.setViewportSize({ width: 1000, height: 700 })
    let helper = await program.helperPage()
    const place = await page.locator('.agent-workspace').boundingBox()
    await expect.poll(() => helper.evaluate(() => innerWidth)).toBe(place?.width)
    const say = async (text: string) => {
      await helper.getByLabel('消息').fill(text)
      await helper.getByLabel('消息').press('Enter')
    }
    const shown = (text: string | RegExp) => helper.getByText(text).last().waitFor()
    const asked = () => cloud.requests.filter(({ path }) => path === '/v1/assistant/messages').length
    async function comeBack() {
      await page.locator('.agent-workspace[data-onboarding-ready=true]').waitFor()
      helper = await program.helperPage()
      await shown('第三个问题')
    }

    cloud.order({ do: 'cut', bytes: 900, path: '/v1/assistant/messages' })
    await say('怎么留住老客？')
    await shown(/回复连接提前结束/)
    expect(asked()).toBe(1)
    cloud.order({ do: 'say', replies: [{ text: '先给老客发一条问候。' }] })
    await say('再说一次')
    await shown('先给老客发一条问候。')
    expect(asked()).toBe(2)

    const order = cloud.order({ do: 'say', replies: [{ text: '第一步是', halt: true }] })
    await say('第三个问题')
    // The first words prove that the answer is under way when the host is killed.
    await shown('第一步是')
    // `-P` admits only direct children of this program. Without a match `pgrep` fails and
    // `execFileSync` throws; two matches would make `Number` return NaN.
    const host = execFileSync('pgrep', ['-f', 'host-entry', '-P', `${program.pid}`], { encoding: 'utf8' })
    process.kill(Number(host), 'SIGKILL')
    order.end()
    await page.getByText('生意帮手运行时已停止，请重新打开').waitFor()
    await page.getByRole('button', { name: '重新打开' }).click()
    await comeBack()
    // The third question is on the screen again, but it came from the kept conversation and not
    // from a new request.
    expect(asked()).toBe(3)
    // The view goes with the window's page, and is opened anew with what was typed.
    await helper.getByLabel('消息').fill('还没写完')
    await page.reload()
    await comeBack()
    await expect.poll(() => helper.getByLabel('消息').inputValue()).toBe('还没写完')
    cloud.order({ do: 'say', replies: [{ text: '第二步是算成本。' }] })
    await say('接着说')
    await shown('第二步是算成本。')
    expect(asked()).toBe(4)
  },
)
