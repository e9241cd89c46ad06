/*
 * Breaks the connection and then kills the program while a one-click video is being made. The
 * restarted program must finish it without ordering or paying for any job twice.
 */
import { expect } from 'vitest'
import { beginVideo, press } from '../desk/index.ts'
import { deskJourney } from '../desk/journey.ts'

const long = { timeout: 180_000 }

deskJourney('a one-click video outlives a cut network and a power cut, paid for once', long, async ({ program }) => {
  const { cloud } = program
  await program.signIn()
  await beginVideo(program, '今天的面包刚刚出炉，欢迎来店里尝尝。')
  const jobs = () => cloud.counts.jobsByKind
  await press(program, '全自动')
  await expect.poll(jobs).toEqual({ voice: 1 })

  // The avatar job reaches the cloud, but the program never learns of it.
  await cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/jobs' }).met
  const cut = cloud.order({ do: 'lose', when: 'before', path: '/v1/*', times: 'all' })
  // Ensures that a request has run into the cut before the kill.
  await cut.met
  await program.kill({ browser: true })
  expect(jobs()).toEqual({ voice: 1, avatar: 1 })

  cut.end()
  await program.startAgain()
  await program.page.getByText('视频生成完成，可在我的作品中查看视频和封面', { exact: true }).waitFor()
  expect(new URL(program.page.url()).hash).toBe('#/publish')
  expect(jobs()).toEqual({ voice: 1, avatar: 1, effects: 1, title: 1, cover: 1 })
  // Charges equal jobs, one of each kind.
  expect(cloud.counts.chargesByKind).toEqual(jobs())
})
