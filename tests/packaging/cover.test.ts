/*
 * Drives two areas of the running program through its page: the cover designer and the library of
 * brand images it takes logos from. The first journey makes a talking video, uploads a logo,
 * generates covers from a frame of the film and then edits one. The second works in the library
 * alone, and the third in the template picker, with a catalogue answered by the test. The page
 * shows what a user gets, while `cloud.requests` and `cloud.counts` show what was ordered and
 * paid. Steps build on one another, so candidate numbers and charge counts depend on the order
 * above them.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Locator } from 'playwright-core'
import { expect } from 'vitest'
import type { GenerationJob } from '#common/creation/jobs.ts'
import { covers } from '#platform/cloud/catalog/covers.ts'
import { hurriedJourney, journey, patient } from '../support/journey-shared.ts'
import { type RunningProgram, samples } from '../support/program.ts'
import { addBrandImage, button, goTo, makeTalkingVideo, openTab, press, said } from './moves.ts'

const field = ({ page }: RunningProgram, name: string) => page.getByLabel(name, { exact: true })
/**
 * Returns the order bodies themselves, oldest first, so `at(-1)` is the latest cover order. The
 * empty array drops a request from the result, which makes `flatMap` filter and map in one pass.
 */
const coverOrders = ({ cloud }: RunningProgram) =>
  cloud.requests.flatMap(({ path, body }) => (path === '/v1/jobs' && body?.kind === 'cover' ? body : []))
/**
 * `naturalWidth` is 0 while a picture is loading and after it has failed, so an `img` element that
 * is merely present doesn't count.
 */
const isLoaded = (picture: Locator) => picture.evaluate(img => img instanceof HTMLImageElement && img.naturalWidth > 0)

async function pickFile(program: RunningProgram, sample: string) {
  // Playwright refuses a locator that matches several elements here, so one file input at a time
  // may be on the page.
  await program.page.locator('input[type=file]').setInputFiles(join(samples, sample))
}

async function openBrandImages(program: RunningProgram) {
  await program.page.evaluate(() => location.assign('#/my-context'))
  await openTab(program, '图片资料')
}

/**
 * Needs a library without logos, because it waits for the empty notice first. It returns once the
 * tile of the saved picture is there, so callers can open it at once.
 */
async function uploadLogo(program: RunningProgram) {
  await openBrandImages(program)
  await press(program, 'Logo')
  await said(program, '暂无Logo图片。')
  await pickFile(program, 'shop.jpg')
  await field(program, '第1张资产名称').fill('小满标志')
  await press(program, '保存图片')
  await button(program, '打开小满标志详情').waitFor()
}

