// biome-ignore-all lint: temporary
import { hurriedJourney, patient } from '../support/journey.ts'
import { choosePicture, openPosters, poster, posterButton, pressPoster } from './moves.ts'

// Fills in four scenes one after the other and leaves screenshots in `/tmp` to be looked at. It
// compares nothing itself, so it fails only if a step can't be carried out.
hurriedJourney('look', patient, async ({ program }) => {
  const { page } = program
  page.setDefaultTimeout(12000)
  const frame = poster(program)
  // The pause lets the page settle before the picture is taken.
  const shot = async (name: string) => { await page.waitForTimeout(700); await page.screenshot({ path: `/tmp/r5-real-${name}.png` }) }
  // Asks every 200 ms and is content with more pictures than wanted. It sets no limit of its own,
  // so a missing picture is ended by the journey's.
  const ready = async (count: number) => { for (;;) { if (await posterButton(program, /^查看.*大图$/).count() >= count) return; await page.waitForTimeout(200) } }
  // If the size can't be set, the journey goes on with the one it has.
  await page.setViewportSize({ width: 1680, height: 978 }).catch(() => {})
  await openPosters(program, 'moments')
  await frame.getByLabel('店铺或商品名').fill('阿婆牛肉面馆')
  await frame.getByLabel('价格 / 优惠').fill('大碗 22 元')
  await frame.getByLabel('图片数量').selectOption('3')
  await pressPoster(program, /^生成 3/)
  await ready(3)
  await shot('moments')

  await openPosters(program, 'activity')
  await frame.getByLabel('活动主题').fill('小满杂货铺三周年')
  await frame.getByLabel('价格 / 优惠').fill('全场八折')
  await frame.getByLabel('活动内容').fill('进店就送手作小礼物，送完为止')
  await frame.getByLabel('开始日期').fill('2026-10-01')
  await frame.getByLabel('结束日期').fill('2026-10-08')
  await frame.getByLabel('适用条件').fill('每人限领一份')
  await frame.getByLabel('门店地址或联系方式').fill('建设路 18 号')
  // The ratio may be a button or a labelled field, and `first` settles it if both match.
  await frame.getByRole('button', { name: '1:1', exact: true }).or(frame.getByLabel('1:1')).first().click()
  await pressPoster(program, /^生成 1/)
  await ready(1)
  await shot('activity')
  await posterButton(program, /^查看.*大图$/).first().click()
  await shot('activity-large')
  // Closes the large view, so that the title can be reached.
  await page.keyboard.press('Escape')
  await frame.getByLabel('海报标题').fill('小满杂货铺三周年庆')
  await frame.getByLabel('海报标题').blur()
  await shot('activity-edited')

  await openPosters(program, 'product')
  await choosePicture(program, /^选择商品图/, 'shop.jpg')
  await frame.getByLabel('商品名称').fill('海盐芝士面包')
  await frame.getByLabel('价格 / 优惠').fill('¥19.9')
  // Five selling points, one on each line.
  await frame.getByLabel('核心卖点').fill('每天清晨现烤\n不加防腐剂\n海盐淡奶油夹心\n外卖半小时送到\n老顾客都说好')
  await pressPoster(program, /^生成 1/)
  await ready(1)
  await shot('product')
  await pressPoster(program, '重做这张')
  // Awaited before the count, which the earlier picture could already satisfy.
  await frame.getByText('版本 2').waitFor()
  await ready(1)
  await shot('product-redo')

  await openPosters(program, 'remake')
  await page.waitForTimeout(300)
  await shot('remake-setup')
})
