/*
 * Puts the poster forms through unusable pictures, changes in the user's library and a change of
 * scene during preparation, and then has a finished poster corrected by written wishes. Delayed
 * cloud requests fix the order of events that would otherwise be a race. The recorded requests
 * show what was really ordered, which the page alone couldn't prove. In each case the user's
 * entries must survive and a sentence must tell him what happened.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import type { ActiveOrder } from '#platform/cloud/index.ts'
import { hurriedJourney } from '../support/journey-shared.ts'
import { button, goTo, press, said } from '../support/moves.ts'
import { samples } from '../support/program.ts'
import { choosePicture, openPosters, poster, posterButton, pressPoster } from './moves.ts'

hurriedJourney(
  'what is no picture, or is one no longer, gets its sentence, and the form stays',
  async ({ program }) => {
    const { page } = program
    const frame = poster(program)
    await openPosters(program, 'product')
    await frame.getByLabel('商品名称').fill('海盐芝士面包')

    await pressPoster(program, /^选择商品图/)
    const picture = readFileSync(join(samples, 'shop.jpg'))
    const file = join(program.home, '面包.jpg')
    const tooLarge = Buffer.concat([picture, Buffer.alloc(11 * 1024 * 1024)])
    // Three files that can't be used: a picture cut off after 64 bytes, an empty one, and a whole
    // picture made more than 11 MiB large by zeros at its end, above the limit of 10MB.
    for (const bytes of [picture.subarray(0, 64), Buffer.alloc(0), tooLarge]) {
      writeFileSync(file, bytes)
      // The wait is set up before the press, or the event could be missed.
      const chooser = page.waitForEvent('filechooser')
      await pressPoster(program, '选择图片')
      await (await chooser).setFiles(file)
      const notice = frame.getByText('请选择10MB以内的PNG、JPG或WebP图片。')
      await notice.waitFor()
      expect(await posterButton(program, '添加').isDisabled()).toBe(true)
      // The sentence has to go before the next file, or the next round would find the old one and
      // prove nothing.
      await notice.waitFor({ state: 'hidden' })
    }
    await pressPoster(program, '取消')

    // Opens the empty library from the form, and adds a picture there.
    await pressPoster(program, '补充其它素材')
    const side = frame.getByRole('region', { name: '侧面' })
    await side.getByRole('button', { name: '从我的资料选择' }).click()
    await pressPoster(program, '门店图')
    await pressPoster(program, '打开我的资料')
    await page.locator('input[type=file]').setInputFiles([join(samples, 'shop.jpg'), join(samples, 'photo.jpg')])
    await page.getByLabel('第1张资产名称').fill('面包侧面')
    await page.getByLabel('第2张资产名称').fill('店主')
    await press(program, '保存图片')
    await button(program, '打开面包侧面详情').waitFor()
    await press(program, '关闭弹窗')
    // The library was opened from this filter, and the form comes back with it still chosen.
    await frame.getByRole('button', { name: '门店图', pressed: true }).waitFor()

    // The picture that was pressed last is taken, although another one is read sooner.
    const library = { method: 'GET', path: '/v1/brand-assets' }
    // Will hold three readings of the library, one for each press: 面包侧面, 店主 and 面包侧面 again.
    const held: ActiveOrder[] = []
    for (const name of [/^面包侧面/, /^店主/, /^面包侧面/]) {
      const reading = program.cloud.order({ do: 'delay', ...library })
      await pressPoster(program, name)
      // Going on only when the request has arrived ties each delay to its own press.
      await reading.met
      held.push(reading)
    }
    // Lets the second press finish first, while the first and the last are still waiting. Its
    // picture, 店主, must not end up in the slot.
    held[1]?.end()
    // Also yields the id that is needed below to delete the picture.
    const { items } = (await program.call('cloudRequest', library)) as { items: { id: string; name: string }[] }
    for (const reading of held) reading.end()
    await posterButton(program, '放大查看侧面').waitFor()
    await pressPoster(program, '补充其它素材')
    await side.getByRole('button', { name: '从我的资料选择' }).click()
    // The slot shows a picture whichever one won; only the library tells that it is the right one.
    await frame.getByRole('button', { name: /^面包侧面/, pressed: true }).waitFor()
    await pressPoster(program, '关闭')

    await pressPoster(program, /^选择商品图/)
    await pressPoster(program, '我的资料')
    await pressPoster(program, '面包侧面')
    await expect.poll(() => posterButton(program, '添加').isEnabled()).toBe(true)
    await frame.getByLabel('搜索名称').fill('蛋糕')
    // The name doesn't match the search, yet the chosen picture stays in view and chosen.
    await frame.getByRole('button', { name: '面包侧面', pressed: true }).waitFor()
    const { id } = items.find(({ name }) => name === '面包侧面') ?? {}
    // Deletes the picture past the page, which still shows it as chosen. Adding it must therefore
    // notice the change instead of using what the page remembers.
    await program.call('cloudRequest', { method: 'DELETE', path: `${library.path}/${id}` })
    await pressPoster(program, '添加')
    await frame.getByText('这张图片已变化，请重新选择。').waitFor()
    await pressPoster(program, '取消')

    // The refused picture has left its slot empty, while the other slot and the name are as
    // before.
    await posterButton(program, /^选择商品图/).waitFor()
    await posterButton(program, '放大查看侧面').waitFor()
    expect(await frame.getByLabel('商品名称').inputValue()).toBe('海盐芝士面包')

    // Pictures of another kind are made while these are being prepared.
    await choosePicture(program, /^选择商品图/, 'shop.jpg')
    await frame.getByLabel('主图类型').selectOption('白底商品')
    const planning = program.cloud.order({ do: 'delay', path: '/v1/posters/plans' })
    await pressPoster(program, '生成 1 张图片')
    // The user may leave only now, when the preparation is certain to be under way.
    await planning.met
    await openPosters(program, 'product')
    await pressPoster(program, '商品场景图')
    await goTo(program, '数字人视频')
    planning.end()
    const notOrdered = '准备期间您转到了其他海报，这次没有生成，请重新生成。'
    // He is on another screen by now, so the sentence has to appear outside the frame, too.
    await said(program, notOrdered)
    await openPosters(program, 'product')
    await pressPoster(program, '生成 1 张图片')
    await posterButton(program, /^查看.*大图$/).waitFor()
    await openPosters(program, 'product')
    await pressPoster(program, '主图')
    // The scene picture made in between has neither removed the sentence nor changed the settings
    // of the main picture.
    await frame.getByText(notOrdered).waitFor()
    expect(await frame.getByLabel('主图类型').inputValue()).toBe('白底商品')
  },
)

// Sends wishes of three kinds: a new price or title, which the page draws itself; a new
// background, which needs an order; and larger text, which a new picture wouldn't give. The number
// of orders after each tells whether the wish was handled on the page or by the cloud.
hurriedJourney(
  'a new title in words costs nothing; any other wish is ordered once, in those words',
  async ({ program }) => {
    const { cloud } = program
    const frame = poster(program)
    // The orders as the cloud received them, counted anew at each call.
    const orders = () => cloud.requests.filter(({ method, path }) => method === 'POST' && path === '/v1/posters/jobs')
    const ask = async (wish: string) => {
      await frame.getByLabel('调整要求').fill(wish)
      await pressPoster(program, '修改这张')
    }
    await openPosters(program, 'moments')
    await frame.getByLabel('店铺或商品名').fill('小满面包房')
    await frame.getByLabel('价格 / 优惠').fill('9元')
    await pressPoster(program, '生成 1 张海报')

    // Only the price itself is corrected, and the user is told so for as long as his request stands there.
    const [title, caption] = [frame.getByLabel('海报标题'), frame.getByLabel('朋友圈配文')]
    // Names the price twice, so a plain replacement of 9元 by 8元 throughout the poster would show
    // here.
    await title.fill('原价：9元，进店赠9元券')
    const written = await caption.inputValue()
    expect(written).toContain('现在只要9元')
    await ask('价格改成8元')
    const picture = posterButton(program, /^查看.*大图$/)
    await picture.getByText('8元').waitFor()
    await picture.getByText('原价：9元，进店赠9元券').waitFor()
    expect([await title.inputValue(), await caption.inputValue()]).toEqual(['原价：9元，进店赠9元券', written])
    const priceAlone = frame.getByText('标题、卖点和配文里写到的价格不会跟着改，请核对。')
    await priceAlone.waitFor()

    await ask('标题改成：周末第二只半价')
    await priceAlone.waitFor({ state: 'hidden' })
    await frame.getByText('文字已更新，没有调用生成模型。').waitFor()
    await posterButton(program, /^查看.*大图$/)
      .getByText('周末第二只半价')
      .waitFor()
    // Still the first order alone: neither the price nor the title needed a new picture.
    expect(orders()).toHaveLength(1)

    await ask('背景换成庭院')
    // The first poster, the typed title, the price, the title by wish and the background make five
    // versions.
    await frame.getByText('版本 5').waitFor()
    await posterButton(program, /^查看.*大图$/).waitFor()
    expect(orders().map(({ body }) => body?.revision)).toEqual(['', '背景换成庭院'])

    // A new picture wouldn't change the texts that the page draws, so this needs a second press; a double click is one.
    await frame.getByLabel('调整要求').fill('把文字放大一点')
    await posterButton(program, '修改这张').dblclick()
    await frame.getByText('海报上的文字请单独改').waitFor()
    await frame.getByText('版本 5').waitFor()
    // The double click has brought only the hint: still version 5 and two orders.
    expect(orders()).toHaveLength(2)
    await pressPoster(program, '修改这张')
    await frame.getByText('版本 6').waitFor()
    await posterButton(program, /^查看.*大图$/).waitFor()
    expect(orders().map(({ body }) => body?.revision)).toEqual(['', '背景换成庭院', '把文字放大一点'])
  },
)
