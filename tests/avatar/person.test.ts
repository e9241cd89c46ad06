/*
 * Follows talking-person videos from the upload on, for a photo and for a filmed person, through
 * lost answers, late uploads and deletions. begin leads to the step and adds the voice sample that
 * dub needs, and dub returns to the same step with a voice-over. An order to the cloud must be
 * given before the press it is meant for, and waiting for its met tells that the request has come.
 * The charges counted by the cloud show that looking up a lost result isn't paid for again.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { hurriedJourney as journey, patient } from '../support/journey-shared.ts'
import { addSample, button, goTo, hurryPage, press, said } from '../support/moves.ts'
import { type RunningProgram, samples } from '../support/program.ts'

/**
 * The pressed button inside the region tells which person is in use, and the tests read the name
 * from its text.
 */
const chosen = ({ page }: RunningProgram) =>
  page.getByRole('region', { name: '我的形象' }).locator('[aria-pressed=true]')
const film = ({ page }: RunningProgram) => page.locator('video[aria-label="数字人视频"]')

/** Opens the step "数字人" in a project for photos or films. */
async function begin(program: RunningProgram, kind: 'photo' | 'film') {
  await hurryPage(program)
  await addSample(program, 'voice', 'voice.wav')
  await goTo(program, '数字人视频')
  await goTo(program, '数字人')
  // The step opens for films, so only a photo needs the switch.
  if (kind === 'photo') await press(program, '图片数字人')
  await button(program, kind === 'photo' ? '生成图片数字人' : '生成数字人').waitFor()
}

/** Generates the voice-over, and returns to the step. */
async function dub(program: RunningProgram) {
  await goTo(program, '配音合成')
  await program.page.getByRole('textbox', { name: '配音文案' }).click()
  await program.page.keyboard.insertText('今天的面包刚刚出炉。')
  // Chooses the voice sample that begin has added; without begin there is no such button.
  await press(program, 'voice.wav')
  await press(program, '生成配音')
  await program.page.getByRole('link', { name: '前往生成数字人' }).click()
}

/** A WebP photo of 300 × 200 pixels with an EXIF orientation that turns it clockwise. */
async function lyingPhoto({ page }: RunningProgram) {
  // The bytes come back as a plain array of numbers, which can pass from the page to the test.
  const picture = await page.evaluate(async () => {
    const canvas = new OffscreenCanvas(300, 200)
    canvas.getContext('2d')?.fillRect(0, 0, 150, 200)
    return [...new Uint8Array(await (await canvas.convertToBlob({ type: 'image/webp' })).arrayBuffer())]
  })
  const note = [73, 73, 42, 0, 8, 0, 0, 0, 1, 0, 0x12, 1, 3, 0, 1, 0, 0, 0, 6, 0, 0, 0, 0, 0, 0, 0]
  // The chunk goes behind the picture: its name, its length in four bytes with the lowest first,
  // then the 26 bytes of the note. An even length needs no padding byte.
  const buffer = Buffer.from([...picture, ...Buffer.from('EXIF'), note.length, 0, 0, 0, ...note])
  return { name: '近照.webp', mimeType: 'image/webp', buffer }
}

async function fillInPhoto(program: RunningProgram, name = '小满') {
  await press(program, '上传形象')
  // exact keeps the label from also matching a longer one that contains these words.
  await program.page.getByLabel('上传照片', { exact: true }).setInputFiles(await lyingPhoto(program))
  await program.page.getByLabel('形象名称').fill(name)
}

async function changeBackground(program: RunningProgram) {
  await press(program, '选择背景')
  await press(program, /^现代办公室/)
  // The edit is ordered in the cloud, but the answer is lost, so the result can only come from a
  // lookup.
  const lost = program.cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/jobs' })
  await press(program, '替换背景')
  await lost.met
  // After a wake the program looks it up itself, and the button then orders anew: only its former offer may be pressed.
  const isThere = () =>
    program.page.evaluate(() => {
      // Finding and pressing happen in one go inside the page, so the button can't change its
      // meaning in between. In some rounds the offer is absent, hence the optional call.
      const offers = [...document.querySelectorAll('button')]
      offers.find(({ textContent }) => textContent === '查询本次结果')?.click()
      return document.body.textContent.includes('当前为编辑后照片，尚未生成数字人视频')
    })
  await expect.poll(isThere, patient).toBe(true)
  // The dialog may still be open at this point, and is closed only then.
  if (await button(program, '替换背景').count()) await press(program, '关闭弹窗')
}

