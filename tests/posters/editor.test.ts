/*
 * Edits text and picture layers on generated posters and checks that no edit is lost, whether the
 * user undoes, switches posters, leaves a step or starts anew. The first journey reads the state
 * from the page: fields, the layer list and the drawn texts. The second reads it from the saved
 * files, comparing digests of posters with and without layers. Both carry their state from one
 * block to the next, so the expected values depend on all the steps before.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { unzipSync } from 'fflate'
import { expect } from 'vitest'
import { sha256 } from '#main/sha256.ts'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { goTo } from '../support/moves.ts'
import { samples } from '../support/program.ts'
import { choosePicture, openPosters, poster, posterButton, pressPoster } from './moves.ts'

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
    // The page has one more .poster element than posters were made, so three posters give four.
    // shownTexts reads the first of them.
    await expect.poll(() => frame.locator('.poster').count()).toBe(4)

    await press('添加附加信息')
    await press('文字')
    await keyboard.type('周末半价')
    // After a step back, the next change in the same field is a step of its own.
    for (let i = 0; i < 2; i++) {
      await field('加粗').click()
      await keyboard.press('ControlOrMeta+Z')
    }
    await field('颜色色值').fill('#ff')
    await field('颜色色值').blur()
    // An incomplete colour isn't kept: on leaving the field, its last valid value comes back.
    await expect.poll(() => field('颜色色值').inputValue()).toBe('#5b503e')
    await field('横向位置').fill('300')
    // The layer needs the focus, or the arrow keys would go to the number field.
    await posterButton(program, '编辑周末半价').focus()
    await keyboard.press('Shift+ArrowRight')
    // Repeated down without up acts like a held key. From 300, Shift+ArrowRight adds 10 and the 40
    // repeats take away 1 each: 300 + 10 - 40 = 270.
    for (let i = 0; i < 40; i++) await keyboard.down('ArrowLeft')
    await keyboard.up('ArrowLeft')
    expect(await field('横向位置').inputValue()).toBe('270')
    await keyboard.press('Delete')
    await frame.getByText('暂无图层').waitFor()
    // Undoes the deletion, by a held key that counts once, two moves (one by a held key, too) and one change in a field.
    await keyboard.down('ControlOrMeta')
    for (let i = 0; i < 10; i++) await keyboard.down('z')
    await keyboard.up('z')
    await keyboard.up('ControlOrMeta')
    // The held z has brought the layer back at 270. These three steps lead to 310, then to 300,
    // then to the 70 from before the field was filled.
    for (let step = 0; step < 3; step++) await press('撤销')
    expect(await field('横向位置').inputValue()).toBe('70')

    // A text that is being edited when another layer is selected is saved in its own layer.
    await press('复制图层')
    await field('文字内容').fill('买一送一')
    await posterButton(program, '编辑周末半价').click({ position: { x: 2, y: 2 } })
    // The copy comes first in the list. The T in front of each text belongs to the row, not to the
    // layer.
    expect(await frame.locator('#layer-list .row').allTextContents()).toEqual(['T买一送一', 'T周末半价'])

    await press('朋友圈海报2')
    await press('文字')
    await press('跳过，下载原海报')
    // Skipping leaves the new layer with its preset text out of the poster but doesn't delete it:
    // confirming after the way back shows it again.
    expect(await shownTexts()).not.toContain('欢迎到店，了解更多')
    await press('返回附加信息')
    await press('确认合成，去下载')
    expect(await shownTexts()).toContain('欢迎到店，了解更多')
    // Each poster keeps its own layers, so the first still has its text after the work on the
    // second.
    await press(/^朋友圈海报1/)
    expect(await shownTexts()).toContain('周末半价')

    // New posters would take the place of these.
    const question = frame.getByRole('alertdialog', { name: '海报还没有下载' })
    await openPosters(program, 'moments')
    // Both buttons would discard posters that aren't downloaded yet, so both have to ask. Escape
    // means no, and the results must still be there to look at afterwards.
    for (const name of ['生成 3 张海报', '新建项目']) {
      await press(name)
      await question.waitFor()
      await keyboard.press('Escape')
      await question.waitFor({ state: 'detached' })
      await press('查看生成结果')
      await press('返回设置')
    }

    // The user's own caption goes on with the new posters, until he has copied it.
    const caption = frame.getByLabel('朋友圈配文')
    await press('查看生成结果')
    await caption.fill('明天休息一天')
    await press('返回设置')
    // The main button of the footer, found by its style because its label changes: it leads to the
    // results while the form matches them, and offers new posters once the form differs.
    const nextStep = frame.locator('.step-footer .button:not(.outline)')
    expect(await nextStep.allTextContents()).toEqual(['查看生成结果'])
    await frame.getByLabel('店铺或商品名').fill('小满面包店')
    expect(await nextStep.allTextContents()).toEqual(['生成 3 张海报'])
    await press('生成 3 张海报')
    await press('继续')
    await expect.poll(() => frame.locator('.poster').count()).toBe(4)
    // Layers belong to the old posters and go with them; the caption the user wrote stays.
    expect(await shownTexts()).not.toContain('周末半价')
    expect(await caption.inputValue()).toBe('明天休息一天')
    await press('返回设置')
    await press('新建项目')
    await frame.getByRole('alertdialog', { name: '朋友圈配文还没有复制' }).waitFor()
    await press('取消')
    await press('查看生成结果')
    // Copying by keys counts as copied, too. The same button that asked about the caption before
    // now empties the form without a question.
    await caption.press('ControlOrMeta+A')
    await keyboard.press('ControlOrMeta+C')
    await press('返回设置')
    await press('新建项目')
    await expect.poll(() => frame.getByLabel('店铺或商品名').inputValue()).toBe('')
  },
)

hurriedJourney(
  'the saved files have the layers as they stand, whichever way leads to the last step',
  patient,
  async ({ program }) => {
    const { page, dialogs, downloads } = program
    const frame = poster(program)
    const press = (name: string | RegExp) => pressPoster(program, name)
    const isAt = (step: string) => frame.getByRole('heading', { level: 1 }).getByText(step).waitFor()
    const byNavigation = () => goTo(program, '下载海报')
    // Picks one poster or all, answers the save dialog in advance and reads the file only when the
    // button offers to download again.
    async function saved(scope: 'current' | 'all', name: string) {
      await isAt('下载海报')
      await frame.getByLabel('下载范围').selectOption(scope)
      await dialogs.answer('save', join(downloads, name))
      await press('下载文件')
      await posterButton(program, '再次下载海报文件').waitFor()
      return readFileSync(join(downloads, name))
    }
    /** Digests of the files, which are equal for equal posters. */
    const one = async (name: string) => sha256(await saved('current', `${name}.png`))
    // Digests of the unpacked files, in the order of the archive, which the checks below take as
    // the order of the posters.
    const all = async (name: string) => Object.values(unzipSync(await saved('all', `${name}.zip`))).map(sha256)

    await openPosters(program, 'remake')
    await choosePicture(program, /^选择参考海报/, 'shop.jpg')
    await press('3 张')
    await press('生成 3 张海报')
    await expect.poll(() => posterButton(program, /^查看复刻海报.*大图$/).count()).toBe(3)
    await press('下载海报')
    const bare = await all('原图')

    await press('返回附加信息')
    await press('文字')
    // Each way leaves the editor right after a price was typed, without a step that saves it.
    // goBack works because the download step is the previous entry in the history.
    const ways = {
      '99 元': () => press('确认合成，去下载'),
      '89 元': byNavigation,
      '79 元': () => page.goBack(),
      '75 元': async () => {
        await press('返回结果')
        await press('下载海报')
      },
      '69 元': async () => {
        await goTo(program, '数字人视频')
        await page.getByRole('button', { name: '新建项目' }).waitFor()
        await goTo(program, '海报获客')
        await isAt('创作设置')
        await byNavigation()
      },
    }
    // Starts with the poster without layers, and each saved file is added to it. A price that got
    // lost would give a file that is already in the list.
    const files = bare.slice(0, 1)
    for (const [price, go] of Object.entries(ways)) {
      await frame.getByLabel('文字内容', { exact: true }).fill(price)
      await go()
      const file = await one(price)
      expect(files, price).not.toContain(file)
      files.push(file)
      await press('返回附加信息')
    }

    await press('跳过，下载原海报')
    await press('返回附加信息')
    await byNavigation()
    // Skipping still holds after a visit to the editor that changed nothing.
    expect(await one('跳过')).toBe(bare[0])
    await press('返回附加信息')
    await press('复刻海报2')
    await press('文字')
    await byNavigation()
    // Adding a text to the second poster ends the skipping for all: the first has its last price
    // (69 元) again, the second differs from its bare file, and the third, without layers, is equal
    // to it.
    expect(await all('合成')).toEqual([files.at(-1), expect.not.stringMatching(bare[1] ?? ''), bare[2]])

    // A picture that is still being read when the user goes on is added there, too.
    await press('返回附加信息')
    // Holds back the decoding of pictures inside the frame until the download step is on the page,
    // so the picture is certain to arrive late.
    await frame.locator('body').evaluate(() => {
      const { decode } = Image.prototype
      Image.prototype.decode = async function () {
        while (!document.querySelector('.download')) await new Promise(requestAnimationFrame)
        return decode.call(this)
      }
    })
    const chooser = page.waitForEvent('filechooser')
    await press('图片')
    await (await chooser).setFiles(join(samples, 'cover.png'))
    await byNavigation()
    // One image is the poster's own picture, the other the one that was added late.
    await expect.poll(() => frame.locator('.easel .poster image').count()).toBe(2)
  },
)
