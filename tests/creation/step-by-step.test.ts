/*
 * Makes the parts of a digital human video one press at a time, kills the program with its browser
 * and compares what the workflow holds afterwards. The first journey lets every part finish before
 * the kill, and the same artifacts must return. The second kills while a job is held in the queue,
 * and the program must go on waiting for that job. Both end with the cloud's job counts, which
 * would show anything that was ordered again.
 */
import { expect } from 'vitest'
import { beginVideo, change, openDesk, press, workflow } from '../desk/index.ts'
import { deskJourney } from '../desk/journey.ts'
import { addSample } from '../support/samples.ts'

deskJourney('what was made step by step is there after a power cut, and nothing is made again', async ({ program }) => {
  const { cloud } = program
  await program.signIn()
  const bgmId = await addSample(program, 'music', 'music.mp3')
  await beginVideo(program, '今天的面包刚刚出炉，欢迎来店里尝尝。')
  const made = async () => Object.keys((await workflow(program)).artifacts)
  // The title has no kind because it arrives as the workflow's `title`, not among the artifacts.
  // Each part is awaited before the next press.
  for (const [name, kind] of [
    ['配音', 'audio'],
    ['数字人', 'avatar'],
    ['包装', 'video'],
    ['标题', undefined],
    ['封面', 'cover'],
  ] as const) {
    await openDesk(program)
    await press(program, name)
    if (kind) await expect.poll(made).toContain(kind)
    else await expect.poll(async () => (await workflow(program)).title).toBeTruthy()
  }
  const { artifacts } = await workflow(program)
  // These are kinds of jobs, which differ from the names of artifacts: `voice` makes `audio`, and
  // `effects` makes `video`.
  const orders = { voice: 1, avatar: 1, effects: 1, title: 1, cover: 1 }

  // Other music leaves the finished video valid, while another effect style makes it stale.
  // Neither may order anything, which the counts at the end confirm.
  await change(program, { bgm: true, bgmId })
  expect(await workflow(program)).toMatchObject({ videoStale: false })
  await change(program, { effectStyle: '积木风格' })
  expect(await workflow(program)).toMatchObject({ videoStale: true })
  await program.page.getByRole('link', { name: '我的作品' }).click()
  await program.page.getByRole('img', { name: '作品封面' }).waitFor()

  await program.kill({ browser: true })
  await program.startAgain()
  await openDesk(program)
  const { artifacts: kept, ...rest } = await workflow(program)
  expect(rest).toMatchObject({ bgmId, effectStyle: '积木风格', videoStale: true, pendingJobs: {} })
  // Compares only kinds and ids: the same id means the same result, whatever else an artifact
  // carries.
  expect(Object.entries(kept).map(([kind, { id }]) => [kind, id])).toEqual(
    Object.entries(artifacts).map(([kind, { id }]) => [kind, id]),
  )
  expect(cloud.counts.jobsByKind).toEqual(orders)
})

deskJourney('a second digital human that is being made is still waited for after a power cut', async ({ program }) => {
  const { cloud } = program
  await program.signIn()
  await beginVideo(program, '今天的面包刚刚出炉，欢迎来店里尝尝。')
  const made = async (kind: 'audio' | 'avatar') => (await workflow(program)).artifacts[kind]?.id
  await press(program, '配音')
  await expect.poll(() => made('audio')).toBeTruthy()
  await press(program, '数字人')
  await expect.poll(() => made('avatar')).toBeTruthy()
  const first = await made('avatar')

  await change(program, { copy: '明天有新的蛋糕。' })
  await press(program, '配音')
  // The new voice discards the avatar made for the old one. Waiting for that ensures that an id
  // seen later can only belong to the second avatar.
  await expect.poll(() => made('avatar')).toBeUndefined()
  // Held in the queue, the job can't finish before the kill.
  const held = cloud.order({ do: 'hold-jobs', kind: 'avatar', stage: 'queued' })
  await press(program, '数字人')
  await expect.poll(async () => (await workflow(program)).pendingJobs.avatar).toBeTruthy()
  // Stores the pending job before the kill; the program needs it afterwards to know what it waits
  // for.
  await program.page.evaluate(() => window.desk.workspace.flush())

  await program.kill({ browser: true })
  await program.startAgain()
  await openDesk(program)
  expect(await made('avatar')).toBeUndefined()
  held.end()
  await expect.poll(() => made('avatar')).toBeTruthy()
  expect(await made('avatar')).not.toBe(first)
  // Two of each were ordered before the kill. Ordering again after it would make a third avatar.
  expect(cloud.counts.jobsByKind).toEqual({ voice: 2, avatar: 2 })
})
