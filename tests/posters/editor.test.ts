import { expect } from 'vitest'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { openPosters, poster, posterButton, pressPoster } from './moves.ts'

hurriedJourney(
  'layers are set, moved and taken back by keys, and none is lost on the way',
  patient,
  async ({ program }) => {
    const { keyboard } = program.page
    const frame = poster(program)
    const press = (name: string | RegExp) => pressPoster(program, name)
    const field = (name: string) => frame.getByLabel(name, { exact: true })
    const shownTexts = () => frame.locator('.poster').first().locator('text').allTextContents()

    await openPosters(program, 'moments')
    await frame.getByLabel('店铺或商品名').fill('小满面包房')
    await field('图片数量').selectOption('3')
    await press('生成 3 张海报')
    await expect.poll(() => frame.locator('.poster').count()).toBe(4)

    await press('添加附加信息')
    await press('文字')
    await field('文字内容').fill('周末半价')
    await field('颜色色值').fill('#ff')
    await field('颜色色值').blur()
    await expect.poll(() => field('颜色色值').inputValue()).toBe('#5b503e')
    await field('横向位置').fill('300')
    await posterButton(program, '编辑周末半价').focus()
    await keyboard.press('Shift+ArrowRight')
    await keyboard.press('ArrowLeft')
    expect(await field('横向位置').inputValue()).toBe('309')
    await keyboard.press('Delete')
    await frame.getByText('暂无图层').waitFor()
    // Undoes the deletion, two moves and one change in a field.
    for (let step = 0; step < 4; step++) await press('撤销')
    expect(await field('横向位置').inputValue()).toBe('70')

    // A text that is being edited when another layer is selected is saved in its own layer.
    await press('复制图层')
    await field('文字内容').fill('买一送一')
    await posterButton(program, '编辑周末半价').click({ position: { x: 2, y: 2 } })
    expect(await frame.locator('#layer-list .row').allTextContents()).toEqual(['T买一送一', 'T周末半价'])

    await press('朋友圈海报2')
    await press('文字')
    await press('跳过，下载原海报')
    expect(await shownTexts()).not.toContain('欢迎到店，了解更多')
    await press('返回附加信息')
    await press('确认合成，去下载')
    expect(await shownTexts()).toContain('欢迎到店，了解更多')
    await press(/^朋友圈海报1/)
    expect(await shownTexts()).toContain('周末半价')
  },
)
