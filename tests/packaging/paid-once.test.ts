import { expect } from 'vitest'
import type { WorksPage } from '#common/creation/works.ts'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { button, goTo, makeTalkingVideo, openStep, press, said, toCover } from './moves.ts'

hurriedJourney(
  'a film that failed, that never ends, or whose person is made again in vain, is paid for once',
  patient,
  async ({ program }) => {
    const { page, cloud } = program
    const paid = () => cloud.counts.chargesByKind.effects
    const stopWaiting = async () => {
      await page.evaluate(() => {
        const { now } = Date
        Date.now = () => now() + 30 * 60_000
      })
      await press(program, '不再等待')
    }
    await makeTalkingVideo(program)
    cloud.order({ do: 'fail-job', kind: 'effects' })
    await press(program, '生成成片')
    await said(program, '本次生成失败：')

    // The film is ordered again from the list of works: its project waits for it, and shows it. The answer is lost.
    cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/jobs/<id>/retry' })
    await page.getByRole('link', { name: '我的作品' }).click()
    await press(program, '重试')
    await toCover(program).waitFor()
    expect([paid(), await page.getByText('本次生成失败：').count()]).toEqual([2, 0])

    await openStep(program, '数字人')
    cloud.order({ do: 'fail-job', kind: 'avatar' })
    await press(program, '重新生成')
    await said(program, '本次生成失败：')
    await goTo(program, '特效包装')
    await toCover(program).waitFor()
    expect(paid()).toBe(2)

    // The next film never ends: the user goes on without it, and looks it up later.
    const stuck = cloud.order({ do: 'hold-jobs', kind: 'effects', stage: 'generating' })
    await press(program, '重新生成')
    await said(program, '正在合成画面')
    await stopWaiting()
    await page.getByRole('link', { name: 'AI客服' }).click()
    await page.waitForURL(/private-conversion/)
    stuck.end()
    await page.goBack()
    await expect
      .poll(async () => {
        await page.evaluate(() => window.dispatchEvent(new Event('online')))
        return page.getByText('之前没等到的结果已经生成，可以取回了。').count()
      }, patient)
      .toBe(1)
    await press(program, '包装 · 查询本次结果')
    await button(program, '包装 · 查询本次结果').waitFor({ state: 'detached' })
    await toCover(program).waitFor()
    await expect.poll(() => page.getByText('查询本次结果').count()).toBe(0)
    expect(paid()).toBe(3)

    // The result of a digital human that was left would replace the film: only its own step offers it.
    await openStep(program, '数字人')
    const late = cloud.order({ do: 'hold-jobs', kind: 'avatar', stage: 'generating' })
    await press(program, '重新生成')
    await said(program, '正在生成')
    await stopWaiting()
    await button(program, '查询本次结果').waitFor()
    await goTo(program, '特效包装')
    await toCover(program).waitFor()
    expect(await page.getByText('查询本次结果').count()).toBe(0)

    // It becomes the project's source in the cloud. Here the film stays, and so does the next one of the same person.
    const persons = async () => {
      const { items } = (await program.call('cloudRequest', { method: 'GET', path: '/v1/works' })) as WorksPage
      return items[0]?.files.filter(({ kind }) => kind === 'avatar').length
    }
    late.end()
    await expect.poll(persons, patient).toBe(2)
    await program.restart()
    await openStep(program, '特效包装')
    await toCover(program).waitFor()
    await press(program, '重新生成')
    await expect.poll(paid).toBe(4)
    await said(program, '生成完成，可在我的作品中查看和下载')
    await toCover(program).waitFor()

    // The user fetches it where it was ordered.
    const { avatar } = cloud.counts.chargesByKind
    await openStep(program, '数字人')
    await press(program, '查询本次结果')
    await said(program, '生成完成，可在我的作品中查看和下载')
    await press(program, '满意，前往剪辑')
    await button(program, '生成成片').waitFor()
    expect(cloud.counts.chargesByKind).toMatchObject({ avatar, effects: 4 })
  },
)
