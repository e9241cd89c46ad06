import { expect } from 'vitest'
import { hurriedJourney } from '../support/journey-shared.ts'
import { goTo } from '../support/moves.ts'
import { choosePicture, poster, posterButton, pressPoster } from './moves.ts'

hurriedJourney(
  'the way back leads through every step once; another user finds an empty workspace',
  async ({ program }) => {
    const { page } = program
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

    await page.goBack()
    await isAt('adjust', '复刻结果')
    await page.goBack()
    await isAt('setup', '创作设置')
    await page.goForward()
    await isAt('adjust', '复刻结果')
    await goTo(program, '附加信息')
    await ownText.waitFor()

    await program.signIn('13900000002')
    await goTo(program, '海报获客')
    await posterButton(program, /^选择参考海报/).waitFor()
    await goTo(program, '附加信息')
    await isAt('setup', '创作设置')
  },
)