hurriedJourney(
  'a cover with a logo is chosen among four and edited, and each can be had again; previews are free',
  patient,
  async ({ program }) => {
    await makeTalkingVideo(program)
    const { page, cloud } = program
    await uploadLogo(program)
    await goTo(program, '数字人视频')
    await goTo(program, '封面设计')

    await press(program, '查看全部模板')
    await field(program, '搜索封面模板').fill('品牌')
    await page.getByRole('dialog').getByRole('button', { name: '选择品牌门店' }).click()
    await press(program, '确认选择')
    await said(program, '请从素材库选择品牌标志')
    // `selectOption` returns the values it selected. The function is called again after the
    // picture was replaced, and that second value is the one the order must carry.
    const chooseLogo = () => field(program, '品牌标志').selectOption({ label: '小满标志 · 我的资料' })
    await chooseLogo()
    const film = field(program, '封面原画面预览')
    // A `readyState` above 0 means the metadata has arrived. Before that, `duration` is NaN and
    // the frame times below would be useless.
    await expect.poll(() => film.evaluate((video: HTMLVideoElement) => video.readyState)).toBeGreaterThan(0)
    const takeFrameAt = async (time: number) => {
      // `void` makes the callback return undefined, so that Playwright needn't serialise the video
      // element that `Object.assign` returns.
      await film.evaluate((video: HTMLVideoElement, currentTime) => void Object.assign(video, { currentTime }), time)
      await press(program, '使用当前画面')
    }
    // A cover can't be made of the very end, where a film stops that was played.
    const end = await film.evaluate((video: HTMLVideoElement) => video.duration)
    await takeFrameAt(end)
    // For a film of 6 s, the field has to show 5.9; `toBeCloseTo` allows a difference of less than
    // 0.005.
    expect(Number(await field(program, '取画面时间').inputValue())).toBeCloseTo(end - 0.1)
    // This second frame replaces the first, and its time is what the order is checked for below.
    await takeFrameAt(3.2)
    const title = page.getByRole('textbox', { name: '发布标题与话题' })
    await title.fill('刚出炉的面包 #烘焙')

    // Replacing the picture behind the chosen logo makes that choice invalid, although the asset
    // keeps its name. The designer must notice this on return instead of ordering with the former
    // picture.
    await openBrandImages(program)
    await press(program, '打开小满标志详情')
    await pickFile(program, 'cover.png')
    await press(program, '保存修改')
    await said(program, '已保存')
    await goTo(program, '数字人视频')
    await goTo(program, '封面设计')
    // Options of a closed select don't count as visible, so the wait is for `attached`.
    await field(program, '品牌标志').getByText('所选图片已不可用').waitFor({ state: 'attached' })
    await press(program, '生成封面')
    await said(program, '所选图片已不可用，请在封面设置中重新选择')
    const [logo] = await chooseLogo()
    await press(program, '生成封面')

    await press(program, /候选 3$/)
    await page.getByRole('button', { name: /候选 3$/, pressed: true }).waitFor()
    await page.getByRole('link', { name: '满意，前往发布' }).waitFor()
    // `toMatchObject` also compares the length of an array. The single entry thus proves that the
    // press refused above sent no order.
    expect(coverOrders(program)).toMatchObject([
      { cover_candidate_count: 4, cover_source: { frame_time_s: 3.2 }, cover_image_assets: { logo } },
    ])
    expect(await title.inputValue()).toBe('刚出炉的面包 #烘焙')

    // Selecting another cover doesn't change the one in the editor.
    await press(program, '选择杂志封面')
    await press(program, '编辑')
    // Waits for the notice of an updated preview, then returns the bytes of the picture. `fetch`
    // runs in the test process and not in the page, so `src` must be an address that works there;
    // a missing one becomes an empty string, which `fetch` rejects.
    const preview = async () => {
      await said(program, '预览已更新')
      const address = await page.getByAltText('封面编辑预览').getAttribute('src')
      return Buffer.from(await (await fetch(address ?? '')).arrayBuffer())
    }
    // An empty text must be refused in the dialog. The charge count of 1 further down also covers
    // this attempt.
    await field(program, '内容').fill('')
    await press(program, '确认并生成')
    await page
      .getByRole('dialog')
      .getByText(/^请填写/)
      .waitFor()
    await field(program, '内容').fill('周末半价')
    const retitled = await preview()
    const frame = page.getByRole('button', { name: /^选择文字/, pressed: true })
    // Drags the selected text to the centre of the preview. `force` skips the check that the
    // picture itself receives the pointer, since the text may lie over it during the drag.
    await frame.hover()
    await page.mouse.down()
    await page.getByAltText('封面编辑预览').hover({ force: true })
    await page.mouse.up()
    // The pattern demands a minus sign, so the text must have moved up and not merely somewhere.
    await page.getByText(/^纵向位移 · -\d+$/).waitFor()
    // Compares bytes, so a move that changed the number but not the rendered picture would fail.
    expect((await preview()).equals(retitled)).toBe(false)
    await press(program, '撤销')
    await said(program, '纵向位移 · 0')
    // One charge for the four candidates; the previews so far have added none.
    expect(cloud.counts.chargesByKind.cover).toBe(1)

    await press(program, '确认并生成')
    // The edited cover comes first, and the four before it stay.
    const chosen = (number: number) => page.getByRole('button', { name: `候选 ${number}`, pressed: true })
    await chosen(1).waitFor()
    // After the undo, the design is that of `retitled` again. The downloaded file must equal that
    // preview byte for byte, so the user gets what the editor showed.
    const file = join(program.downloads, '封面.png')
    await program.dialogs.answer('save', file)
    await press(program, '下载封面')
    await said(program, '下载已开始')
    expect(readFileSync(file).equals(retitled)).toBe(true)
    expect(coverOrders(program).at(-1)).toMatchObject({ cover_content: { headline: '周末半价' } })

    // With the edited cover in front there are 1 + 4 = 5, so number 5 is the last of the first
    // four.
    await press(program, /候选 5$/)
    await chosen(5).waitFor()
    await press(program, '使用当前文案')
    await goTo(program, '作品发布')
    await goTo(program, '封面设计')
    await press(program, /候选 1$/)
    await chosen(1).waitFor()
    await press(program, '编辑')
    // Candidate 1 must bring back its own text after another candidate was chosen and the screen
    // was left.
    expect(await field(program, '内容').inputValue()).toBe('周末半价')
    await press(program, '取消')
    await page.getByRole('link', { name: '满意，前往发布' }).waitFor()
    // Two charges: the four candidates and the edited cover. Opening the editor again and
    // cancelling adds nothing.
    expect(cloud.counts.chargesByKind.cover).toBe(2)

    // Holds the answer back until `end()`. `met` resolves when the request has come in, so the
    // disabled candidate is checked while the title is being written.
    const writing = cloud.order({ do: 'delay', path: '/v1/text/generate' })
    await press(program, '生成标题')
    await writing.met
    expect(await button(program, /候选 5$/).isDisabled()).toBe(true)
    writing.end()
    await said(program, '标题已生成')
    expect(await title.inputValue()).not.toBe('刚出炉的面包 #烘焙')
    await press(program, '恢复原标题')
    expect(await title.inputValue()).toBe('刚出炉的面包 #烘焙')

    // Another cover is made from the phone.
    await goTo(program, '作品发布')
    // Repeats the latest order under a key of its own, so that it counts as a new order and not as
    // a repetition.
    const order = { method: 'POST', path: '/v1/jobs', body: coverOrders(program).at(-1), idempotencyKey: 'phone-cover' }
    const { id } = (await program.call('cloudRequest', order)) as GenerationJob
    const read = () => program.call('cloudRequest', { method: 'GET', path: `/v1/jobs/${id}` })
    await expect.poll(read, patient).toMatchObject({ status: 'succeeded' })
    await goTo(program, '封面设计')
    // The page held 5 covers, so the one ordered outside it must arrive as a sixth.
    await button(program, /候选 6$/).waitFor()
  },
)

