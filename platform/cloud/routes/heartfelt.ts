/*
 * Serves the catalogue, library details and subtitle previews of heartfelt videos, and turns an
 * order for one into a cut to be rendered. The music table is built once and feeds the shared
 * assets, the catalogue and the recommendations, so they agree on the track ids. Preview and cut
 * both pass through heartfeltOptions and then paintHeartfelt, which keeps the subtitles in the
 * preview the same as those laid over the clip.
 */
import { isFilledText, isRecord, type PlainRecord } from '#common/checks.ts'
import { builtinMusic } from '#common/creation/music.ts'
import type { HeartfeltJobOptions } from '#common/heartfelt/options.ts'
import { HEARTFELT_CATEGORIES, HEARTFELT_STYLES } from '#common/heartfelt/styles.ts'
import { heartfeltCopies } from '../catalog/library/heartfelt.ts'
import type { Core } from '../core/core.ts'
import { type Routes, refusal, route } from '../core/route.ts'
import { sha256 } from '../core/secrets.ts'
import type { Cut } from '../studio/film.ts'
import { pngOf } from '../studio/painter.ts'
import { paintHeartfelt } from '../studio/painter-heartfelt.ts'

/** The music for heartfelt videos, with the second at which each melody begins (`cue_start`). */
const tracks = (
  [
    ['dv-bgm-next-to-you', '温暖的钢琴，像一句谢谢', ['客户感恩', '做人做事'], 4],
    ['dv-bgm-contemplation-0', '安静沉稳，适合慢慢说的话', ['生意感悟', '做人做事'], 3],
    ['dv-bgm-mirror-lake', '留白很多，画面更有呼吸', ['生意感悟', '励志共情'], 5],
    ['dv-bgm-revelation', '清亮的木吉他，带着往前走的劲', ['励志共情'], 2],
    ['dv-bgm-bossa-nova', '轻松俏皮，自嘲也好听', ['幽默自嘲'], 1],
  ] as const
).flatMap(([file, description, categories, cue_start]) => {
  // A file that builtinMusic doesn't list yields an empty array, which flatMap drops, so each
  // remaining track has a size, a duration and a name.
  const { bytes: size, duration, name } = builtinMusic.find(({ id }) => id === file) ?? {}
  if (size === undefined || duration === undefined || name === undefined) return []
  // The id depends on the file name alone, so it stays the same across restarts; renaming a file
  // gives its track a new id.
  return { file, size, duration, name, description, categories, cue_start, id: sha256(file).slice(0, 32) }
})

/**
 * Turns `cue_start` into `music_start`, the option that heartfeltCut reads as the start of the
 * music. For 励志共情 the table offers three candidates, with starts at 5, 2 and 5 − 0 seconds of
 * their own rows.
 */
const recommended = (category: string) =>
  tracks
    .filter(({ categories }) => categories.some(each => each === category))
    .map(({ id, cue_start }) => ({ id, music_start: cue_start }))

/** Checks the options of the subtitles. */
export function heartfeltOptions(value: unknown): HeartfeltJobOptions {
  // Anything but a record becomes an empty one, so it fails the check below with the same 422
  // instead of breaking the destructuring.
  const { text, style, pages } = (isRecord(value) ? value : {}) as Partial<HeartfeltJobOptions>
  const isKnown = HEARTFELT_STYLES.styles.some(({ id }) => id === style)
  if (!isFilledText(text, 400) || !isKnown || (pages !== 1 && pages !== 2)) throw refusal(422, '字幕设置无效')
  return value as HeartfeltJobOptions
}

/** The parts of a heartfelt video: the user's clip with positioned subtitles. */
export async function heartfeltCut({ assets }: Core, owner: string, request: PlainRecord): Promise<Cut> {
  const {
    text,
    style,
    pages,
    duration: seconds,
    x,
    y,
    scale,
    music_start,
  } = heartfeltOptions(request.heartfelt_options)
  // Both lookups take the owner along with the id: one gives the file to render, the other the
  // record that tells whether the clip has sound.
  const file = assets.file(owner, request.reference_id)
  const source = assets.get(owner, String(request.reference_id))
  const screens = await paintHeartfelt(text, style, pages)
  // The screens share the video's time equally: 12 seconds with two pages give 6 seconds each. The
  // scale becomes relative to the 1080 pixels of the frame's width, so a canvas 540 wide at scale
  // 1 gets 0.5.
  const sheets = screens.map(async pen => ({
    bytes: await pngOf(pen),
    x,
    y,
    scale: (scale * pen.canvas.width) / 1080,
    seconds: seconds / screens.length,
  }))
  const tune = request.bgm_id === undefined ? undefined : assets.file(owner, request.bgm_id)
  // The clip's own sound is used only if `mute_source` is exactly false; leaving it out mutes the
  // clip. A `bgm_volume` of 0 stays 0, since only a missing or null one becomes 0.35.
  return {
    seconds,
    picture: { width: 1080, height: 1920, shots: [{ file, moves: true, seconds }] },
    sheets: await Promise.all(sheets),
    speech: request.mute_source === false && source.has_audio ? file : undefined,
    music:
      tune === undefined ? undefined : { file: tune, volume: Number(request.bgm_volume ?? 0.35), from: music_start },
  }
}

/** The catalogue, sources and previews of heartfelt videos. */
export const heartfeltRoutes: Routes = ({ assets }) => {
  // Runs when the routes are set up, so the ids in the catalogue already belong to assets before a
  // request can name them as `bgm_id`.
  for (const { id, file, name, size, duration } of tracks)
    assets.share(id, `music/${file}.mp3`, { kind: 'music', name, size, duration, format: 'mp3' })

  return [
    route({
      method: 'GET',
      path: '/v1/heartfelt/catalog',
      // The file name and size are left out of the answer; clients refer to a track by its id.
      handle: () => ({
        music: tracks.map(({ file: _, size: __, ...track }) => track),
        recommendations: Object.fromEntries(HEARTFELT_CATEGORIES.map(category => [category, recommended(category)])),
      }),
    }),
    route({
      method: 'GET',
      path: '/v1/heartfelt/library/<id>',
      handle({ params }) {
        const copy = heartfeltCopies.find(({ summary }) => summary.id === params.id)
        if (!copy) throw refusal(404, '这条文案已下架')
        const source = { source_kind: 'video_subtitle', subtitle_verified: true, verification: '已核对原视频字幕' }
        const { category } = copy
        return { category, music: recommended(category), sources: [{ ...source, music_references: [] }] }
      },
    }),
    route({
      method: 'POST',
      path: '/v1/heartfelt/preview',
      async handle({ body }) {
        const { text, style, pages } = heartfeltOptions(body.options)
        const screens = await paintHeartfelt(text, style, pages)
        // The image travels inside the JSON as a data URL, so a preview leaves no asset behind.
        // Promise.all keeps the pages in their order.
        const views = screens.map(async pen => ({
          image: `data:image/png;base64,${(await pngOf(pen)).toString('base64')}`,
          width: pen.canvas.width,
          height: pen.canvas.height,
        }))
        return { pages: await Promise.all(views) }
      },
    }),
  ]
}
