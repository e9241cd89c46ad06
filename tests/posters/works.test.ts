/*
 * Follows posters from their making to the list of works, across a killed program. One poster is
 * finished and its redo is still held in the cloud when the program dies, so the restarted one
 * must learn of both from outside the poster page. The redo then fails after it was charged, and
 * is recovered, viewed, saved and deleted without another charge.
 */
import { readdirSync } from 'node:fs'
import { expect } from 'vitest'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { openPosters, poster, posterButton, pressPoster } from './moves.ts'

hurriedJourney(
  'posters are found again among the works, saved from there, and deleted',
  patient,
  async ({ program }) => {
    const { cloud, downloads } = program
    await openPosters(program, 'moments')
    await poster(program).getByLabel('店铺或商品名').fill('小满面包房')
    await pressPoster(program, '生成 1 张海报')
    await posterButton(program, /^查看.*大图$/).waitFor()
    const others = cloud.order({ do: 'hold-jobs', kind: 'poster', stage: 'queued' })
    // Takes effect once the held job is let go, after the restart.
    cloud.order({ do: 'fail-job', kind: 'poster', code: 'IMAGE_DOWNLOAD_FAILED' })
    await pressPoster(program, '重做这张')
    // The kill must wait for this second charge, or the redo might not have reached the cloud.
    await expect.poll(() => cloud.counts.chargesByKind.poster).toBe(2)
    await program.kill()
    await program.startAgain()

    const { page } = program
    const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click()
    await page.getByRole('link', { name: '我的作品' }).click()
    // The first poster and its redo count as two works.
    await page.getByText('共 2 个作品').waitFor()
    // The first match is the list's filter.
    await page
      .getByText(/^生成中( \d+%)?$/)
      .nth(1)
      .waitFor()
    others.end()
    // The poster is paid for, but the cloud couldn't download its picture.
    const again = page.getByRole('button', { name: '重试', exact: true })
    // Each try refreshes the list anew, until the failed work offers its button.
    await expect.poll(() => press('刷新').then(() => again.count())).toBe(1)
    await again.click()
    await page.getByText('正在取回图片', { exact: true }).waitFor()
    await press('已完成')
    await expect.poll(() => press('刷新').then(() => page.getByAltText('作品封面').count())).toBe(2)
    expect(await page.getByRole('button', { name: /^重新编辑/ }).count()).toBe(0)

    await press('预览小满面包房 · 海报')
    const picture = page.getByAltText('作品图片预览')
    // The width stays 0 until the image has loaded, so a broken preview fails here although its
    // element exists.
    await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0)
    const asMade = page.getByText('这是生成的原图，不含您之后添加或修改的内容。')
    await asMade.waitFor()
    await page.keyboard.press('Escape')
    await press('下载小满面包房 · 海报')
    await asMade.waitFor()
    await press('确认下载')
    await page.getByText('下载完成').waitFor()
    // Exactly one file, so nothing else was left in the folder.
    expect(readdirSync(downloads)).toEqual([expect.stringMatching(/^Morvia图片_.*\.webp$/)])

    await press('更多操作小满面包房 · 海报')
    await page.getByRole('menuitem', { name: '删除作品' }).click()
    await press('确认删除')
    await page.getByText('作品已删除，已下载的文件保留', { exact: true }).waitFor()
    await page.getByText('共 1 个作品').waitFor()
    // Still the two charges from before the kill: fetching the picture again was free.
    expect(cloud.counts.chargesByKind.poster).toBe(2)
  },
)
