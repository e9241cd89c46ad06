/*
 * Has the helper make a poster, a shop video, a talking video and a changed photo, and leaves
 * screenshots of the stages in `/tmp`. Its only checks are the waits for pictures, texts and
 * controls. Faults and file choices are set up before the step that meets them, since the helper
 * may need them as soon as it gets the message.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { hurriedJourney, patient } from '../support/journey.ts'
import { samples } from '../support/program.ts'
import { addSample } from '../support/samples.ts'
import { openHelper } from './moves.ts'

const photo = join(samples, 'shop.jpg')
hurriedJourney('look', patient, async ({ program }) => {
  const { cloud, dialogs, page } = program
  await page.setViewportSize({ width: 1680, height: 978 })
  const helper = await openHelper(program)
  const shot = async (name: string) => {
    // Gives the page time to settle after the last change, such as a new window size.
    await helper.page.waitForTimeout(600)
    await helper.page.screenshot({ path: `/tmp/tools-${name}.png` })
  }
  // The cloud handles this request but its answer is lost, and the poster has to appear all the
  // same.
  cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/posters/jobs' })
  await helper.say('做一张周末买一送一的海报')
  await helper.page.getByRole('img', { name: '海报' }).waitFor()
  await shot('poster')
  await dialogs.answer('open', [photo])
  await helper.say('帮我生成一条探店视频')
  await helper.shown(/^视频做好了/)
  await shot('video')
  await helper.page.locator('.film').scrollIntoViewIfNeeded()
  await helper.page.locator('.film').hover()
  await shot('video2')
  await addSample(program, 'voice', 'voice.wav')
  await helper.say('做一条口播视频')
  await helper.shown(/还缺/)
  await shot('ask')
  await page.setViewportSize({ width: 1000, height: 700 })
  await shot('ask-small')
  await dialogs.answer('open', [join(samples, 'talk.mp4')])

  await helper.page.getByText('声音：voice.wav').last().click()
  await helper.page.getByText('上传人物视频').last().click()
  await shot('asked')
  await helper.press('选好了')
  await helper.shown(/^口播视频做好了/)
  await shot('talking-small')
  await page.setViewportSize({ width: 1680, height: 978 })
  await shot('talking')
  // Folded parts are missing from `innerText`, so all are opened before the picture and the
  // printout.
  for (const summary of await helper.page.locator('summary').all()) await summary.click()
  await helper.page.screenshot({ path: '/tmp/tools-open.png' })
  const all = await helper.page.locator('.talk-items').innerText()
  console.log(all)
  cloud.order({ do: 'fail-job', kind: 'outfit' })
  await dialogs.answer('open', [join(samples, 'photo.jpg')])
  await helper.say('把这张照片里的衣服换成白色厨师服')
  await helper.shown(/这次没有做成/)
  await shot('failed')
})
