/*
 * Follows a work from the script to publishing and beyond, with the program killed while jobs are
 * still running. The first journey regrades a film, changes its music, makes title and cover,
 * downloads everything, and reopens the work after its sources have expired and on an empty
 * computer. The second checks that outdated results stay marked as such and that a newer job wins
 * over an older one. Before a kill, the test waits until the order and the drafts are kept, since
 * a restart can only resume from those. The charges at the end show whether anything was ordered
 * twice.
 */
import { readFileSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import type { CreationProject } from '#common/creation/projects.ts'
import { ffmpeg } from '#platform/cloud/studio/cutter.ts'
import { untilDraftsKept } from '../support/drafts.ts'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { type RunningProgram, samples } from '../support/program.ts'
import { button, generateFilm, goTo, hurryPage, makeTalkingVideo, openTab, press, said } from './moves.ts'

const link = ({ page }: RunningProgram, name: string) => page.getByRole('link', { name })
/**
 * Returns the bodies in the order they were sent, so the first and second film can be told apart
 * by position.
 */
const orders = ({ cloud }: RunningProgram, kind: string) =>
  cloud.requests.filter(({ path, body }) => path === '/v1/jobs' && body?.kind === kind).map(({ body }) => body)

/** Waits until the page polls the latest order: by then it is in the draft. A cover is queried once before that. */
const untilFollowed = ({ cloud }: RunningProgram) =>
  expect
    .poll(() => {
      const asked = cloud.requests.flatMap(({ path }) => (path.startsWith('/v1/jobs') ? path : []))
      // Two equal paths in a row mean polling. After `/v1/jobs`, `/v1/jobs/<id>`, `/v1/jobs/<id>`
      // the id is returned, while one query less gives an empty string. The pattern also rejects
      // repeated requests to the bare path.
      const [last = '', before] = asked.reverse()
      return last === before ? last : ''
    })
    .toMatch(/^\/v1\/jobs\/[0-9a-f]{32}$/)

/**
 * The drafts must be stored before the kill, or their loss would be no fault of the restart. Page
 * objects taken before this call are dead afterwards, so callers have to read `program.page`
 * again.
 */
async function powerCut(program: RunningProgram) {
  await untilDraftsKept(program)
  await program.kill({ browser: true })
  await program.startAgain()
  await hurryPage(program)
}

async function chooseTrack(program: RunningProgram, name: string) {
  await program.page.getByRole('radio', { name }).check()
  await press(program, '使用音乐')
  await program.page.getByRole('heading', { name: `内置 · ${name}` }).waitFor()
}

/** The difference between red and blue in the middle of a film, where it has no text. */
async function warmthOf(film: string) {
  const middle = ['-vf', 'crop=iw:ih*0.4:0:ih*0.25,scale=1:1:flags=area', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-']
  const [red = 0, , blue = 0] = await ffmpeg(['-ss', 1, '-i', film, '-frames:v', 1, ...middle])
  return red - blue
}

hurriedJourney('from a script to the finished work, with a power cut on the way', patient, async ({ program }) => {
  await makeTalkingVideo(program)
  await openTab(program, '达芬奇调色')
  await press(program, '更换模板')
  await press(program, /美食暖调食欲款/)
  await press(program, '确认选择')
  await openTab(program, '背景音乐')
  await press(program, '温暖陪伴')
  await chooseTrack(program, '温暖陪伴')
  // One step to the right gives the volume of 0.4 that the first order is checked for.
  await program.page.getByRole('slider', { name: '背景音乐音量' }).press('ArrowRight')
  await generateFilm(program)

  // Selecting other music doesn't change the video; only "更换 BGM" does, which has nothing to order before.
  await openTab(program, '达芬奇调色')
  await press(program, '更换 BGM')
  await said(program, '请先更换音乐或调整音量')
  await press(program, '更换音乐')
  await press(program, '内置音乐')
  await chooseTrack(program, '午后爵士')
  await said(program, '背景音乐已更改，点击“更换 BGM”后更新成片。')
  await press(program, '更换 BGM')
  await expect.poll(() => orders(program, 'effects')).toHaveLength(2)
  // The click waits until the link is there, and with it the new film.
  await link(program, '下一步：标题与封面').click()
  const [first, second] = orders(program, 'effects')
  expect(first).toMatchObject({ grade: 25, bgm_volume: 0.4 })
  // The change of music is ordered as a remix, with another track than the first.
  expect(second).toMatchObject({ remix: true })
  expect(second?.bgm_id).not.toBe(first?.bgm_id)

  await press(program, '生成标题')
  // A function, since the page it looks in is replaced by the power cut.
  const titleField = () => program.page.getByRole('textbox', { name: '发布标题与话题' })
  await expect.poll(() => titleField().inputValue()).toContain('#')
  const title = await titleField().inputValue()
  // Holds the cover in the making, so that the power fails after it was charged and before it has
  // arrived.
  const held = program.cloud.order({ do: 'hold-jobs', kind: 'cover', stage: 'generating' })
  await press(program, '生成封面')
  await expect.poll(() => program.cloud.counts.chargesByKind.cover).toBe(1)
  await untilFollowed(program)
  await powerCut(program)
  // The progress bar must come back by itself: nothing was pressed since the restart.
  await program.page.getByRole('progressbar').waitFor()
  held.end()
  await goTo(program, '数字人视频')
  await goTo(program, '封面设计')
  await link(program, '满意，前往发布').click()

  // Taken only now, because the power cut has replaced the page.
  const { page, dialogs, downloads, cloud } = program
  const film = join(downloads, '成片.mp4')
  await dialogs.answer('save', film)
  await press(program, '复制信息去发布')
  await said(program, '已为你准备好发布文案和素材。')
  await press(program, '知道了')
  // A PNG file starts with one byte outside ASCII, followed by the letters checked here.
  expect(readFileSync(join(downloads, 'Morvia封面.png')).subarray(1, 4).toString()).toBe('PNG')
  // The chosen grade is a warm one. The margin of 5 keeps small shifts from encoding from passing
  // as a grade.
  expect(await warmthOf(film)).toBeGreaterThan((await warmthOf(join(samples, 'talk.mp4'))) + 5)
  await press(program, '复制信息去发布')
  await said(program, '重复下载提醒')
  await press(program, '取消')
  await press(program, '多平台发布')
  const note = page.getByRole('textbox', { name: '账号备注' })
  await said(program, '请先扫码添加发布账号。')
  await note.click()
  await note.press('ControlOrMeta+v')
  // Pasting is the proof that the title generated before the power cut reached the clipboard.
  await expect.poll(() => note.inputValue()).toBe(title)
  await press(program, '关闭弹窗')

  await press(program, '完成作品')
  await press(program, '完成并开始新项目')
  await page.waitForURL(/#\/$/)
  await link(program, '我的作品').click()
  await page.getByRole('img', { name: '作品封面' }).waitFor()

  // Weeks later the cloud has deleted the original.
  const projects = (await program.call('cloudRequest', {
    method: 'GET',
    path: '/v1/creation/projects',
  })) as CreationProject[]
  // The first project with a source is the one just finished; the project begun after it has none
  // yet.
  cloud.order({ do: 'expire', id: projects.find(({ source }) => source)?.source?.id ?? '' })
  const reopen = async () => {
    await link(program, '我的作品').click()
    await press(program, /^重新编辑/)
    // The work may reopen on either screen. Navigating before that could be undone by the late
    // redirect.
    await program.page.waitForURL(/publish|copy/)
    await goTo(program, '封面设计')
    await link(program, '满意，前往发布').click()
    await expect.poll(() => button(program, '完成作品').isEnabled()).toBe(true)
  }
  await program.restart()
  await reopen()
  await expect.poll(() => button(program, '复制信息去发布').isEnabled()).toBe(true)
  // The film and its cover have expired, too, but are still on this computer.
  const body = { detail: '素材已过期' }
  // From here on, the cloud refuses media for good, so the downloads below can only come from
  // local copies.
  const gone = cloud.order({
    do: 'answer',
    when: 'before',
    path: '/v1/assets/<id>/media',
    status: 410,
    body,
    times: 'all',
  })
  await press(program, '复制信息去发布')
  await said(program, '已为你准备好发布文案和素材。')
  await press(program, '知道了')
  await press(program, '下载媒体')
  await said(program, '已保存到下载文件夹')
  gone.end()
  // On another computer nothing is known of the settings.
  await program.kill({ browser: true })
  // The folder can be moved once the program has ended. The next start finds none and begins like
  // a new computer, while the cloud keeps its works.
  renameSync(program.userData, join(program.home, 'first computer'))
  await program.startAgain()
  await reopen()
  // The two effects are the film and its remix. Neither the restarts nor reopening the work may
  // add to these counts.
  expect(cloud.counts.chargesByKind).toEqual({ voice: 1, avatar: 1, effects: 2, title: 1, cover: 1 })
})

hurriedJourney(
  'what has become stale stays so after a power cut, and what is being made arrives',
  patient,
  async ({ program }) => {
    await makeTalkingVideo(program)
    await generateFilm(program)
    await openTab(program, '网感大字')
    // Removing an effect after the film was made leaves the film out of step with its settings.
    // The publishing screen must refuse it.
    await press(program, '移除选择')
    await goTo(program, '作品发布')
    await said(program, '当前模板尚未生成成功，请返回特效包装检查。')
    await link(program, '我的作品').click()
    await program.page.getByRole('img', { name: '作品封面' }).waitFor()
    await powerCut(program)
    await goTo(program, '数字人视频')
    await goTo(program, '特效包装')
    await said(program, '包装设置已更改，生成后更新预览。')
    await openTab(program, '网感大字')
    // The offer to select shows that the removal itself was kept, not just the warning.
    await button(program, '选择内置网感大字').waitFor()

    // Makes a second digital human. The first one must not replace it.
    await goTo(program, '配音合成')
    await program.page.getByRole('textbox', { name: '配音文案' }).fill('明天有新的蛋糕。')
    await press(program, /生成配音|重新生成/)
    await expect.poll(() => orders(program, 'voice')).toHaveLength(2)
    await link(program, '前往生成数字人').click()
    // Stops the second digital human in the queue, so the power cut meets a project with one
    // finished and one pending.
    const held = program.cloud.order({ do: 'hold-jobs', kind: 'avatar', stage: 'queued' })
    await press(program, '生成数字人')
    await expect.poll(() => program.cloud.counts.jobsByKind.avatar).toBe(2)
    await untilFollowed(program)
    await powerCut(program)
    await program.page.getByRole('progressbar').waitFor()
    held.end()
    await goTo(program, '数字人视频')
    await goTo(program, '数字人')
    await press(program, '满意，前往剪辑')
    await press(program, '生成成片')
    await expect.poll(() => orders(program, 'effects')).toHaveLength(2)
    const [ofFirst, ofSecond] = orders(program, 'effects')
    // The films must refer to different recordings: had the first digital human come back after
    // the restart, both ids would be equal.
    expect(ofSecond?.reference_id).not.toBe(ofFirst?.reference_id)
    // Two of each: the restart must resume the pending job instead of ordering a third.
    expect(program.cloud.counts.jobsByKind).toMatchObject({ voice: 2, avatar: 2 })
  },
)
