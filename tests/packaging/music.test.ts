/*
 * Takes one finished talking video through the background music card: a built-in track, the same
 * track again, an own upload and a preview that fails to load. What sounds is read from the page's
 * audio and video elements, and what was stored from the cloud's counters and request log, so
 * effects are checked and not only texts. The parts build on one another: the track chosen first
 * is the one that later parts expect on the card.
 */
import { join } from 'node:path'
import { expect } from 'vitest'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { samples } from '../support/program.ts'
import { button, makeTalkingVideo, openTab, press, said } from './moves.ts'

hurriedJourney('music is heard, chosen and uploaded, one sound at a time', patient, async ({ program }) => {
  await makeTalkingVideo(program)
  const { page, cloud } = program
  const named = (name: string) => page.getByRole('region', { name, exact: true })
  const listen = (name: string) => named(name).getByRole('button', { name: '播放试听' }).click()
  /** The players that are audible, with their volume. */
  const heard = () =>
    expect.poll(() =>
      page.$$eval('audio, video', (all: HTMLMediaElement[]) =>
        all
          .filter(({ paused, muted, currentTime }) => !paused && !muted && currentTime > 0)
          .map(each => (each.tagName === 'VIDEO' ? 'film' : `${each.parentElement?.ariaLabel} ${each.volume}`)),
      ),
    )
  const card = named('背景音乐当前选择')
  // Taken after the video was made, so stored() starts at zero whatever that has put into the
  // cloud.
  const assetsBefore = cloud.counts.assets
  const stored = () => cloud.counts.assets - assetsBefore
  await press(program, '自定义')
  await openTab(program, '背景音乐')

  // A built-in track. Its first upload is refused, the answer to the second one lost: it is still stored only once.
  await press(program, '温暖陪伴')
  await listen('试听温暖陪伴')
  // The volume is part of the compared text: 0.35 here, which a single ArrowRight further down
  // raises to 40%, a step of five points.
  await heard().toEqual(['试听温暖陪伴 0.35'])
  // Merely picking another track silences the one that is playing, and the new one doesn't start
  // by itself.
  await page.getByRole('radio', { name: '午后爵士' }).check()
  await heard().toEqual([])
  cloud.order({ do: 'answer', when: 'before', status: 422, method: 'POST', path: '/v1/assets' })
  await press(program, '使用音乐')
  await page.getByRole('dialog').getByRole('alert').waitFor()
  cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/assets' })
  await press(program, '使用音乐')
  // No third press is needed: the program gets over the lost answer on its own.
  await card.getByRole('heading', { name: '内置 · 午后爵士' }).waitFor()
  expect(stored()).toBe(1)

  // Playing the film pauses the music, and vice versa; so do the switch and the dialog.
  const volume = card.getByRole('slider', { name: '背景音乐音量' })
  await volume.press('ArrowRight')
  await said(program, '音量 40%')
  await volume.press('End')
  await listen('当前背景音乐试听')
  await heard().toEqual(['当前背景音乐试听 1'])
  await page
    .locator('video')
    .first()
    .evaluate((film: HTMLVideoElement) => film.play())
  await heard().toEqual(['film'])
  await listen('当前背景音乐试听')
  await heard().toEqual(['当前背景音乐试听 1'])
  await card.getByRole('switch').uncheck()
  await heard().toEqual([])
  await card.getByRole('switch').check()
  // Started once more so that the dialog opened next has something to silence.
  await listen('当前背景音乐试听')
  await press(program, '更换音乐')
  await heard().toEqual([])

  // Choosing the same track again needs no upload.
  const uploads = () => cloud.requests.filter(({ method, path }) => method === 'POST' && path === '/v1/assets').length
  // Requests are counted here, since the number of stored assets would stay the same if a second
  // upload were merged with the first.
  const uploadsBefore = uploads()
  await press(program, '内置音乐')
  await page.getByRole('radio', { name: '午后爵士' }).check()
  await press(program, '使用音乐')
  // Once the dialog is gone the choice is complete; comparing earlier could miss an upload that is
  // still to come.
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  expect(uploads()).toBe(uploadsBefore)

  // The user's own music: an invalid file is refused and the name kept; a saved track isn't selected automatically.
  await press(program, '更换音乐')
  await press(program, '上传音乐')
  const chooser = page.getByLabel('选择BGM文件')
  // Name and type are those of an MP3 and only the bytes are not, so the refusal has to come from
  // the content.
  await chooser.setInputFiles({ name: '歌单.mp3', mimeType: 'audio/mpeg', buffer: Buffer.from('不是音乐') })
  await page.getByRole('textbox', { name: 'BGM名称' }).fill('  ')
  expect(await button(program, '保存BGM').isDisabled()).toBe(true)
  // The list further down shows this name without the blanks around it.
  await page.getByRole('textbox', { name: 'BGM名称' }).fill(' 1 店内歌单 ')
  await press(program, '保存BGM')
  await page.locator('.toast.danger').waitFor()
  expect(stored()).toBe(1)
  // Only the file is replaced. The name isn't typed again after the refusal.
  await chooser.setInputFiles(join(samples, 'music.mp3'))
  await listen('BGM文件试听')
  await heard().toEqual(['BGM文件试听 1'])
  // Holds the upload open. Once slow.met resolves it has reached the cloud, so Escape and the
  // check of the close button fall into the time of saving.
  const slow = cloud.order({ do: 'delay', method: 'POST', path: '/v1/assets' })
  await press(program, '保存BGM')
  await slow.met
  await page.keyboard.press('Escape')
  expect(await page.getByRole('dialog').getByRole('button', { name: '关闭', exact: true }).isDisabled()).toBe(true)
  slow.end()
  await said(program, 'BGM已保存')
  await press(program, 'BGM列表')
  const rows = page.getByRole('list', { name: 'BGM列表' }).getByRole('listitem')
  expect(await rows.allInnerTexts()).toEqual(['1 店内歌单', '内置 · 午后爵士'])
  await page.getByRole('dialog').getByRole('button', { name: '关闭', exact: true }).click()
  await card.getByRole('heading', { name: '内置 · 午后爵士' }).waitFor()
  // Closing the dialog has to give the focus back to the button that opened it; the locator
  // matches only while that button has it.
  await button(program, '更换音乐').and(page.locator(':focus')).waitFor()

  // A URL that couldn't be loaded is requested again.
  await press(program, '更换音乐')
  // Lasts until away.end(), so a repeated request can't hide the failure before the message is
  // seen.
  const away = cloud.order({ do: 'answer', when: 'before', status: 404, path: '/v1/assets/<id>/media', times: 'all' })
  await press(program, '1 店内歌单')
  await said(program, '音乐暂不可用，请重试或重新选择。')
  away.end()
  await press(program, '重试试听')
  await listen('候选背景音乐试听')
  await heard().toEqual(['候选背景音乐试听 1'])
  await press(program, '确认选择')
  await card.getByRole('heading', { name: '1 店内歌单' }).waitFor()
  // The candidate was still sounding when it was confirmed, so the choice itself has to stop it.
  await heard().toEqual([])
})
