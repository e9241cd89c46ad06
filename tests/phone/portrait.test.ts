/*
 * Lets a phone order the beautifying of a video through the computer, and checks the outcome in
 * the phone's own list. The order is placed three times: once with the answers lost, once with the
 * calls themselves lost, and once to be cancelled. Only the first may leave a new video.
 */
import { expect } from 'vitest'
import { journey, patient } from '../support/journey-shared.ts'
import { addSample } from '../support/moves.ts'
import { isOnline, openPhone } from './phone.ts'

journey('the computer beautifies a video for the phone and puts it into the cloud', patient, async ({ program }) => {
  await program.signIn()
  await addSample(program, 'live_video', 'shop.mp4', '门店口播')
  await isOnline(program)
  const phone = await openPhone(program)
  const { page, press, shown } = phone
  const video = (name: string) => page.getByRole('button', { name, exact: true })
  try {
    await phone.signIn()
    await press('人像美化')
    await video('门店口播').tap()
    await press('清透')
    await press('查看效果')
    const sources = page.locator('figure img')
    // The second picture is the effect; once it exists, both sources can be compared.
    await sources.nth(1).waitFor()
    const [before, after] = await sources.evaluateAll(images => images.map(image => (image as HTMLImageElement).src))
    expect(after).not.toBe(before)

    const lost = program.cloud.order({ do: 'lose', when: 'after', times: 'all', path: '/v1/desktop-relay/rpc' })
    await press('开始美化')
    // Shown while answers are still being lost, so the phone can't owe this message to them.
    await shown('美化完成，新视频已在素材里。')
    lost.end()
    await video('人像美化-门店口播').waitFor()

    await press('质感')
    await press('查看效果')
    await sources.nth(1).waitFor()
    // The page also asks for its conversations by this path, so more than one call has to get lost.
    const path = '/v1/desktop-relay/rpc'
    // Lost on the way there, so the computer never gets this order and nothing is begun.
    const down = program.cloud.order({ do: 'lose', when: 'before', path, method: 'POST', times: 'all' })
    await press('开始美化')
    await shown(/电脑上没有这次美化的记录/)
    down.end()
    await press('开始美化')
    await press('取消')
    // Cancelling races with the work, so either message is a valid end.
    await shown(/任务已取消|电脑人像处理未完成/)
    await page.reload()
    await press('人像美化')
    await video('门店口播').waitFor()
    // The list was loaded anew, so this counts what is stored: the video from the first order
    // alone.
    expect(await video('人像美化-门店口播').count()).toBe(1)
  } finally {
    await phone.close()
  }
})
