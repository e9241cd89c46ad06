/*
 * Plays whole journeys through the program's pages: a user asks the helper for films, posters or a
 * product card, and the tests check what is shown, saved and charged. File dialogs are answered in
 * advance and trouble at the cloud is scripted before the step that meets it. The helper object
 * belongs to one opened page, so it is opened again after a restart or a change of account.
 * Waiting for what the page shows, or for the cloud's counts, keeps the steps in order.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { addSample, button, goTo, press, said } from '../support/moves.ts'
import { samples } from '../support/program.ts'
import { openHelper } from './moves.ts'

const photo = join(samples, 'shop.jpg')

hurriedJourney('a store video plays in the talk, and its project opens filled in', patient, async ({ program }) => {
  const { cloud, dialogs, downloads, page } = program
  const helper = await openHelper(program)
  // Given before the message, because the dialog opens while the helper is still working on its
  // answer.
  await dialogs.answer('open', [photo])
  await helper.say('帮我生成一条探店视频')
  await helper.shown(/^视频做好了/)
  const film = helper.page.locator('video').first()
  // So that it never ends by itself.
  await film.evaluate((video: HTMLVideoElement) => video.setAttribute('loop', ''))
  await film.scrollIntoViewIfNeeded()
  await helper.press('播放媒体')
  // A position past 0.2 seconds proves that the film really runs, which a changed button would
  // not.
  await expect.poll(() => film.evaluate(video => (video as HTMLVideoElement).currentTime)).toBeGreaterThan(0.2)
  // The helper's page may not fill the screen.
  expect(await helper.page.getByRole('button', { name: '全屏' }).count()).toBe(0)
  // The film was saved once, although it is also shown in the talk.
  expect(readdirSync(downloads).filter(name => name.endsWith('.mp4'))).toHaveLength(1)

  // Compaction must keep the ids of orders.
  await helper.say('/compact')
  await helper.shown('已把前面的对话整理成摘要，可以接着聊。')
  await helper.say('好了吗')
  // Two matches are the first answer and the new one, so the helper found the film again after the
  // summary.
  await expect.poll(() => helper.page.getByText(/^视频做好了/).count()).toBe(2)
  expect(cloud.counts.chargesByKind).toEqual({ video_generate: 1 })

  const isPlaying = () => film.evaluate((video: HTMLVideoElement) => !video.paused)
  // Checked before leaving the page, otherwise the pause expected next could have happened earlier
  // for another reason.
  expect(await isPlaying()).toBe(true)
  await page.getByRole('link', { name: '我的作品' }).click()
  await expect.poll(isPlaying).toBe(false)
  await press(program, '重新编辑探店视频')
  await page.getByText('1 张图片').waitFor()
  expect(await page.getByLabel('描述你的门店服务').inputValue()).toBe('社区小店')
})

hurriedJourney('a talking video goes on after a power cut, each step made once', patient, async ({ program }) => {
  const { cloud, dialogs } = program
  await addSample(program, 'avatar', 'talk.mp4')
  let helper = await openHelper(program)
  await helper.say('用 talk.mp4 做一条口播视频')
  await helper.shown('做这条视频还缺声音，用哪一份？')
  // The cloud takes the order, but the program doesn't get the answer.
  const ordered = cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/jobs' })
  await dialogs.answer('open', [join(samples, 'voice.wav')])
  await helper.press(/^上传一段录音/)
  // The kill has to come after the cloud has the order, so that a job exists which the program
  // couldn't note down.
  await ordered.met
  await program.kill({ browser: true })
  await program.startAgain()
  // The old helper object points at a page that is gone since the kill.
  helper = await openHelper(program)
  await helper.say('继续')
  await helper.shown(/^口播视频做好了/)
  await helper.page.getByRole('img', { name: '封面' }).waitFor()
  const once = { voice: 1, avatar: 1, effects: 1, cover: 1 }
  // Jobs and charges are compared together: a repeated step would show as a 2 in one of them.
  expect([cloud.counts.jobsByKind, cloud.counts.chargesByKind]).toEqual([once, once])

  // The film can be published: it isn't taken for the original.
  await program.page.getByRole('link', { name: '我的作品' }).click()
  await press(program, /^重新编辑/)
  await program.page.getByRole('heading', { name: '特效包装' }).waitFor()
  await goTo(program, '作品发布')
  await expect.poll(() => button(program, '完成作品').isEnabled()).toBe(true)
})

hurriedJourney('a project that is opened while its person is made has the film later', patient, async ({ program }) => {
  const { cloud, dialogs, page } = program
  await addSample(program, 'avatar', 'talk.mp4')
  // The person stays unfinished until making.end(), which leaves time to open the project without
  // its film.
  const making = cloud.order({ do: 'hold-jobs', kind: 'avatar', stage: 'generating' })
  const helper = await openHelper(program)
  await helper.say('用 talk.mp4 做一条口播视频')
  await dialogs.answer('open', [join(samples, 'voice.wav')])
  await helper.press(/^上传一段录音/)
  // The project is visited only once the avatar job exists, so it is opened in the middle of the
  // work.
  await expect.poll(() => cloud.counts.jobsByKind, patient).toMatchObject({ avatar: 1 })
  await page.getByRole('link', { name: '我的作品' }).click()
  await press(program, /^重新编辑/)
  await page.waitForURL(/copy/)
  await goTo(program, '数字人')
  // Shows that the project really was opened before there was a film; without this the end of the
  // test would prove little.
  await said(program, '暂无数字人视频')

  await page.getByRole('link', { name: '生意帮手' }).click()
  // Released only now, so the film is finished after the project was first opened.
  making.end()
  await helper.shown(/^口播视频做好了/)
  await page.getByRole('link', { name: '我的作品' }).click()
  await goTo(program, '数字人视频')
  await goTo(program, '数字人')
  await button(program, '不用包装与封面').waitFor()
  await press(program, '满意，前往剪辑')
  await page.getByRole('heading', { name: '特效成片' }).waitFor()
})

hurriedJourney('a poster is paid once, and another account sees nothing of it', patient, async ({ program }) => {
  const { cloud, dialogs } = program
  let helper = await openHelper(program)
  // The poster is ordered but its answer is lost. The picture must still appear, and one charge
  // shows that it wasn't ordered twice.
  cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/posters/jobs' })
  await helper.say('做一张周末买一送一的海报')
  await helper.page.getByRole('img', { name: '海报' }).waitFor()
  expect(cloud.counts.chargesByKind).toEqual({ poster: 1 })

  const held = cloud.order({ do: 'hold-jobs', kind: 'video_generate', stage: 'generating' })
  await dialogs.answer('open', [photo])
  await helper.say('帮我生成一条探店视频')
  // Waits for the job before the account changes, so that it surely belongs to the first one.
  await expect.poll(() => cloud.counts.jobsByKind).toMatchObject({ video_generate: 1 })
  await program.signIn('13800000002')
  helper = await openHelper(program)
  await helper.page.getByText('聊过的内容会留在这里').waitFor()
  // The film is released while the second account is signed in, the moment when it could turn up
  // in the wrong talk.
  held.end()
  await helper.say('好了吗')
  // The copy button marks a finished answer. Counting zero matches before that would succeed
  // simply because nothing was there yet.
  await helper.page.getByRole('button', { name: '复制回答' }).waitFor()
  expect(await helper.page.getByText(/做好了|买一送一/).count()).toBe(0)
  expect(await helper.page.locator('.film, .answer-picture').count()).toBe(0)
  await program.page.getByRole('link', { name: '我的作品' }).click()
  await said(program, '还没有生成作品')
  // The first account's work is still charged once each, and the second account's question has
  // added nothing.
  expect(cloud.counts.chargesByKind).toEqual({ poster: 1, video_generate: 1 })
})

hurriedJourney('the adviser’s product card stands in the talk in its exact size', patient, async ({ program }) => {
  const helper = await openHelper(program)
  await helper.press(/^Corvane · 生意参谋/)
  await helper.page.getByRole('button', { name: /^Corvane · 生意参谋/, pressed: true }).waitFor()
  // Bytes behind the picture's end are ignored.
  const buffer = Buffer.concat([readFileSync(join(samples, 'photo.jpg')), Buffer.alloc(5_000_000)])
  await helper.page.locator('input[type=file]').setInputFiles({ name: '桃.jpg', mimeType: 'image/jpeg', buffer })
  await helper.say('做一张商品卡：今早摘的桃，39 元/盒')
  // The card is made only after the user has allowed it.
  await helper.press(/^允许$/)
  await helper.shown(/^商品卡做好了/)
  const card = helper.page.locator('.file-card img')
  await card.scrollIntoViewIfNeeded()
  // Natural sizes are the picture's own pixels, whatever size the page draws it in.
  const size = () =>
    card.evaluate(image => image instanceof HTMLImageElement && [image.naturalWidth, image.naturalHeight])
  // Polled because the natural size is 0 until the picture has loaded.
  await expect.poll(size).toEqual([1080, 1080])
  // A last call shows that the program still answers after the large upload.
  expect(await program.call('getAppVersion')).toBeTruthy()
})