journey('a brand image is renamed, replaced and deleted', async ({ program }) => {
  await program.signIn()
  const { page, cloud } = program
  await page.setViewportSize({ width: 1000, height: 700 })
  // The 13 pictures make the list longer than this small window shows, without which it couldn't
  // scroll. They are products, so `uploadLogo` still finds no logos.
  for (let bread = 1; bread <= 13; bread++) await addBrandImage(program, `面包${bread}`, 'product', 'shop.jpg')
  await uploadLogo(program)
  await press(program, '打开小满标志详情')
  await field(program, '资产名称').fill('门头')
  await field(program, '类型').selectOption('门店图')
  await pickFile(program, 'cover.png')
  // The picked file is shown under its file name before saving; after saving, the picture goes by
  // the asset's name.
  await page.getByAltText('cover.png').waitFor()
  await press(program, '保存修改')
  await expect.poll(() => isLoaded(page.getByAltText('门头'))).toBe(true)
  await press(program, '返回图片资料')
  // The asset was the only logo, so changing its type must empty that group.
  await said(program, '暂无Logo图片。')
  await press(program, '门店图')
  await press(program, '打开门头详情')

  // Without `times: 'all'` the refusal is used up by the first attempt. The second press on the
  // same button therefore succeeds.
  cloud.order({
    do: 'answer',
    when: 'before',
    method: 'DELETE',
    path: '/v1/*',
    status: 409,
    body: { detail: '稍后再删' },
  })
  await press(program, '删除资产')
  await press(program, '删除')
  await said(program, '稍后再删')
  await press(program, '删除')
  await said(program, '暂无门店图图片。')

  // The list keeps its scroll position after a picture was opened or deleted.
  await press(program, '全部')
  const list = page.getByRole('group', { name: '图片资料' })
  const place = () => list.evaluate(grid => grid.scrollTop)
  await list.evaluate(grid => grid.scrollTo(0, 40))
  // This tile must be fully in view at position 40. Otherwise Playwright would scroll to it before
  // clicking, and the comparison with 40 would fail. The locator is resolved anew at each use, so
  // it also serves for the deletion.
  const inSight = list.getByRole('button').nth(6)
  await inSight.click()
  await press(program, '返回图片资料')
  expect(await place()).toBe(40)
  await inSight.click()
  await press(program, '删除资产')
  await press(program, '删除')
  await list.waitFor()
  expect(await place()).toBe(40)
})