journey('a photo is edited, speaks for one payment, and is back', patient, async ({ program }) => {
  const { page, cloud } = program
  // The voice-over is made in a project for films, and also works for the photo.
  await begin(program, 'film')
  await dub(program)
  await press(program, '图片数字人')
  await button(program, '生成图片数字人').waitFor()
  await fillInPhoto(program)
  await press(program, '保存形象')
  await said(program, '照片形象已保存')
  await press(program, '关闭弹窗')
  const photoSize = () =>
    page.getByAltText('小满预览').evaluate((photo: HTMLImageElement) => [photo.naturalWidth, photo.naturalHeight])
  // The orientation turns 300 × 200 into 200 × 300, so the preview must stand upright.
  await expect.poll(photoSize).toEqual([200, 300])
  await changeBackground(program)

  // The same loss for the video's job: the program offers a lookup, and pressing it brings the
  // video without a second payment.
  cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/jobs' })
  await press(program, '生成图片数字人')
  await button(program, '口播 · 查询本次结果').waitFor()
  await press(program, '查询本次结果')
  await button(program, '不用包装与封面').waitFor()

  // The video keeps its position in fullscreen, and when its expired URL is replaced.
  const playing = () => film(program).evaluate((video: HTMLVideoElement) => !video.paused && video.currentTime > 0)
  const time = () => film(program).evaluate((video: HTMLVideoElement) => video.currentTime)
  await press(program, '播放媒体')
  await expect.poll(playing).toBe(true)
  await film(program).evaluate((video: HTMLVideoElement) => video.pause())
  await page.getByRole('slider', { name: '媒体播放进度' }).fill('50')
  const half = await time()
  expect(half).toBeGreaterThan(0)
  await press(program, '全屏预览')
  await page.getByRole('dialog', { name: '全屏媒体预览' }).waitFor()
  await expect.poll(time).toBeCloseTo(half)
  // The handle keeps hold of the old video element, while a locator would find its successor. Once
  // the old one is hidden, the time below is read from the new one.
  const broken = await film(program).elementHandle()
  await broken?.dispatchEvent('error')
  await broken?.waitForElementState('hidden')
  await expect.poll(time).toBeCloseTo(half)
  await press(program, '关闭弹窗')

  const saved = join(program.downloads, '口播.mp4')
  const { dialogs } = program
  // While dialogs are held, the save dialog stays open. That keeps the download unfinished at the
  // moment the window is asked to close.
  await dialogs.hold()
  await press(program, '下载视频')
  await expect.poll(async () => (await dialogs.log()).at(-1)).toMatchObject({ dialog: 'save' })
  // Closing the window would drop the download.
  program.closeWindow()
  await dialogs.answer('message', '留在此页')
  await said(program, '作品还在下载，请稍候')
  await dialogs.hold(false)
  await dialogs.answer('save', saved)
  await said(program, '视频已保存')
  expect(readFileSync(saved).equals(readFileSync(join(samples, 'talk.mp4')))).toBe(true)

  // Switching the background off leads back to the original photo, for which there is no video
  // yet.
  await page.getByRole('switch', { name: '更换背景', checked: true }).click()
  await press(program, '确认')
  await said(program, '暂无数字人视频')
  await expect.poll(photoSize).toEqual([200, 300])
  expect(await chosen(program).innerText()).toContain('小满')
  // One charge of each kind, although the answers for both the background and the video were lost.
  expect(cloud.counts.chargesByKind).toEqual({ voice: 1, outfit: 1, avatar: 1 })

  // Another person is chosen while a photo is being uploaded.
  await addSample(program, 'photo', 'photo.jpg', '老陈')
  await press(program, '更多形象操作')
  await page.getByRole('menuitem', { name: '刷新形象' }).click()
  // The upload is kept waiting while 老陈 is chosen. When it ends, 小荷 must join the list without
  // taking over the choice.
  const uploading = cloud.order({ do: 'delay', method: 'POST', path: '/v1/assets' })
  await fillInPhoto(program, '小荷')
  await press(program, '保存形象')
  await uploading.met
  await press(program, '关闭弹窗')
  await press(program, /^老陈/)
  uploading.end()
  await button(program, /^小荷/).waitFor()
  expect(await chosen(program).innerText()).toContain('老陈')
})

