/*
 * Turns a video order into a Cut: the shots with their durations, the captions, and the files for
 * speech and music. Length, frame size and sound settings are worked out first, because the
 * branches share them. Then the first case that fits decides the result: commerce mode, a
 * reference video, or plain pictures. The order's materials are looked up under its owner, and
 * samples from the assets fill in where it brings no picture.
 */
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { isCommerceMode } from '#common/creation/modes.ts'
import { lookId, people, readyMade } from '../catalog/people.ts'
import type { Core } from '../core/core.ts'
import type { Job } from '../core/jobs.ts'
import { recordsIn } from '../core/route.ts'
import { BIG_TEXT, PLAIN_SUBTITLES } from './captions.ts'
import type { Cut, Shot } from './film.ts'
import { loadPicture } from './painter.ts'
import { ideaOf, lineOf, type Segment, shotsOf } from './speech.ts'

/** A frame size for a ratio like "9:16"; null for "auto". */
function sizeOf(ratio: unknown) {
  // "16:9" gives 1600 by 900. "auto" becomes NaN, which is not greater than 0, so it ends as null,
  // as does a missing ratio.
  const [width = 0, height = 0] = String(ratio).split(':').map(Number)
  return width > 0 && height > 0 ? { width: width * 100, height: height * 100 } : null
}

/** The path of a ready-made person's picture. */
function lookFile({ assets }: Core, id: unknown): string | undefined {
  const own = people.flatMap(person =>
    person.looks.map(([picture], place) => [lookId(person, place), picture] as const),
  )
  // In a Map the later entry wins, so a ready-made picture takes precedence if both lists hold the
  // same id.
  const known = new Map([...own, ...readyMade.map(({ id, url }) => [id, url] as const)])
  const picture = known.get(String(id))
  return picture && assets.shipped(`photo-edit/${picture}.webp`)
}

/** Stands in for a video model: shows the order's own pictures one after another. */
export async function orderedVideo(core: Core, { owner, request }: Pick<Job, 'owner' | 'request'>): Promise<Cut> {
  const { assets } = core
  const params = isRecord(request.params) ? request.params : {}
  const materials = recordsIn(request.materials).map(({ asset_id, role }) => ({ id: String(asset_id), role }))
  const reference = materials.find(({ role }) => role === 'reference_video')
  const pictures = materials.filter(each => each !== reference)
  const fileOf = ({ id }: { id: string }) => assets.file(owner, id)

  // A missing, zero or unreadable duration is falsy, so the length falls back to the reference
  // video's own, and then to 5 seconds.
  const seconds = Number(params.duration) || (reference && assets.get(owner, reference.id).duration) || 5
  const leading = reference ?? pictures[0]
  const { width = 900, height = 1600 } = leading ? assets.get(owner, leading.id) : {}
  const size = sizeOf(params.ratio) ?? { width, height }
  const isSilent = params.audio === false || request.provider_audio === 'off' || request.voice_mode === 'mute'
  const tune = isSilent ? undefined : { file: assets.sample('music.mp3').file, volume: 0.3 }
  /** The dubbing that replaces the video's own sound, which may stay in the background. */
  const dubbing = request.audio_id ? fileOf({ id: String(request.audio_id) }) : undefined
  // Spread over a music entry, this replaces its volume: under a dubbing, the tune's 0.3 becomes
  // 0.2 unless the request says otherwise.
  const behind = { volume: request.preserve_ambient === false ? 0 : Number(request.ambient_volume ?? 0.2) }

  if (isCommerceMode(request.mode)) {
    const { presetId } = isRecord(request.commerce) ? request.commerce : {}
    const person = pictures.find(({ role }) => role === 'person')
    const subjects = pictures.filter(each => each !== person)
    // Three subjects in 12 seconds get 4 seconds each: 0 to 4, 4 to 8 and 8 to 12. These even
    // turns serve only when the request has no scripted shots.
    const each = seconds / Math.max(1, subjects.length)
    const inTurn = subjects.map(({ id }, at) => ({ start: at * each, end: (at + 1) * each, asset_ids: [id] }))
    const scripted = shotsOf(request)
    const planned: PlainRecord[] = scripted.length > 0 ? scripted : inTurn
    const shots = planned.map(({ start, end, asset_ids }, index): Shot => {
      // A shot takes the first subject that its asset ids name. Otherwise the subjects go round by
      // index, and with no subject at all the sample shop picture is shown.
      const wanted = subjects.find(({ id }) => Array.isArray(asset_ids) && asset_ids.includes(id))
      const shown = wanted ?? subjects[index % subjects.length]
      const file = shown ? fileOf(shown) : assets.sample('shop.jpg').file
      return { file, moves: false, seconds: Number(end) - Number(start) }
    })
    const subtitles = planned.map((shot): Segment => {
      return { start: Number(shot.start), end: Number(shot.end), text: lineOf(shot) }
    })
    // One line with text is enough for the sample voice to replace the music and for the face to
    // appear in the corner.
    const isSpoken = subtitles.some(({ text }) => text !== '')
    const face = person ? fileOf(person) : lookFile(core, presetId)
    return {
      seconds,
      picture: { ...size, shots },
      captions: { look: PLAIN_SUBTITLES, subtitles, corner: face && isSpoken ? await loadPicture(face) : undefined },
      ...(isSpoken && !isSilent ? { speech: assets.sample('voice.wav').file } : { music: tune }),
    }
  }

  if (reference) {
    const file = fileOf(reference)
    const [first] = pictures
    const face = first ? fileOf(first) : lookFile(core, request.platform_portrait_id)
    // Without a dubbing, the video's own sound is the speech. With one, it moves to the music
    // track at the background volume.
    const own = isSilent || !assets.get(owner, reference.id).has_audio ? undefined : file
    return {
      seconds,
      picture: { ...size, shots: [{ file, moves: true, seconds }] },
      captions: { look: PLAIN_SUBTITLES, subtitles: [], corner: face ? await loadPicture(face) : undefined },
      speech: dubbing ?? own,
      music: dubbing && own ? { file: own, ...behind } : undefined,
    }
  }

  // Two pictures at most are shown, for equal times: 5 seconds make 2.5 each.
  const frames = pictures.length > 0 ? pictures.slice(0, 2).map(fileOf) : [assets.sample('shop.jpg').file]
  return {
    seconds,
    picture: { ...size, shots: frames.map(file => ({ file, moves: false, seconds: seconds / frames.length })) },
    captions: { look: BIG_TEXT, subtitles: [{ start: 0, end: seconds, text: ideaOf(request) }] },
    speech: dubbing,
    music: dubbing && tune ? { ...tune, ...behind } : tune,
  }
}
