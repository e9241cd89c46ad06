import { expect } from 'vitest'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { makeTalkingVideo, press, said, toCover } from './moves.ts'

hurriedJourney(
  'a film that failed and was ordered again among the works is paid for once more, not twice',
  patient,
  async ({ program }) => {
    const { page, cloud } = program
    const paid = () => cloud.counts.chargesByKind.effects
    await makeTalkingVideo(program)
    cloud.order({ do: 'fail-job', kind: 'effects' })
    await press(program, '生成成片')
    await said(program, '本次生成失败：')

    // The film is ordered again from the list of works: its project waits for it, and shows it.
    await page.getByRole('link', { name: '我的作品' }).click()
    await press(program, '重试')
    await toCover(program).waitFor()
    expect([paid(), await page.getByText('本次生成失败：').count()]).toEqual([2, 0])
  },
)
