/*
 * Plays three difficult model behaviours against the program's test cloud: a long video job, an
 * answer cut off at its token limit, and replies with thinking blocks. The replies are ordered
 * from `cloud`, the user's side goes through `openHelper`, and `lastTalk` reads from the latest
 * model request what the model was given.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { blocksOf } from '#platform/cloud/model/talk.ts'
import { journey, patient } from '../support/journey-shared.ts'
import { samples } from '../support/program.ts'
import { openHelper } from './moves.ts'

journey('a model that can’t wait, is cut short and thinks aloud still does its work', patient, async ({ program }) => {
  const { cloud, dialogs } = program
  await program.signIn()
  const helper = await openHelper(program)
  const lastTalk = () => {
    // Each request carries the conversation so far, so the last one is enough. Without a usable
    // body the result is an empty list.
    const body = cloud.requests.findLast(({ path }) => path === '/v1/assistant/messages')?.body
    return (Array.isArray(body?.messages) ? body.messages : []).flatMap(({ content }) => blocksOf(content))
  }

  const photo = { name: '门店.jpg', mimeType: 'image/jpeg', buffer: readFileSync(join(samples, 'shop.jpg')) }
  await helper.page.locator('input[type=file]').setInputFiles(photo)
  await dialogs.answer('open', [join(samples, 'shop.jpg')])
  // The job stays at `generating` until `making.end()`, so the video can't be finished before the
  // lookups are counted.
  const making = cloud.order({ do: 'hold-jobs', kind: 'video_generate', stage: 'generating' })
  await helper.say('用这张门店照片做一条探店视频')
  await helper.shown(/请在电脑弹出的窗口里再选一次/)
  const lookedUp = () => cloud.requests.filter(({ method, path }) => method === 'GET' && /^\/v1\/jobs\/\w+$/.test(path))
  // Without long polling the model would have given up by then.
  await expect.poll(() => lookedUp().length, { timeout: 120_000 }).toBeGreaterThan(8)
  making.end()
  await helper.shown(/^视频做好了/)
  // Counts the model's own status calls, not the program's requests to the cloud counted above;
  // these must stay few however often the job is looked up.
  const looks = lastTalk().filter(({ name }) => name === 'morvia_media_status').length
  expect(looks).toBeGreaterThan(0)
  expect(looks).toBeLessThanOrEqual(10)

  const write = (content: string) => ({ name: 'write', input: { path: '方案.md', content } })
  // The reply stops at `max_tokens` in the middle of a tool call, so its arguments can't be relied
  // on and the file isn't written.
  cloud.order({
    do: 'say',
    replies: [{ text: '我来写。', calls: [write('买一送一。'.repeat(50))], stop: 'max_tokens' }],
  })
  await helper.say('写一份活动方案')
  await helper.shown('回答太长，先写到这里')
  await helper.page.getByText('写入文件').last().click()
  await helper.shown(/^没有执行：这次回答太长/)
  cloud.order({ do: 'say', replies: [{ calls: [write('买一送一。')] }, { text: '这次写进去了。' }] })
  await helper.press('接着写')
  await helper.shown('这次写进去了。')
  // The model has to learn that its call wasn't carried out, or it would take the file for
  // written.
  expect(JSON.stringify(lastTalk())).toContain('没有执行：这次回答太长')

  const read = { thinking: '先想一想', calls: [{ name: 'read', input: { path: '方案.md' } }] }
  cloud.order({ do: 'say', replies: [read, read, read, read, read, { text: '五遍都读完了。' }] })
  await helper.say('把方案读五遍')
  await helper.shown('五遍都读完了。')
  // All five thinking blocks go back to the model, while the page shows none of them.
  expect(lastTalk().filter(({ type }) => type === 'thinking')).toHaveLength(5)
  expect(await helper.page.getByText('先想一想').count()).toBe(0)
})
