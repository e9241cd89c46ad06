/*
 * Walks through the steps of a remake by side navigation and browser history, and checks that the
 * page, its address and the user's additions stay in agreement. The first journey builds up a
 * history, goes through it in both directions and then changes the user. The second lets the first
 * poster fail, so that the later steps have to open with another one.
 */
import { expect } from 'vitest'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { goTo } from '../support/moves.ts'
import { choosePicture, openPosters, poster, posterButton, pressPoster } from './moves.ts'

hurriedJourney(
  'the way back leads through every step once; another user finds an empty workspace',
  async ({ program }) => {
    const { page } = program
    // Checks the heading as well as the end of the address, since either could change without the
    // other.
    const isAt = async (step: string, name: string) => {
      await poster(program).getByRole('heading', { level: 1 }).getByText(name).waitFor()
      await expect.poll(() => page.url()).toMatch(new RegExp(`#/poster/remake/${step}$`))
    }
    const ownText = posterButton(program, '编辑欢迎到店，了解更多')

    await goTo(program, '海报获客')
    await choosePicture(program, /^选择参考海报/, 'shop.jpg')
    await pressPoster(program, '生成 1 张海报')
    await posterButton(program, /^查看复刻海报.*大图$/).waitFor()

    await goTo(program, '附加信息')
    await isAt('extras', '附加信息')
    await pressPoster(program, '文字')
    await ownText.waitFor()

    // Pressing "文字" in between must not have added an entry, or this would stay at the same step.
    await page.goBack()
    await isAt('adjust', '复刻结果')
    await page.goBack()
    await isAt('setup', '创作设置')
    await page.goForward()
    await isAt('adjust', '复刻结果')
    await goTo(program, '附加信息')
    // The text placed before is still there after the trip through the history.
    await ownText.waitFor()

    await program.signIn('13900000002')
    await goTo(program, '海报获客')
    await posterButton(program, /^选择参考海报/).waitFor()
    await goTo(program, '附加信息')
    // Without a poster of their own, the second user is led to the settings instead of the step
    // they asked for.
    await isAt('setup', '创作设置')
  },
)

hurriedJourney(
  'the finished posters open by the side navigation, too, when the first has failed',
  patient,
  async ({ program }) => {
    const frame = poster(program)
    const chosen = () =>
      frame.getByRole('navigation', { name: '选择要编辑的图片' }).locator('[aria-pressed="true"]').textContent()
    // Only the first job fails, hence 2 of 3 finished, and the second poster is the one to be
    // chosen below.
    program.cloud.order({ do: 'fail-job', kind: 'poster' })
    await openPosters(program, 'remake')
    await choosePicture(program, /^选择参考海报/, 'shop.jpg')
    await pressPoster(program, '3 张')
    await pressPoster(program, '生成 3 张海报')
    await frame.getByText('已完成 2 / 3').waitFor()
    await expect.poll(() => posterButton(program, /^查看复刻海报.*大图$/).count()).toBe(2)

    for (const step of ['下载海报', '附加信息']) {
      await goTo(program, step)
      await frame.getByRole('heading', { level: 1 }).getByText(step).waitFor()
      expect(await chosen()).toBe('复刻海报2')
      // Being in the document is enough here; the image needn't count as visible.
      await frame.locator('.easel svg image').first().waitFor({ state: 'attached' })
      await goTo(program, '复刻结果')
    }

    await goTo(program, '附加信息')
    await pressPoster(program, '文字')
    await frame.getByLabel('文字内容', { exact: true }).fill('周末半价')
    // Leaving for the settings and coming back must keep the text, which the last step then shows
    // on the poster.
    await goTo(program, '创作设置')
    await goTo(program, '附加信息')
    await pressPoster(program, '确认合成，去下载')
    await frame.locator('.easel').getByText('周末半价').waitFor()
  },
)