journey('a lost upload is found; deleting it leaves its video', patient, async ({ program }) => {
  const { page, cloud } = program
  await begin(program, 'photo')
  // Without this answer the state of the service is unknown, and the user is asked to check again.
  // The loss has to end before that press.
  const down = cloud.order({ do: 'lose', when: 'before', path: '/v1/avatar/image/capabilities', times: 'all' })
  await dub(program)
  await said(program, '图片数字人服务状态获取失败，请重新检查。')
  down.end()
  await press(program, '重新检查')

  await fillInPhoto(program)
  // The photo reaches the cloud, but both the answer to the upload and the lookups by key are
  // lost. The program can only offer to save again, and the photo is then found in the list.
  const lost = [
    cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/assets', times: 'all' }),
    cloud.order({ do: 'lose', when: 'before', path: '/v1/assets/by-key/<key>', times: 'all' }),
  ]
  await press(program, '保存形象')
  await lost[0]?.met
  await button(program, '保存形象').waitFor()
  for (const order of lost) order.end()
  await press(program, '照片列表')
  await page.getByRole('dialog').getByText('小满').click()

  // The result of a photo edit that was left is offered, but not once it would replace a video.
  const dressing = cloud.order({ do: 'hold-jobs', kind: 'outfit', stage: 'generating' })
  await press(program, '选择服装')
  await press(program, /^利落商务西装/)
  await press(program, '替换服装')
  await said(program, '正在生成')
  // The page's clock jumps 30 minutes ahead, so that the wait seems long enough to be given up.
  // The real function is kept aside, as the new one would otherwise call itself without end.
  await page.evaluate(() => {
    const { now } = Date
    Date.now = () => now() + 30 * 60_000
  })
  await press(program, '不再等待')
  dressing.end()
  const offer = button(program, '形象 · 查询本次结果')
  await expect
    .poll(async () => {
      // Each round pretends that the connection has come back, which gives the program a cue to
      // look for the result.
      await page.evaluate(() => window.dispatchEvent(new Event('online')))
      return offer.count()
    }, patient)
    .toBe(1)
  await press(program, '生成图片数字人')
  await button(program, '不用包装与封面').waitFor()
  // There is a video now that the edit would replace, so the step no longer offers it. The dialog
  // for clothes still does.
  expect(await offer.count()).toBe(0)
  await press(program, '选择服装')
  await button(program, '查询本次结果').waitFor()
  await press(program, '关闭弹窗')

  await changeBackground(program)
  await press(program, '生成图片数字人')
  await button(program, '不用包装与封面').waitFor()
  await press(program, '更多形象操作')
  await page.getByRole('menuitem', { name: '形象管理' }).click()
  await press(program, '删除照片形象小满')
  await press(program, '确认删除')
  await said(program, '2 个')
  await said(program, '照片形象已删除')
  await press(program, '关闭弹窗')
  // Deleting the photo must not take away what was made from it: generating again stays possible.
  // Only the way back to the original is gone, since the original no longer exists.
  expect(await button(program, '重新生成').isEnabled()).toBe(true)
  expect(await chosen(program).innerText()).toContain('新形象')
  expect(await button(program, '返回原图').count()).toBe(0)
})

