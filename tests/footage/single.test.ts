import { expect } from 'vitest'
import { mediaFacts } from '#platform/cloud/facts/index.ts'
import { generateFilm } from '../packaging/moves.ts'
import { colourAt, filmed, goTo, hurriedJourney, hurryPage, patient, press, said, savedFilm } from './moves.ts'

hurriedJourney('a filmed video goes on to packaging as it is, without its sound', patient, async ({ program }) => {
  const { page } = program
  await hurryPage(program)
  await goTo(program, '实拍剪辑')
  await press(program, '确认视频，前往特效包装')
  await said(program, '请先选择拍好的视频')

  await page.getByLabel('上传实拍视频').setInputFiles(await filmed(program, '门店.mp4', 'red', 2))
  await page.getByLabel('实拍视频预览').waitFor()
  await page.getByRole('switch', { name: '保留原片声音' }).click()
  await page.getByRole('textbox', { name: '实拍作品名称' }).fill('周末的门店')
  await press(program, '确认视频，前往特效包装')
  await page.waitForURL(/effects/)
  await generateFilm(program)
  const film = await savedFilm(program)
  expect(await colourAt(film, 1)).toBe('red')
  expect(await mediaFacts(film)).toMatchObject({ has_audio: false })

  const works = await program.call('cloudRequest', { method: 'GET', path: '/v1/works?limit=20&offset=0' })
  expect(works).toMatchObject({ items: [{ title: '周末的门店' }] })
})
