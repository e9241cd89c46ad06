/*
 * Makes custom styles: a paid job paints a reference picture from the name and description, stores
 * it as a JPEG and saves a style that points to it. The picture follows from the words alone, as
 * its colours and the heights of its bars come from the signs in them or from their hash. Styles
 * of all owners share one table, and stylesOf picks out those of one owner for the route here and
 * for other modules.
 */
import { isFilledText } from '#common/checks.ts'
import type { Core } from '../core/core.ts'
import { type Routes, refusal, route } from '../core/route.ts'
import { newId, sha256 } from '../core/secrets.ts'
import { inkOf, newSheet, type Pen, paintText } from '../studio/painter.ts'

/** The hues that a description can ask for. */
const hues = { 红: 355, 橙: 22, 金: 40, 黄: 46, 绿: 150, 青: 182, 蓝: 216, 紫: 268, 粉: 330, 暖: 22, 冷: 205 }

/** Paints the reference picture of a custom style: its name beside a chart, in the first colour that the words name. */
async function paintStyleReference(name: string, description: string): Promise<Pen> {
  // The description goes first, so its colour wins: 蓝 in the description and 红 in the name give
  // the hue 216.
  const words = `${description} ${name}`
  // The hash takes the place of random numbers, so the same words give the same colours and bars
  // again.
  const chance = Buffer.from(sha256(words), 'hex')
  // Signs without a hue give undefined and are skipped. A hue of 0 would be skipped as well, so
  // the table must not contain one.
  const named = Array.from(words, sign => hues[sign as keyof typeof hues]).find(Boolean)
  // The first two bytes of the hash give a number up to 65535, which is reduced to degrees: 1000
  // becomes 280.
  const hue = named ?? chance.readUInt16BE() % 360
  const isDark = /黑|夜|暗|深|科技|酷/.test(words)
  // The remainder keeps a turned hue on the colour circle: 355 turned by 12 is 367, which becomes
  // 7.
  const tone = (light: number, turn = 0, opacity = 1) => `hsla(${(hue + turn) % 360}, 80%, ${light}%, ${opacity})`

  const pen = await newSheet(960, 540)
  function fill(ink: Pen['fillStyle'], ...shape: Parameters<Pen['roundRect']>) {
    pen.beginPath()
    pen.roundRect(...shape)
    pen.fillStyle = ink
    pen.fill()
  }
  fill(inkOf(pen, isDark ? [tone(8), tone(22, 12)] : [tone(96), tone(86, 12)], [0, 0, 960, 540]), 0, 0, 960, 540, 0)
  // A radius of half the side turns the square into a circle; this one and the next reach beyond
  // the edges of the sheet.
  fill(tone(60, 0, 0.18), 520, -170, 620, 620, 310)
  fill(tone(60, 24, 0.14), -130, 380, 340, 340, 170)
  fill(isDark ? '#ffffff1c' : '#ffffffd8', 560, 110, 340, 320, 28)
  for (const bar of [0, 1, 2, 3]) {
    // The hash adds 0 to 43, less than the step of 48, so the bars rise from left to right
    // whatever the words are. Bytes 2 to 5 are used because the first two may have set the hue.
    const height = 60 + bar * 48 + (chance.readUInt8(2 + bar) % 44)
    // The top is 396 minus the height, so all four bars stand on the same line at 396.
    const box = [596 + bar * 72, 396 - height, 52, height] as const
    fill(inkOf(pen, [tone(66, bar * 9), tone(48, bar * 9)], box), ...box, 12)
  }
  fill(tone(58), 64, 118, 72, 12, 6)
  const lettering = { align: 'left', fill: isDark ? '#fff' : tone(18) } as const
  paintText(pen, name, [64, 146, 456, 170], { ...lettering, size: 88, weight: 900, lines: 3 })
  // Array.from splits by code point, so the cut after 42 signs can't halve a surrogate pair. Line
  // breaks in the description become spaces first.
  const opening = Array.from(description.replace(/\s+/g, ' ')).slice(0, 42).join('')
  paintText(pen, opening, [64, 330, 456, 104], { ...lettering, size: 30, weight: 400, lines: 3, anchor: 'top' })
  return pen
}

type Style = { id: string; owner: string; display_name: string; description: string; cover_asset_id: string }

const KIND = 'custom_style'

const tableOf = ({ store }: Core) => store.table<Style>('custom-styles')

/** Newest first. */
export const stylesOf = (core: Core, owner: string) =>
  tableOf(core)
    .all()
    .filter(style => style.owner === owner)
    .reverse()

/** Custom styles, made from a name and a description. */
export const customStyleRoutes: Routes = core => {
  const { jobs, assets } = core

  jobs.kind(KIND, {
    async finish({ owner, request }, signal) {
      const texts = { display_name: String(request.display_name), description: String(request.description) }
      const { canvas } = await paintStyleReference(texts.display_name, texts.description)
      const bytes = await canvas.encode('jpeg', 88)
      signal.throwIfAborted()
      const facts = { format: 'jpg', duration: 0, width: canvas.width, height: canvas.height }
      const asset = assets.fromBytes(
        bytes,
        { owner, listed: false, kind: 'reference_image', name: '风格参考图' },
        facts,
      )
      // The style is saved after its picture, so a job that fails earlier leaves no style without
      // one.
      tableOf(core).put({ id: newId(), owner, ...texts, cover_asset_id: asset.id })
      return { artifact_id: asset.id }
    },
  })

  return [
    route({
      method: 'GET',
      path: '/v1/custom-styles',
      // The owner is only needed for filtering and is taken out of the answer.
      handle: ({ user }) => ({ items: stylesOf(core, user.id).map(({ owner: _, ...style }) => style) }),
    }),
    route({
      method: 'POST',
      path: '/v1/custom-styles',
      create: true,
      handle({ user, body, key }) {
        const { display_name, description } = body
        if (!isFilledText(display_name, 30) || !isFilledText(description, 500)) throw refusal(422, '风格名称或描述无效')
        return jobs.view(jobs.create({ owner: user.id, kind: KIND, key, request: body, paid: true }))
      },
    }),
  ]
}
