/*
 * Picks a video through the page's file field, then takes away what the preview might lean on: a
 * browser database, the picked file and the running program. The preview has to load after each
 * loss. The last part orders a video twice: once cancelled at a storage warning, which must leave
 * no upload, and once with the upload's answer lost, which must leave exactly one. The steps build
 * on each other, since the orders use the draft that survived the kill.
 */
import { copyFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { untilDraftsKept } from '../support/drafts.ts'
import { hurriedJourney } from '../support/journey-shared.ts'
import { button, goTo, press, said } from '../support/moves.ts'
import { samples } from '../support/program.ts'

const NAME = '门店.MP4'

hurriedJourney(
  'a picked video outlives a power cut on this machine, and is uploaded once when it is needed',
  async ({ program }) => {
    const { cloud } = program
    await goTo(program, '爆款复刻')
    await press(program, '全能复刻')
    const file = join(program.home, NAME)
    copyFileSync(join(samples, 'shop.mp4'), file)
    const field = program.page.getByLabel('上传表演与镜头参考视频')
    const pick = async () => {
      await field.setInputFiles(file)
      // A button that still has `aria-busy` doesn't count, so `pick` returns only once the page
      // has finished with the file.
      await button(program, '更换视频').and(program.page.locator(':not([aria-busy])')).waitFor()
    }
    await pick()
    // When the disk is full the browser closes the page's databases, as it does before it deletes one.
    const browser = await program.page.context().newCDPSession(program.page)
    const securityOrigin = new URL(program.page.url()).origin
    await browser.send('IndexedDB.deleteDatabase', { securityOrigin, databaseName: 'morvia-local-creation-media' })
    await pick()
    await program.page.getByLabel('上传参考图片').setInputFiles(join(samples, 'shop.jpg'))
    await button(program, '移除参考图 1').waitFor()

    // The preview doesn't need the user's own file, which may lie on a stick.
    rmSync(file)
    const openPreview = async () => {
      await goTo(program, '爆款复刻')
      await press(program, '全能复刻')
      const player = program.page.locator('video[aria-label="参考视频播放"]')
      // The duration is NaN until the video's metadata has loaded, and NaN is never greater than
      // 1, so the poll goes on until the film can really be read.
      await expect.poll(() => player.evaluate((video: HTMLVideoElement) => video.duration)).toBeGreaterThan(1)
      return player
    }
    await goTo(program, '工作台')
    await openPreview()

    // A kill leaves no time for saving, so the draft has to be stored before it.
    await untilDraftsKept(program)
    await program.kill({ browser: true })
    await program.startAgain()
    const player = await openPreview()
    const { page } = program
    expect(await player.getAttribute('poster')).toMatch(/^data:image\/jpeg/)

    // Counts by name, so that the reference picture, which is also picked here, doesn't disturb
    // the result.
    const uploads = async () => {
      const assets = await program.call('cloudRequest', { method: 'GET', path: '/v1/assets' })
      return (assets as { name: string }[]).filter(({ name }) => name === NAME)
    }
    const body = { used_bytes: 4.8 * 1024 ** 3, warning: true }
    const nearlyFull = cloud.order({ do: 'answer', when: 'before', path: '/v1/storage/usage', status: 200, body })
    await press(program, '生成全能复刻视频')
    await page.getByText('云端已用 4.8/5 GB').waitFor()
    await press(program, '取消')
    await said(program, '已取消上传')
    expect(await uploads()).toEqual([])
    nearlyFull.end()

    // The cloud stores the film and only its answer is lost, so simply sending it again would
    // leave a second asset.
    const lost = cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/assets' })
    await press(program, '生成全能复刻视频')
    await lost.met
    await page.waitForURL(/my-videos/)
    expect(await uploads()).toHaveLength(1)
    expect(cloud.counts.jobsByKind).toEqual({ video_generate: 1 })
  },
)
