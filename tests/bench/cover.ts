/*
 * Measures scrolling through a very large choice of covers and typing in the cover editor. The
 * real catalogue is fetched from the local cloud, padded with generated covers and ordered as the
 * cloud's answer before the cover page is opened.
 */
import type { StaticCoverTemplate } from '#common/creation/templates.ts'
import { goTo, makeTalkingVideo, press, said, startHurried } from '../packaging/moves.ts'
import { type Rows, withinOneFrame } from '../tools/measures.ts'

const CHOICES = 2000

/** The real covers, followed by generated ones that share a preview picture. */
async function manyCovers(origin: string, token: string) {
  const path = '/v1/cover-templates/static'
  const answer = await fetch(origin + path, { headers: { Authorization: `Bearer ${token}` } })
  const { templates: real } = (await answer.json()) as { templates: StaticCoverTemplate[] }
  // Generated covers copy this one, so they carry a picture address as real ones do.
  const pictured = real.find(cover => cover.preview_url)
  // Fills up to exactly CHOICES, the total the page is later expected to show: 40 real covers
  // would get 1,960 generated ones.
  const more = Array.from({ length: CHOICES - real.length }, (_, number) => ({
    ...pictured,
    id: `purchased-cover-cp20261014-p001-v${number}`,
    name: `门店封面 ${number}`,
  }))
  return { path, body: { schema_version: 1, templates: [...real, ...more] } }
}

/** Scrolling through all covers, and typing in the cover editor. */
export async function rows(): Promise<Rows> {
  const program = await startHurried()
  await makeTalkingVideo(program)
  const { page, cloud } = program
  const catalogue = await manyCovers(cloud.origin, cloud.signIn('13800000002').access_token)
  // The spread supplies path and body, so the answer replaces the same route the real covers came
  // from.
  cloud.order({ do: 'answer', when: 'before', status: 200, times: 'all', ...catalogue })
  await goTo(program, '封面设计')

  await press(program, '查看全部模板')
  await said(program, `共 ${CHOICES} 套模板`)
  await page.getByRole('group', { name: '全部封面模板' }).hover()
  const scrolling = await withinOneFrame(page, () => page.mouse.wheel(0, 240))
  await press(program, '取消')

  await press(program, '生成封面')
  await press(program, '编辑')
  await page.getByLabel('内容', { exact: true }).focus()
  const typing = await withinOneFrame(page, round => page.keyboard.press(round % 2 ? 'Backspace' : 'a'))
  await program.stop()
  return { 'scrolling all covers by a row, with 2,000 choices': scrolling, 'a key in the cover editor': typing }
}
