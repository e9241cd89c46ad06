/*
 * Plays whole user journeys in the running program: a copy is turned into a video with subtitles,
 * then gets a cover and goes to publishing. Orders given to the test's cloud lose, delay, hold,
 * refuse or fail chosen requests, so each order has to be placed before the click that sends the
 * request; `met` tells that it arrived and `end()` lets it go on. The journeys close by comparing
 * the charges per kind, which shows whether a retry, a restart or a change of text was paid for
 * again. The helpers at the top measure where subtitles stand on the stage and in a finished film,
 * as fractions that can be compared.
 */
import { existsSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import type { CreationProject } from '#common/creation/projects.ts'
import { ffmpeg } from '#platform/cloud/studio/cutter.ts'
import { untilDraftsKept } from '../support/drafts.ts'
import { filmed } from '../support/films.ts'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { button, goTo, openStep, press, said } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'

/**
 * Frames are scaled to this size before their pixels are read, so the index arithmetic below
 * doesn't depend on the film's own resolution.
 */
const [WIDTH, HEIGHT] = [270, 480]

/** The bounds of all bright pixels in a frame of the film, relative to its size. */
async function brightPart(film: string, seconds: number) {
  // Raw rgb24 has no header and three bytes a pixel, row by row, which is what lets a pixel be
  // found by its index alone.
  const options = ['-vf', `scale=${WIDTH}:${HEIGHT}`, '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-']
  const pixels = await ffmpeg(['-ss', seconds, '-i', film, '-frames:v', 1, ...options])
  // Only the first byte of each pixel, its red, is tested. A blue clip has next to none, so it
  // stays out while light lettering passes; over a red clip this measure would take in the
  // background.
  const places = Array.from({ length: WIDTH * HEIGHT }, (_, at) => at).filter(at => (pixels[at * 3] ?? 0) > 150)
  // The far bound gets one added because it is the outer edge of the last pixel: columns 27 to 242
  // of 270 give 0.1 and 0.9. Without any bright pixel the bounds become Infinity and -Infinity,
  // which match no place on the stage.
  const range = (values: number[], size: number) =>
    [Math.min(...values) / size, (Math.max(...values) + 1) / size] as const
  // Place 1000 lies in column 1000 % 270 = 190 and in row floor(1000 / 270) = 3.
  const [left, right] = range(
    places.map(at => at % WIDTH),
    WIDTH,
  )
  const [top, bottom] = range(
    places.map(at => Math.floor(at / WIDTH)),
    HEIGHT,
  )
  return { left, right, top, bottom }
}

/** The bounds of the subtitles on the stage, relative to its size. */
async function captionPart({ page }: RunningProgram) {
  const stage = await page.getByLabel('原始视频素材').boundingBox()
  const caption = await page.getByRole('button', { name: /^字幕，/ }).boundingBox()
  if (!stage || !caption) throw new Error('There are no subtitles on the stage')
  // Both boxes are measured from the page's corner, so the stage's own offset is taken off first.
  // With a stage at x 100 that is 300 wide, a caption at x 130 that is 240 wide runs from 0.1 to
  // 0.9.
  const left = (caption.x - stage.x) / stage.width
  const top = (caption.y - stage.y) / stage.height
  return { left, right: left + caption.width / stage.width, top, bottom: top + caption.height / stage.height }
}

/**
 * Drags a button from its centre by a distance in page pixels; positive values go right and down.
 */
async function dragBy({ page }: RunningProgram, name: string | RegExp, x: number, y: number) {
  const box = await page.getByRole('button', { name }).boundingBox()
  if (!box) throw new Error(`${name} isn't there`)
  const from = { x: box.x + box.width / 2, y: box.y + box.height / 2 }
  await page.mouse.move(from.x, from.y)
  await page.mouse.down()
  // The way is split into eight moves, so the page sees a drag in progress and not a single jump.
  await page.mouse.move(from.x + x, from.y + y, { steps: 8 })
  await page.mouse.up()
}

hurriedJourney(
  'a copy becomes subtitles over a clip, and they stand in the video where they were dragged',
  patient,
  async ({ program }) => {
    const { page, cloud, downloads } = program
    const words = '价钱会被忘记\n用心会被记得'
    await goTo(program, '数字人视频')
    await goTo(program, '文案确认')
    // A function, because the program is killed and started again before its last use:
    // `program.page` has to be read anew, as a locator made now would stay tied to this run's
    // page.
    const copy = () => program.page.getByRole('textbox', { name: '文案内容' })
    await copy().fill(words)
    await press(program, '制作走心视频')

    await page.waitForURL(/heartfelt-make/)
    await page.getByLabel('选择原始视频').setInputFiles(await filmed(program, '门店.mp4', 'blue', 12))
    await said(program, '12.0秒 · 本机素材')
    await press(program, '温柔便签')
    await press(program, /更换/)
    await press(program, /温暖陪伴/)
    await press(program, '停止试听')
    await dragBy(program, /^字幕，/, -40, 130)
    await dragBy(program, '等比缩放字幕', 30, 15)
    await page.getByRole('button', { name: /^字幕，/ }).press('ArrowRight')
    // Measured after the drag, the scaling and the arrow key, so the comparison with the film
    // covers all three.
    const placed = await captionPart(program)

    // The order's answer is lost: the next click asks for the same video.
    cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/jobs' })
    // Keeps the job unfinished, so that the program is killed and started again while the video is
    // still being made.
    const held = cloud.order({ do: 'hold-jobs', kind: 'effects', stage: 'generating' })
    await press(program, '生成视频')
    await page
      .getByRole('alert')
      .getByText(/云端|网络|提交失败/)
      .waitFor()
    await press(program, '生成视频')
    await said(program, '正在生成…')
    // The kill gives no chance to save anything, so the drafts have to be kept before it; the next
    // start finds the running job through them.
    await untilDraftsKept(program)
    await program.kill({ browser: true })
    await program.startAgain()
    await goTo(program, '走心视频')
    await goTo(program, '视频制作')
    await said(program, '正在生成…')
    held.end()
    await said(program, '走心视频已生成，可直接下载')
    // Two clicks, a lost answer and a restart came to a single charge.
    expect(cloud.counts.chargesByKind).toEqual({ effects: 1 })

    const film = join(downloads, '走心.mp4')
    // The save dialog's answer is given before the click that opens it.
    await program.dialogs.answer('save', film)
    await press(program, '下载视频')
    await expect.poll(() => existsSync(film)).toBe(true)
    const made = await brightPart(film, 3)
    // A precision of 1.7 allows a difference of 10^-1.7 / 2, about 0.01 of the frame: under 3 of
    // its 270 columns and under 5 of its 480 rows.
    for (const side of ['left', 'right', 'top', 'bottom'] as const) expect(made[side]).toBeCloseTo(placed[side], 1.7)

    await press(program, '前往发布')
    await program.page.waitForURL(/cover/)
    await press(program, '选择杂志封面')
    await press(program, '生成封面')
    await button(program, /候选 3$/).waitFor()
    await goTo(program, '数字人视频')
    await goTo(program, '文案确认')
    await expect.poll(() => copy().inputValue()).toBe(words)

    // Another computer knows only the work, whose last job made the cover.
    await program.kill({ browser: true })
    // With its data folder moved away the program starts without local drafts, so the text, video
    // and cover checked from here on have to come from the cloud.
    renameSync(program.userData, join(program.home, 'first computer'))
    await program.startAgain()
    await program.page.getByRole('link', { name: '我的作品' }).click()
    await press(program, /^重新编辑.*走心/)
    await program.page.waitForURL(/heartfelt/)
    await goTo(program, '文案')
    await expect.poll(() => program.page.getByLabel('走心文案正文').inputValue()).toBe(words)
    await goTo(program, '视频制作')
    await press(program, '前往发布')
    await press(program, /候选 3$/)
    await program.page.getByRole('link', { name: '满意，前往发布' }).waitFor()
    // Opening the work on the new computer added the cover's charge from before and no second
    // video.
    expect(cloud.counts.chargesByKind).toEqual({ effects: 1, cover: 1 })
  },
)

hurriedJourney('a copy that came while the user was elsewhere is fetched, not paid again', async ({ program }) => {
  const { page, cloud } = program
  await goTo(program, '走心视频')
  await page.getByLabel('原创主题').fill('感谢老顾客')
  // Holds the request for the text on its way, so that the user can leave the screen before the
  // answer is there.
  const writing = cloud.order({ do: 'delay', path: '/v1/text/generate' })
  await press(program, '原创')
  await writing.met
  await page.getByRole('link', { name: '我的作品' }).click()
  // The URL changes before the screen does.
  await page.getByLabel('原创主题').waitFor({ state: 'detached' })
  // Released only once the screen is gone; earlier, the answer could still reach the field and
  // there would be nothing to query.
  writing.end()
  await said(program, '文案已生成，请回到原项目查询结果')
  await goTo(program, '走心视频')
  await press(program, '查询本次结果')
  await expect.poll(() => page.getByLabel('走心文案正文').inputValue()).not.toBe('')
  expect(await button(program, '查询本次结果').count()).toBe(0)
  expect(cloud.counts.chargesByKind).toEqual({ copy: 1 })

  // One that isn't fetched is in the way of a text for another video, and waits there while the history can't be reached.
  await goTo(program, '数字人视频')
  await page.getByRole('link', { name: '我有想法' }).click()
  await page.getByLabel('写下你的想法，或粘贴文案').fill('今天有新口味')
  // The text is written and charged but its answer is lost, and the lookup by key fails too. With
  // both ways closed the program can't show the text and has to offer the query button.
  cloud.order({ do: 'lose', when: 'after', path: '/v1/text/generate' })
  cloud.order({ do: 'lose', when: 'before', path: '/v1/text/requests/<key>' })
  await press(program, 'AI 加工')
  await button(program, '查询本次结果').waitFor()
  await goTo(program, '走心视频')
  // Makes the first attempt to store the waiting text in the history fail.
  const unsaved = cloud.order({ do: 'lose', when: 'before', path: '/v1/copy/history' })
  const topic = page.getByLabel('原创主题')
  await topic.fill('感谢新邻居')
  await press(program, '原创')
  await said(program, '上一条文案已写好，存入了“历史文案”。这一条还没有生成，请再点一次')
  await unsaved.met
  // One charge for the fetched text and one for the lost one: the click on the new topic has
  // ordered nothing yet.
  expect(cloud.counts.chargesByKind).toEqual({ copy: 2 })
  await page.getByRole('link', { name: '我的作品' }).click()
  // Without this wait the old screen's field could satisfy the wait after the return.
  await topic.waitFor({ state: 'detached' })
  await goTo(program, '走心视频')
  await topic.waitFor()
  await openStep(program, '文案确认')
  await press(program, '更多文案操作')
  await page.getByRole('menuitem', { name: '历史文案' }).click()
  await page.getByText('共 1 条历史文案').waitFor()
  expect(cloud.counts.chargesByKind).toEqual({ copy: 2 })
})

hurriedJourney(
  'a paid video is published after an order with another clip was refused, and one that ends elsewhere is there',
  patient,
  async ({ program }) => {
    const { cloud } = program
    const choose = async (name: string, colour: string) => {
      await program.page.getByLabel('选择原始视频').setInputFiles(await filmed(program, name, colour, 12))
      await program.page.getByRole('button', { name }).waitFor()
    }
    await goTo(program, '数字人视频')
    await goTo(program, '文案确认')
    await program.page.getByRole('textbox', { name: '文案内容' }).fill('价钱会被忘记\n用心会被记得')
    await press(program, '制作走心视频')
    await choose('门店.mp4', 'blue')
    await press(program, '生成视频')
    await said(program, '走心视频已生成，可直接下载')

    await choose('工厂.mp4', 'red')
    const refusal = { status: 402, body: { detail: '余额不足，请充值后再生成' } }
    // Both orders concern the same request: one has it refused before the cloud acts on it, the
    // other holds it until the user is on another screen. The refusal is thus told away from its
    // project first, and again as an alert inside it.
    cloud.order({ do: 'answer', when: 'before', method: 'POST', path: '/v1/jobs', ...refusal })
    const slow = cloud.order({ do: 'delay', method: 'POST', path: '/v1/jobs' })
    await press(program, '生成视频')
    await slow.met
    await program.page.getByRole('link', { name: '我的作品' }).click()
    await program.page.getByRole('heading', { name: '我的作品' }).waitFor()
    slow.end()
    await said(program, '走心视频未完成')
    await said(program, '余额不足，请充值后再生成')
    await goTo(program, '走心视频')
    await goTo(program, '视频制作')
    await program.page.getByRole('alert').getByText('余额不足，请充值后再生成').waitFor()
    // Going back to the earlier clip brings its paid video back; the count below still shows one
    // video.
    await press(program, '用回上次原素材')
    await said(program, '已生成')
    await press(program, '前往发布')
    await program.page.waitForURL(/cover/)
    await press(program, '生成封面')
    await program.page.getByRole('link', { name: '满意，前往发布' }).click()
    await program.page.waitForURL(/publish/)
    expect(cloud.counts.chargesByKind).toEqual({ effects: 1, cover: 1 })

    await goTo(program, '走心视频')
    await goTo(program, '视频制作')
    await choose('仓库.mp4', 'red')
    const uploading = cloud.order({ do: 'delay', method: 'POST', path: '/v1/assets' })
    await press(program, '生成视频')
    await uploading.met
    // Dialogs are held before the window is told to close, so that its question waits for the
    // answer. The answer chosen is to stay, which keeps the program running for the steps below.
    await program.dialogs.hold()
    program.closeWindow()
    await program.dialogs.answer('message', '留在此页')
    await said(program, '走心视频的素材还在上传，视频还没有提交，请稍候')
    await untilDraftsKept(program)
    await program.kill({ browser: true })
    // The upload is let go only after the kill, so the interrupted run can't go on to submit the
    // video. The next start therefore finds an order that failed and can be retried.
    uploading.end()
    await program.startAgain()
    await goTo(program, '走心视频')
    await goTo(program, '视频制作')
    await said(program, '提交失败，保留原请求后可重试')
    const held = cloud.order({ do: 'hold-jobs', kind: 'effects', stage: 'generating' })
    await press(program, '生成视频')
    await said(program, '正在生成…')
    await untilDraftsKept(program)
    await program.kill({ browser: true })
    await program.startAgain()
    await goTo(program, '走心视频')
    await goTo(program, '发布')
    await said(program, '走心视频正在准备，完成后即可制作封面。')
    held.end()
    await said(program, '走心视频已生成，可直接下载')
    await program.page.getByText('走心视频正在准备').waitFor({ state: 'hidden' })

    // The first clip is picked again, and has its video.
    await goTo(program, '视频制作')
    // Picks the file that was filmed earlier; `choose` would film it anew.
    await program.page.getByLabel('选择原始视频').setInputFiles(join(program.home, '门店.mp4'))
    await program.page.getByRole('button', { name: '门店.mp4' }).waitFor()
    // This label, unlike the plain one for generating, shows that a video was found for the clip.
    await button(program, '重新生成').waitFor()
    expect(cloud.counts.chargesByKind).toEqual({ effects: 2, cover: 1 })

    // One that fails while another project is open is told there, and not again when its own is opened.
    await choose('货架.mp4', 'red')
    cloud.order({ do: 'fail-job', kind: 'effects' })
    // The job is doomed already but held, so its failure comes only after the other project has
    // been opened.
    const doomed = cloud.order({ do: 'hold-jobs', kind: 'effects', stage: 'generating' })
    await press(program, '生成视频')
    await said(program, '正在生成…')
    await openStep(program, '文案确认')
    doomed.end()
    const notice = program.page.getByText('走心视频未完成', { exact: true })
    await notice.waitFor()
    await said(program, '生成失败，请重试')
    // Delays the job's lookup, which keeps the screen in its waiting state long enough to be
    // checked.
    const look = cloud.order({ do: 'delay', method: 'GET', path: '/v1/jobs/<id>' })
    await goTo(program, '走心视频')
    await goTo(program, '发布')
    await said(program, '走心视频正在准备，完成后即可制作封面。')
    await look.met
    // The notice shown earlier has to vanish before the lookup is released; otherwise the count
    // below couldn't tell it from a repeated one.
    await notice.waitFor({ state: 'detached' })
    look.end()
    await program.page.getByText('走心视频正在准备').waitFor({ state: 'hidden' })
    expect(await notice.count()).toBe(0)

    // It is ordered again in the list of works after its text was changed, and is there once that is back.
    const text = program.page.getByLabel('走心文案正文')
    const confirm = async (words: string) => {
      await goTo(program, '文案')
      await text.fill(words)
      await press(program, '确认文案，开始制作')
      await program.page.waitForURL(/heartfelt-make/)
    }
    await goTo(program, '文案')
    const ordered = await text.inputValue()
    await confirm('慢一点\n面包才会香')
    await program.page.getByRole('link', { name: '我的作品' }).click()
    await press(program, '重试')
    // Two videos were charged before, the failed one counted as the third, and the retry is the
    // fourth.
    await expect.poll(() => cloud.counts.chargesByKind.effects).toBe(4)
    await goTo(program, '走心视频')
    await confirm(ordered)
    await button(program, '重新生成').waitFor()
  },
)

hurriedJourney(
  'a title stays while its text does, and a cover counts for the video that it was made from',
  patient,
  async ({ program }) => {
    const { page, cloud } = program
    const [first, second] = ['价钱会被忘记\n用心会被记得', '慢一点\n面包才会香']
    // Confirms a text and waits for the making screen; it orders no video. The screen with the
    // text has to be open already.
    const film = async (text: string) => {
      await page.getByLabel('走心文案正文').fill(text)
      await press(program, '确认文案，开始制作')
      await page.waitForURL(/heartfelt-make/)
    }
    const title = page.getByRole('textbox', { name: '标题与话题' })
    const toPublishing = page.getByRole('link', { name: '满意，前往发布' })

    await goTo(program, '走心视频')
    await film(first)
    await page.getByLabel('选择原始视频').setInputFiles(await filmed(program, '门店.mp4', 'blue', 12))
    await press(program, '生成视频')
    await press(program, '前往发布')
    await press(program, '选择杂志封面')
    await title.fill('用心会被记得 #小店')
    await press(program, '生成封面')
    await toPublishing.waitFor()

    // Returns to the first text and checks that its video, title and cover are all still there.
    // The link to publishing stands for a cover that counts.
    const hasAll = async () => {
      await goTo(program, '文案')
      await film(first)
      await press(program, '前往发布')
      await expect.poll(() => title.inputValue()).toBe('用心会被记得 #小店')
      await toPublishing.waitFor()
    }
    await hasAll()
    await goTo(program, '文案')
    // A small change to the wording leaves the title in place.
    await film(first.replace('价钱', '价格'))
    await goTo(program, '发布')
    await expect.poll(() => title.inputValue()).toBe('用心会被记得 #小店')
    await goTo(program, '文案')
    await film(second)
    await hasAll()

    await goTo(program, '文案')
    await film(second)
    const held = cloud.order({ do: 'hold-jobs', kind: 'effects', stage: 'generating' })
    await press(program, '生成视频')
    await said(program, '正在生成…')
    await goTo(program, '发布')
    await title.fill('慢慢来 #面包')
    await press(program, '选择手账相片')
    // It would be paid for the film that is about to be replaced.
    expect(await button(program, '编辑').count()).toBe(0)
    held.end()
    await said(program, '走心视频已生成，可直接下载')
    await said(program, '当前显示上次封面；修改模板或文字后，点击生成更新。')
    // The title typed during the making is kept, while the old cover, though still displayed,
    // doesn't open the way to publishing for the new film.
    expect([await title.inputValue(), await toPublishing.count()]).toEqual(['慢慢来 #面包', 0])
    await page.getByRole('link', { name: '发布设置' }).click()
    await program.dialogs.answer('save', join(program.downloads, '走心.mp4'))
    await press(program, '复制信息去发布')
    await said(program, '已为你准备好发布文案和素材。')
    expect(await page.getByText(/^标题封面/).count()).toBe(0)
    await page.keyboard.press('Escape')
    await hasAll()
    expect(cloud.counts.chargesByKind).toEqual({ effects: 2, cover: 1 })

    // The cloud has deleted the second film since: the first one can't be published in its place.
    const projects = await program.call('cloudRequest', { method: 'GET', path: '/v1/creation/projects' })
    // Sorted newest first, so the first entry is the film of the second text, the one that is made
    // to expire.
    const films = (projects as CreationProject[])
      .flatMap(({ outputs }) => outputs.filter(({ role }) => role === 'video'))
      .sort((one, other) => other.asset.created_at - one.asset.created_at)
    cloud.order({ do: 'expire', id: films[0]?.asset.id ?? '' })
    await goTo(program, '文案')
    await film(second)
    // The plain label is back: the expired film no longer counts as made.
    await button(program, '生成视频').waitFor()
    await goTo(program, '发布')
    await said(program, '当前走心视频设置已更改，请回到视频制作重新生成。')
  },
)
