/*
 * Fills the program with an account, published titles and articles of extreme lengths, and writes
 * pictures of three screens to `/tmp`. It expects nothing: layout faults are only logged, and a
 * failed call ends it.
 */
import { writeFileSync } from 'node:fs'
import { hurriedJourney, patient } from '../support/journey.ts'
import { press, said } from '../support/moves.ts'
import { takePictures } from '../tools/pictures.ts'

hurriedJourney('look', patient, async ({ program }) => {
  const ask = (operation: string, fields: object = {}) =>
    program.call('wechatGrowth', { operation, ...fields }) as Promise<any>
  const look = (name: string, route?: string) =>
    takePictures(program, route, (picture, width, faults) => {
      writeFileSync(`/tmp/revart-${name}-${width}.png`, picture)
      if (faults.length) console.log(name, width, faults.join('\n  '))
    })
  await look('x', '/wechat-growth/accounts')
  await ask('bind').then(({ id }) => id)
  // Asks up to 20 times at half-second steps, so about 10 seconds at most, until an account is
  // connected. The next lines need one.
  for (let n = 0; n < 20 && !(await ask('connections')).accounts.length; n++) await new Promise(r => setTimeout(r, 500))
  const { accounts } = await ask('connections')
  const accountId = accounts[0].accountId
  await ask('account', { accountId, patch: { name: '禾田烘焙与街坊们的每一个早晨和睦路店官方公众号'.repeat(2) } })
  const row = { title: '在家也能做的可颂'.repeat(8), publishedAt: '2026-01-05', reads: 12 }
  await ask('manual', { accountId, entries: [row, { ...row, title: '短' }] })
  let last: any
  // The text grows with the title: the empty one gives the sentence once, the one of 200
  // characters gives it 201 times.
  for (const title of ['', '面包'.repeat(100), '小满的新品', '和睦路的早晨']) {
    const { articleId, revisionId } = await ask('create', { accountId })
    const blocks = [{ tag: 'p', children: [{ text: '每天早上六点，第一炉可颂出炉。'.repeat(title.length + 1) }] }]
    // The save names the revision that `create` returned. After the loop `last` is the article
    // with the last title, which the final picture shows.
    last = await ask('save', { articleId, revisionId, patch: { title, blocks } })
  }
  await look('console', '/wechat-growth/console')
  await look('write', `/wechat-growth/write?article=${last.articleId}`)
})
