/*
 * Drives the sync of an article to the cloud's drafts while requests are lost, delayed, refused or
 * held, and checks that no draft is doubled. Each journey makes its article with illustrated,
 * opens it, and gives the cloud its orders before the step they are to disturb. The messages in
 * the program are checked along the way, and the cloud's job counts and received drafts settle
 * what really arrived.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import type { GrowthArticle } from '#common/articles/records.ts'
import { ownerFolder } from '#main/articles/store/index.ts'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import { button, press, said } from '../support/moves.ts'
import { type RunningProgram, samples } from '../support/program.ts'
import { bindAndSync, openArticle, receivedDrafts } from './moves.ts'

const shop = `data:image/jpeg;base64,${readFileSync(join(samples, 'shop.jpg')).toString('base64')}`
const photo = `data:image/jpeg;base64,${readFileSync(join(samples, 'photo.jpg')).toString('base64')}`

/** An article with a picture and a cover, which the cover's own screen would have made. */
async function illustrated(program: RunningProgram, title: string): Promise<string> {
  const ask = (operation: string, fields: object = {}) =>
    program.call('wechatGrowth', { operation, ...fields }) as Promise<GrowthArticle>
  const { articleId, revisionId } = await ask('create')
  const blocks = [
    { tag: 'p', children: [{ text: '每天早上六点，第一炉可颂出炉。' }] },
    { tag: 'img', src: shop, alt: '' },
  ]
  await ask('save', { articleId, revisionId, patch: { title, blocks } })
  // The cover is written straight into the owner's stored file, so the save above must have
  // finished first. The new article is taken to be the first in the list.
  const file = join(ownerFolder(join(program.userData, 'wechat-growth'), await program.owner()), 'content-v1.json')
  const data = JSON.parse(readFileSync(file, 'utf8'))
  const cover = { src: photo, textPolicy: 'none', rendition: 'native-wide-v3' }
  Object.assign(data.articles[0], { cover })
  writeFileSync(file, JSON.stringify(data))
  return articleId
}

hurriedJourney(
  'a draft whose answer is lost is found again after a restart, and exists once',
  patient,
  async ({ program }) => {
    const { cloud } = program
    const articleId = await illustrated(program, '和睦路的早晨')
    await openArticle(program, articleId)
    await press(program, '同步到微信')
    // Lost after the cloud has handled it: the job for the draft exists, but the program gets no
    // answer and has to look it up.
    cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/wechat-platform/drafts' })
    // The lookups are lost as well, so the program can't learn the outcome before the restart.
    const silence = cloud.order({
      do: 'lose',
      when: 'before',
      times: 'all',
      path: '/v1/wechat-platform/drafts/<sha>',
    })
    await bindAndSync(program)
    await said(program, '连接中断，正在查询原同步请求')

    await program.restart()
    silence.end()
    await openArticle(program, articleId)
    await press(program, '同步记录')
    await said(program, '已保存到草稿箱')
    await press(program, '关闭')

    // One job shows that the program found the earlier request again and didn't send a second one.
    expect(cloud.counts.jobsByKind.wechat_draft).toBe(1)
    const page = await receivedDrafts(program)
    expect(page.match(/<article>/g)).toHaveLength(1)
    expect([page.includes(shop), page.includes(photo), page.includes('第一炉可颂出炉')]).toEqual([true, true, true])

    await program.page.getByLabel('文章标题').fill('和睦路的傍晚')
    await press(program, '同步记录')
    await said(program, '最新修改不在这次同步里')
    await press(program, '关闭')
    // The second sync hangs until slow ends. Meanwhile neither the old success nor the note about
    // newer edits may be shown.
    const slow = cloud.order({ do: 'delay', method: 'POST', path: '/v1/wechat-platform/drafts' })
    await press(program, '同步到微信')
    await slow.met
    await press(program, '同步记录')
    await said(program, '正在更新同步记录，请稍候')
    expect(await program.page.getByText(/已保存到草稿箱|最新修改不在这次同步里/).count()).toBe(0)
    slow.end()
    await expect.poll(() => cloud.counts.jobsByKind.wechat_draft).toBe(2)
  },
)

hurriedJourney('a sync that is refused for good makes way for the next one', patient, async ({ program }) => {
  const { cloud, page } = program
  await openArticle(program, await illustrated(program, '小满的新品'))
  await press(program, '同步到微信')
  // Lost before the cloud handles it, so unlike in the journey above no draft exists, and the same
  // sync may be sent again.
  cloud.order({ do: 'lose', when: 'before', method: 'POST', path: '/v1/wechat-platform/drafts' })
  await bindAndSync(program)
  await said(program, '尚未收到提交回执，可重试同一次同步')

  const { accounts } = (await program.call('wechatGrowth', { operation: 'connections' })) as {
    accounts: { accountId: string }[]
  }
  // The account's authorisation expires between the two attempts, which turns the retry into a
  // final refusal. Afterwards the button for a fresh sync must be usable again.
  cloud.order({ do: 'expire', id: accounts[0]?.accountId ?? '' })
  await press(program, '重试')
  await said(program, '公众号授权已失效，请重新授权后同步')
  await press(program, '关闭')
  expect(await button(program, '同步到微信').isEnabled()).toBe(true)

  await press(program, '同步到微信')
  await page.getByLabel('选择公众号').waitFor()
  // The job stops at the upload, so the editor can be left before it ends. The success must then
  // still reach the user, with the article's title.
  const held = cloud.order({ do: 'hold-jobs', kind: 'wechat_draft', stage: 'uploading' })
  await bindAndSync(program)
  await said(program, '正在上传图片')
  await press(program, '关闭')
  await press(program, '返回')
  held.end()
  await said(program, '《小满的新品》已保存到公众号草稿箱')
  expect((await receivedDrafts(program)).match(/<article>/g)).toHaveLength(1)
})
