/*
 * Photographs how the packaging screen deals with an order whose request was lost. It makes a test
 * film, loses the order, rewrites the request that the page has stored in the browser's database,
 * and reloads. The cloud then refuses the order with 422, and pictures follow at intervals.
 * Nothing is asserted: the results are the pictures and the log.
 */
import { join } from 'node:path'
import { ffmpeg } from '#platform/cloud/studio/cutter.ts'
import { filmed, goTo, hurriedJourney, hurryPage, patient, press } from './moves.ts'

hurriedJourney('tmp', patient, async ({ program }) => {
  const { page, cloud, home } = program
  await hurryPage(program)
  await goTo(program, '实拍剪辑')
  await page.screenshot({ path: '/tmp/r2/live-empty.png' })
  const film = join(home, '门店.mp4')
  // Draws an upright moving test picture, 20 seconds at 25 frames or 500 frames in all, without a
  // sound track.
  await ffmpeg(['-f', 'lavfi', '-i', 'testsrc2=s=1080x1920:r=25:d=20', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p', film])
  await page.getByLabel('上传实拍视频').setInputFiles(film)
  await page.getByLabel('实拍视频预览').waitFor()
  await page.waitForTimeout(1000)
  await page.screenshot({ path: '/tmp/r2/live.png' })
  const name = page.getByRole('textbox', { name: '实拍作品名称' })
  // A name of blanks only: the log shows what the field holds once it is left.
  await name.fill('  ')
  await name.blur()
  console.log('name', await name.inputValue())
  await press(program, '确认视频，前往特效包装')
  await page.waitForURL(/effects/)
  const lost = cloud.order({ do: 'lose', when: 'before', method: 'POST', path: '/v1/jobs' })
  await press(program, '生成成片')
  await lost.met
  await page.waitForTimeout(1500)
  await page.screenshot({ path: '/tmp/r2/lost.png' })
  const changed = await page.evaluate(async () => {
    // Wraps a database request in a promise, so that the steps below can be awaited in order.
    const answer = <T,>(r: IDBRequest<T>) => new Promise<T>((y, n) => { r.onsuccess = () => y(r.result); r.onerror = () => n(r.error) })
    const out: unknown[] = []
    for (const { name } of await indexedDB.databases()) {
      if (!name?.startsWith('mirror:')) continue
      const db = await answer(indexedDB.open(name))
      const table = db.transaction('entries', 'readwrite').objectStore('entries')
      // A transaction ends by itself once no request is pending. Everything awaited in this loop
      // is a request of the same transaction; awaiting anything else here would close it.
      for (const key of await answer(table.getAllKeys())) {
        if (!String(key).includes('single-generation') || !String(key).endsWith(':effects')) continue
        const value = JSON.parse(String(await answer(table.get(key))))
        for (const entry of value.entries) {
          entry.body.portrait_config = { preset: 'natural', makeupTone: 'rose', lipstick: 0, blush: 0, eyeshadow: 0, brows: 0, eyeliner: 0, texture: 'none', textureAmount: 0, skinTone: 'warm', whiten: 25, temperature: 0, clarity: 10, smoothMode: 'texture', smooth: 34, bodySmooth: 0, bags: 0, oil: 22, head: 0, teeth: 16 }
          // The entry holds its body twice, as an object and as text, so both are changed
          // together.
          entry.serialized = JSON.stringify(entry.body)
        }
        await answer(table.put(JSON.stringify(value), key))
        out.push(value)
      }
      db.close()
    }
    return out
  })
  console.log(JSON.stringify(changed).slice(0, 1500))
  // The page has to read the changed entries anew.
  await page.reload()
  cloud.order({ do: 'answer', when: 'before', method: 'POST', path: '/v1/jobs', status: 422, body: { detail: { code: 'PORTRAIT_PREP_REQUIRED' } } })
  await page.waitForTimeout(2500)
  await page.screenshot({ path: '/tmp/r2/again.png' })
  // The button's name depends on what the page made of the stored order, so either is accepted.
  await page.getByRole('button', { name: /查询本次结果|生成成片/ }).first().click()
  for (const at of [1, 2, 3, 4, 5, 6]) {
    await page.waitForTimeout(1500)
    await page.screenshot({ path: `/tmp/r2/overlay-${at}.png` })
    // Logs a dash when the element can't be read, and goes on with the next picture.
    console.log(await page.locator('.making').innerText().catch(() => '-'))
  }
})
void filmed
