/*
 * Takes one remake from the reference picture to the saved files and compares those files with the
 * screen, pixel by pixel. The cloud's jobs are held so that the first poster can be saved while
 * the others are still running, and let go before the texts are edited. The file saved early
 * serves as the plain picture against which the later one must differ. Files and screenshots are
 * first scaled to one size, since pixels can only be compared at equal places.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { createCanvas, loadImage } from '@napi-rs/canvas'
import { unzipSync } from 'fflate'
import { expect } from 'vitest'
import { fineJourney, patient } from '../support/journey.ts'
import { addBrandImage, goTo } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'
import { choosePicture, poster, posterButton, pressPoster } from './moves.ts'

/** A picture as large as the smallest preview, in which a text in another typeface still differs. */
async function lookOf(file: Uint8Array) {
  // Every picture is stretched to these 76,800 pixels, whatever its own size, so equal indexes
  // mean equal places.
  const [width, height] = [240, 320]
  const context = createCanvas(width, height).getContext('2d')
  context.imageSmoothingQuality = 'high'
  context.drawImage(await loadImage(Buffer.from(file)), 0, 0, width, height)
  return context.getImageData(0, 0, width, height).data
}
/**
 * Four bytes for each pixel. The comparison looks at the first of the four, red, and counts a
 * pixel if it differs by more than 48: 100 against 140 is equal, 100 against 160 is not.
 */
type Look = Awaited<ReturnType<typeof lookOf>>
/** The number of pixels that differ. */
const difference = (one: Look, other: Look) =>
  one.filter((value, at) => at % 4 === 0 && Math.abs(value - (other[at] ?? 0)) > 48).length

const ORDERS = { method: 'POST', path: '/v1/posters/jobs' }

/** Orders a set whose first poster is finished while the others are held. Returns the order that holds them. */
async function orderWithOneAhead({ cloud }: RunningProgram, order: () => Promise<void>) {
  const first = cloud.order({ do: 'delay', ...ORDERS })
  await order()
  await first.met
  const second = cloud.order({ do: 'delay', ...ORDERS })
  // Read while the first order is still held, so that its two pictures come on top: from 4, the
  // poll waits for 6.
  const { assets } = cloud.counts
  first.end()
  await second.met
  // Each request lets the cloud's jobs proceed. It paints two pictures: the bare one, and one with the texts.
  await expect.poll(() => fetch(cloud.origin).then(() => cloud.counts.assets)).toBe(assets + 2)
  // Must stand before the second order is released, or that job could run through.
  const others = cloud.order({ do: 'hold-jobs', kind: 'poster', stage: 'queued' })
  second.end()
  return others
}

fineJourney(
  'a remake is saved while others run, gets a text and a code, and all are saved as they are shown',
  patient,
  async ({ program }) => {
    const { page, dialogs, downloads } = program
    const frame = poster(program)
    const press = (name: string | RegExp) => pressPoster(program, name)
    await addBrandImage(program, '微信二维码', 'qr', 'cover.png')
    await goTo(program, '海报获客')
    await choosePicture(program, /^选择参考海报/, 'shop.jpg')
    await press('添加替换素材')
    await choosePicture(program, '产品', 'cover.png')
    await frame.getByText('替换文案', { exact: true }).first().click()
    await frame.getByLabel('替换文案').fill('周末第二只半价')
    await press('3 张')
    const others = await orderWithOneAhead(program, () => press('生成 3 张海报'))

    // The list of results neither scrolls nor snaps while the mouse button is down.
    await posterButton(program, '查看复刻海报1大图').hover()
    await page.mouse.down()
    // Scrolling and snapping show up when the page is next drawn, so two frames pass before the
    // position is read.
    const scrolled = await frame.locator('.outputs').evaluate(async list => {
      for (let i = 0; i < 2; i++) await new Promise(requestAnimationFrame)
      return list.scrollTop
    })
    expect(scrolled).toBe(0)
    await page.mouse.up()
    await press('关闭')

    await press('下载海报')
    const single = join(downloads, '第一张.png')
    await dialogs.answer('save', single)
    await press('下载文件')
    await frame.getByText('海报导出已完成。').waitFor()
    // Looked at before any text or code is added.
    const plain = await lookOf(readFileSync(single))
    others.end()

    await press('返回附加信息')
    await press('文字')
    await frame.getByLabel('字体').selectOption('马善政楷书')
    await frame.getByLabel('字号').fill('120')
    await press('二维码')
    await press(/微信二维码/)
    const code = posterButton(program, '编辑二维码')
    const place = () => code.evaluate(element => element.style.left)
    const before = await place()
    await code.hover()
    await page.mouse.down()
    // The dragged code lies under the pointer and may cover this button, so the usual check that
    // the target can be reached is skipped.
    await posterButton(program, /^编辑欢迎到店/).hover({ force: true })
    await page.mouse.up()
    expect(await place()).not.toBe(before)
    await press('撤销')
    // A single undo takes back the whole drag.
    expect(await place()).toBe(before)

    await press('确认合成，去下载')
    await frame.getByLabel('下载范围').selectOption({ label: '全部已完成 · 3 张 ZIP' })
    // Taken before the export, from the same state that the file is made of.
    const shown = await frame.locator('.poster').first().screenshot()
    const archive = join(downloads, '图组.zip')
    await dialogs.answer('save', archive)
    await press('下载文件')
    await frame.getByText('海报导出已完成。').waitFor()
    const files = unzipSync(readFileSync(archive))
    expect(Object.keys(files)).toEqual(['01-复刻海报1.png', '02-复刻海报2.png', '03-复刻海报3.png'])
    const [first = new Uint8Array()] = Object.values(files)
    // The added text and code must change over 1000 pixels, whereas file and screen may differ in
    // fewer than 150, which leaves room for smoothed edges.
    expect(difference(await lookOf(first), plain)).toBeGreaterThan(1000)
    expect(difference(await lookOf(first), await lookOf(shown))).toBeLessThan(150)
  },
)