journey('a filmed person speaks; the next project borrows that', patient, async ({ program }) => {
  const { page, cloud } = program
  await begin(program, 'film')
  await press(program, '上传形象')
  await page.getByLabel('形象名称').fill('阿南')
  await press(program, '双镜头')
  // Each file input gets the same film, and the cover of the side view shows that the second
  // camera's film has been read too.
  for (const input of await page.locator('input[type=file]').all()) await input.setInputFiles(join(samples, 'talk.mp4'))
  await page.getByAltText('侧脸视频首帧封面').waitFor()
  // Pressing the selected option again doesn't clear the chosen files.
  await press(program, '双镜头')
  // Media are refused while the person is saved, so the saving succeeds and only the cover fails.
  // The refusal has to end before the list is refreshed.
  const refused = cloud.order({ do: 'answer', when: 'before', path: '/media/*', status: 403, times: 'all' })
  await press(program, '保存数字人')
  await said(program, '视频形象已保存')
  await said(program, '封面加载失败')
  refused.end()
  await addSample(program, 'avatar', 'shop.mp4')
  await press(program, '更多形象操作')
  await page.getByRole('menuitem', { name: '刷新形象' }).click()
  await press(program, /阿南形象封面.*双镜头/)
  await press(program, '搜索形象')
  // The search doesn't match the chosen person, whose name must still be shown as the current one.
  await page.getByRole('searchbox', { name: '搜索形象' }).fill('shop')
  await said(program, '当前形象：阿南')
  await dub(program)
  await press(program, '生成数字人')
  await button(program, '不用包装与封面').waitFor()

  await goTo(program, '配音合成')
  await page.getByRole('textbox', { name: '配音文案' }).click()
  // The text grows after the voice-over was made, so the two no longer agree, and generating again
  // must ask first.
  await page.keyboard.insertText('99元。')
  await goTo(program, '数字人')
  await said(program, '配音说的还是修改前的文案')
  await press(program, '重新生成')
  await said(program, '现在生成，视频里说的仍是修改前的文案。要用现在的文案，请先完成新的配音。')
  await press(program, '取消')
  await page.getByRole('alertdialog').waitFor({ state: 'detached' })
  // Cancelling costs nothing; only the confirmed attempt below raises the count for the avatar
  // from 1 to 2.
  expect(cloud.counts.chargesByKind).toEqual({ voice: 1, avatar: 1 })
  await press(program, '重新生成')
  await press(program, '仍然生成')
  await expect.poll(() => cloud.counts.chargesByKind).toEqual({ voice: 1, avatar: 2 })
  await button(program, '不用包装与封面').waitFor()

  // The change to another person is called off, so 阿南 stays in use. Deleting 阿南 then disables
  // generating again, unlike the deletion of the photo in the journey above.
  await press(program, /shop\.mp4.*单镜头/)
  await page.getByRole('alertdialog', { name: '重新设计形象' }).getByText('取消').click()
  await press(program, '更多形象操作')
  await page.getByRole('menuitem', { name: '形象管理' }).click()
  await page.getByRole('tab', { name: '视频列表' }).click()
  await press(program, '删除阿南')
  await press(program, '删除')
  await said(program, '形象素材已删除')
  await press(program, '关闭弹窗')
  expect(await button(program, '重新生成').isDisabled()).toBe(true)

  await press(program, '不用包装与封面')
  // The request is already under way when the user cancels. Its late answer must not keep the
  // second attempt from completing the project.
  const dead = program.cloud.order({ do: 'delay', method: 'POST', path: '/v1/creation/projects' })
  await press(program, '确认完成')
  await dead.met
  await press(program, '取消')
  dead.end()
  await press(program, '确认完成')
  await said(program, '项目已完成，可在我的作品下载原视频')
  await page.getByText(/共 \d+ 个作品/).waitFor()

  // Counts the requests for a single project. The pattern ends after the id, so the list of
  // projects and deeper paths are left out.
  const projectReads = () => cloud.requests.filter(({ path }) => /^\/v1\/creation\/projects\/\w+$/.test(path)).length
  // Taken before going back, so that the read caused by the return counts as new.
  const before = projectReads()
  await page.goBack()
  await said(program, '最近生成的数字人视频')
  await expect.poll(projectReads).toBeGreaterThan(before)
  await press(program, '满意，前往剪辑')
  await page.waitForURL(/effects/)
  // The video never becomes the project's own: that isn't read again and again for it.
  expect(projectReads()).toBeLessThanOrEqual(before + 3)

  // From here on the video's media are answered with 410, so going on to the editing must end in a
  // message that the video has expired.
  cloud.order({ do: 'answer', when: 'before', path: '/v1/assets/<id>/media', status: 410, times: 'all' })
  await page.goBack()
  await press(program, '满意，前往剪辑')
  await said(program, '数字人视频已过期，请重新生成后再前往剪辑')
})