journey(
  'a preview that fails costs only its tile, and a pick that is not confirmed is forgotten',
  async ({ program }) => {
    const { page, cloud } = program
    const preview_url = `${cloud.origin}/media/cover-templates/${'0'.repeat(64)}.webp`
    // Replaces nothing but the preview address. Names and ids stay those of `covers`, where the
    // expected id is looked up at the end.
    const templates = covers.map(cover => ({ ...cover, preview_url }))
    const catalogue = { path: '/v1/cover-templates/static', body: { schema_version: 1, templates } }
    cloud.order({ do: 'answer', when: 'before', status: 200, times: 'all', ...catalogue })
    // Must be placed before signing in, so that the defaults can arrive at a chosen moment: while
    // a pick in the dialog is still unconfirmed.
    const defaults = cloud.order({ do: 'delay', method: 'GET', path: '/v1/me/default-settings', times: 'all' })
    await program.signIn()
    await goTo(program, '数字人视频')
    await goTo(program, '封面设计')
    await button(program, '选择主理人专访').getByText('图片暂不可用').waitFor()
    // A built-in picture replaces the missing preview; loading it is retried once.
    const shipped = page.getByAltText('品牌门店预览')
    // The first error leads to another load, the second uses up the retry. Only then does the tile
    // give up its picture.
    for (let load = 0; load < 2; load++) {
      await expect.poll(() => isLoaded(shipped)).toBe(true)
      await shipped.dispatchEvent('error')
    }
    await button(program, '选择品牌门店').getByText('图片暂不可用').waitFor()

    await press(program, '查看全部模板')
    await page.getByRole('dialog').getByRole('button', { name: '选择杂志封面' }).click()
    defaults.end()
    // The enabled button shows that the defaults have arrived. It is waited for as `attached`
    // because the dialog is still open, and the unconfirmed pick must survive this.
    await page.locator('[aria-label="将当前封面设为默认"]:enabled').waitFor({ state: 'attached' })
    await press(program, '确认选择')
    await said(program, '当前选择：杂志封面')
    await press(program, '查看全部模板')
    // Cancelling must drop this pick: the reopened dialog has to name the cover confirmed before.
    await page.getByRole('dialog').getByRole('button', { name: '选择四角海报' }).click()
    await page.getByText('已选择：四角海报').waitFor()
    await press(program, '取消')
    await press(program, '查看全部模板')
    await page.getByText('已选择：杂志封面').waitFor()
    await press(program, '取消')

    await press(program, '将当前封面设为默认')
    await said(program, '已设为默认封面')
    const magazine = covers.find(({ name }) => name === '杂志封面')
    expect(cloud.requests.findLast(({ body }) => body?.category === 'cover')?.body).toMatchObject({
      value: magazine?.id,
    })
  },
)
