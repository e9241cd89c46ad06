/*
 * Follows a replica from a pasted share text to the finished video and on to its title, then
 * checks the handling of duplicate pictures separately. The first journey builds on itself: the
 * imported reference video is replaced twice, the generation fails for want of consent, and the
 * same project is edited and ordered again. Orders to the cloud decide which answer comes late, so
 * that competing imports can be put in a fixed sequence.
 */
import { join } from 'node:path'
import { expect } from 'vitest'
import { outsideHosts } from '#common/product.ts'
import { generationFailureMessage } from '#ui/creation/model/requests/settling.ts'
import { addBrandImage, button, goTo, hurryPage, press, said } from '../packaging/moves.ts'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { samples } from '../support/program.ts'

/**
 * The link sits in the middle of ordinary words, with a Chinese comma right after its slash, so
 * reading it has to find both ends of the address.
 */
const shared = `7.43 复制打开抖音，看看【老王面包】的作品 https://${outsideHosts.douyinShort}/iRNBho6u/，早安！`

hurriedJourney(
  'a replica from a shared link, of somebody who had to agree first, plays beside its reference',
  patient,
  async ({ program }) => {
    const { page, cloud } = program
    // Waits for exactly one work in the given state. After the second order the failed work
    // doesn't count among the completed ones, so the total is 1 both times.
    const ended = (status: 'failed' | 'completed') =>
      expect
        .poll(() => program.call('cloudRequest', { method: 'GET', path: `/v1/works?status=${status}` }), patient)
        .toMatchObject({ total: 1 })
    await hurryPage(program)
    await goTo(program, '爆款复刻')
    await press(program, '粘贴链接')
    const link = page.getByRole('textbox', { name: '视频链接' })
    await link.fill('看看这条视频')
    await press(program, '获取视频')
    await said(program, '请粘贴一条有效的抖音或视频号作品链接')
    await link.fill(shared)
    // Copies the share text out of the field itself, which puts it on the clipboard for the paste
    // below.
    for (const keys of ['ControlOrMeta+a', 'ControlOrMeta+c']) await link.press(keys)
    // The next link takes the place of the last one.
    await link.fill(`https://${outsideHosts.douyinShort}/iRNBho6v/`)
    // The cursor goes to the end first, where a plain paste would append to the other link. The
    // field must hold the pasted text alone afterwards.
    for (const keys of ['End', 'ControlOrMeta+v']) await link.press(keys)
    expect(await link.inputValue()).toBe(shared)
    cloud.order({ do: 'fail-job', kind: 'reference_video' })
    await press(program, '获取视频')
    await said(program, '暂时无法获取视频')
    await press(program, '重试')
    await button(program, '更换视频').waitFor()

    // A film of this computer is picked while the next link is read.
    const reading = cloud.order({ do: 'delay', path: '/v1/reference-video/from-link' })
    await press(program, '粘贴链接替换')
    await press(program, '获取视频')
    await reading.met
    // Nothing can be ordered with the old reference video while the new one is imported.
    expect(await button(program, '正在读取素材…').isDisabled()).toBe(true)
    await page.getByLabel('上传动作参考视频').setInputFiles(join(samples, 'shop.mp4'))
    await said(program, 'shop.mp4')
    await button(program, '正在读取素材…').waitFor({ state: 'hidden' })

    // The late answer to the first link changes nothing about the next one.
    const next = cloud.order({ do: 'delay', path: '/v1/reference-video/from-link' })
    await press(program, '粘贴链接替换')
    await press(program, '获取视频')
    await next.met
    reading.end()
    await said(program, '已保留你后来选的视频')
    await said(program, 'shop.mp4')
    // The older answer has arrived by now, yet the button stays disabled, because the newer import
    // is still being read.
    expect(await button(program, '正在读取素材…').isDisabled()).toBe(true)
    next.end()
    // Once the newer import is answered its video replaces the file, so the name of the file goes
    // away.
    await page.getByText('shop.mp4').waitFor({ state: 'detached' })

    // This model requires authorised persons in pictures.
    await page.getByLabel('复刻生成模型').selectOption('seedance')
    await page.getByLabel('上传参考图片').setInputFiles(join(samples, 'photo.jpg'))
    await button(program, '移除参考图 1').waitFor()
    await press(program, '生成动作迁移视频')
    await page.waitForURL(/my-videos/)
    await ended('failed')
    await press(program, '失败')
    await said(program, generationFailureMessage('PORTRAIT_AUTHORIZATION_REQUIRED'))
    await press(program, /^重新编辑/)
    await press(program, '新增人物授权')
    await said(program, '形象已授权并通过照片校验，请返回编辑后重新生成')
    await press(program, '返回编辑')
    await press(program, '生成动作迁移视频')
    await page.waitForURL(/my-videos/)
    await ended('completed')
    await press(program, /^重新编辑/)
    await page.getByRole('link', { name: '前往生成预览' }).click()

    await press(program, '同步播放')
    const places = () =>
      page.locator('video').evaluateAll(all => all.map(video => (video as HTMLVideoElement).currentTime))
    // `every` is also true of an empty list, so the check of the length on the next line is needed
    // to prove that two videos are playing.
    await expect.poll(async () => (await places()).every(time => time > 0.3)).toBe(true)
    expect(await places()).toHaveLength(2)
    // The last order is the one placed after the consent; the one that failed went to the same
    // path before it.
    const order = cloud.requests.findLast(({ path }) => path === '/v1/creation/jobs')
    expect(order?.body).toMatchObject({
      mode: 'motion',
      params: { ratio: 'auto' },
      materials: [{ role: 'person' }, { role: 'reference_video' }],
    })

    // There is no copy yet from which a title could be generated.
    await press(program, '继续特效包装')
    await page.waitForURL(/effects/)
    await goTo(program, '封面设计')
    await press(program, '生成标题')
    await said(program, '请先填写文案')
    // The kind has no entry at all, which shows that the refused press cost nothing.
    expect(cloud.counts.chargesByKind.title).toBeUndefined()
    await page.getByRole('textbox', { name: '描述视频内容' }).fill('老板娘跳可颂舞，周末买一送一')
    await press(program, '生成标题')
    await expect.poll(() => page.getByRole('textbox', { name: /标题与话题/ }).inputValue()).toContain('可颂舞')
  },
)

hurriedJourney('a picture that was added twice is changed and removed once', async ({ program }) => {
  const { page } = program
  await addBrandImage(program, '可颂', 'product', 'shop.jpg')
  await goTo(program, '爆款复刻')
  await press(program, '全能复刻')
  for (const number of [1, 2]) {
    await page.getByLabel('从我的资料选择图片').selectOption({ label: '可颂' })
    await button(program, `移除参考图 ${number}`).waitFor()
  }
  await page.getByLabel('参考图 2 用途').selectOption('prop')
  const roles = page.getByLabel(/^参考图 \d 用途$/)
  const chosen = () => roles.evaluateAll(all => all.map(role => (role as HTMLSelectElement).value))
  // Both entries show the same picture, so a change that went by the picture and not by the place
  // would give 'prop' twice.
  await expect.poll(chosen).toEqual(['product', 'prop'])
  await press(program, '移除参考图 1')
  // The first entry goes and the second keeps its role; removal by picture would leave an empty
  // list.
  await expect.poll(chosen).toEqual(['prop'])
})
