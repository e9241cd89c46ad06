import { expect } from 'vitest'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { goTo, makeTalkingVideo, openStep, press, said, toCover } from './moves.ts'

hurriedJourney(
  'a film that failed, or whose person is made again in vain, is paid for once',
  patient,
  async ({ program }) => {
    const { page, cloud } = program
    const paid = () => cloud.counts.chargesByKind.effects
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
  },
)
