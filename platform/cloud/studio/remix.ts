/*
 * Turns a speech recording and materials into remix films. `soundSpans` finds the parts of the
 * recording to keep and lays them end to end on a new timeline, `planRemixes` places shots on that
 * timeline, and `cutRemix` renders shots and spans in one ffmpeg run. A span's `start` and `end`
 * are times in the result, while its `source_start` is a time in the recording: lengths come from
 * the first two, the place to read from the third.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { RemixShot, SoundSpan } from '#common/creation/remix.ts'
import { invalidMedia } from '../core/jobs.ts'
import { mediaFacts } from '../facts/index.ts'
import { ffmpeg, withWorkFolder } from './cutter.ts'
import { type Film, FRAME_RATE } from './film.ts'
import type { Segment } from './speech.ts'

/** Seconds: shorter pauses are kept, and a cut one leaves this much silence on either side. */
const [PAUSE, BREATH] = [0.3, 0.08]

export const remixSizes = { '9:16': [540, 960], '16:9': [960, 540] } as const

const round = (seconds: number) => Math.round(seconds * 100) / 100

/** The spans of a sound to use: all of it or, where `trimmed`, without the pauses. */
export async function soundSpans(
  file: string,
  seconds: number,
  trimmed: boolean,
  signal?: AbortSignal,
): Promise<SoundSpan[]> {
  const listen = `silencedetect=n=-35dB:d=${PAUSE},ametadata=mode=print:file=-`
  const heard = trimmed ? String(await ffmpeg(['-i', file, '-vn', '-af', listen, '-f', 'null', '-'], signal)) : ''
  const times = (edge: string) =>
    [...heard.matchAll(new RegExp(`silence_${edge}=([\\d.]+)`, 'g'))].map(([, at]) => Number(at))
  const [silences, voices] = [times('start'), times('end')]
  const spans: SoundSpan[] = []
  let length = 0
  // Each round takes the sound from the end of one silence to the start of the next. In 10 seconds
  // with a silence from 4 to 5, the spans are 0 to 4.08 and, read from 4.92, 4.08 to 9.16. A cut
  // pause lasts at least 0.3, so its two breaths of 0.08 never overlap.
  for (const [index, from] of [0, ...voices].entries()) {
    const source_start = round(Math.max(0, from - (index > 0 ? BREATH : 0)))
    const until = round(Math.min(seconds, (silences[index] ?? seconds) + BREATH))
    // A sound that begins with silence gives a first piece of only 0.08 seconds; such scraps are
    // left out and take no time in the result.
    if (until - source_start < 0.2) continue
    const end = round(length + until - source_start)
    spans.push({ start: length, end, source_start })
    length = end
  }
  return spans.length > 0 ? spans : [{ start: 0, end: round(seconds), source_start: 0 }]
}

type RemixCut = {
  size: readonly [width: number, height: number]
  shots: readonly { file: string; moves: boolean; start: number; end: number; source_start: number }[]
  sound: { file: string; spans: readonly SoundSpan[] }
}

/** Renders a remix: each shot is fitted on a blurred copy of itself, over one sound. */
export const cutRemix = ({ size, shots, sound }: RemixCut, signal?: AbortSignal): Promise<Film> =>
  withWorkFolder(async folder => {
    const [width, height] = size
    // Shots are cut by the difference of rounded positions, not by rounded lengths, so errors
    // don't add up. At 25 frames a second, two shots of 1.02 seconds would get 26 and 25 frames,
    // 51 in all, instead of 26 each.
    const frameAt = (seconds: number) => Math.round(seconds * FRAME_RATE)
    // The position in this list is the input number that the graph refers to, so the sound, added
    // last, is input `shots.length`. The 0.2 seconds beyond each shot are a margin for the exact
    // trim by frames.
    const inputs = shots.flatMap(({ file, moves, start, end, source_start }) => [
      ...(moves
        ? ['-ss', source_start, '-t', end - start + 0.2]
        : ['-loop', 1, '-framerate', FRAME_RATE, '-t', end - start + 0.2]),
      ...['-i', file],
    ])
    const [box, speck] = [`${width}:${height}`, `${width / 20}:${height / 20}`]
    // Shrinking to a twentieth, 27 by 48 for the upright size, and enlarging again gives the blur;
    // `increase` with `crop` fills the frame without bars.
    const ground = `scale=${speck}:force_original_aspect_ratio=increase,crop=${speck},scale=${box}`
    const whole = `scale=${box}:force_original_aspect_ratio=decrease`
    // tpad repeats the last frame where a film is slightly too short.
    const pictures = shots.map(
      ({ start, end }, index) =>
        `[${index}:v:0]fps=${FRAME_RATE},format=yuv420p,split[g${index}][w${index}];[g${index}]${ground}[b${index}];` +
        `[w${index}]${whole}[f${index}];[b${index}][f${index}]overlay=(W-w)/2:(H-h)/2,setsar=1,tpad=stop_mode=clone:stop=${FRAME_RATE},` +
        `trim=end_frame=${frameAt(end) - frameAt(start)},setpts=PTS-STARTPTS[v${index}]`,
    )
    const alike = 'aformat=sample_rates=44100:channel_layouts=stereo'
    const sounds = sound.spans.map(
      ({ start, end, source_start }, index) =>
        `[s${index}]atrim=${source_start}:${round(source_start + end - start)},asetpts=PTS-STARTPTS,${alike}[a${index}]`,
    )
    const all = (list: readonly unknown[], name: string) => list.map((_, index) => `[${name}${index}]`).join('')
    // A labelled output can be used only once in a graph, hence the `asplit` into one copy of the
    // sound for each span. `concat` joins in list order, so shots and spans must already be sorted
    // by time.
    const graph = [
      ...pictures,
      `${all(shots, 'v')}concat=n=${shots.length}[film]`,
      `[${shots.length}:a:0]asplit=${sounds.length}${all(sounds, 's')}`,
      ...sounds,
      `${all(sounds, 'a')}concat=n=${sounds.length}:v=0:a=1[sound]`,
    ]
    const file = join(folder, 'remix.mp4')
    const video = ['-map', '[film]', '-c:v', 'libx264', '-preset', 'ultrafast', '-crf', 23, '-g', 2 * FRAME_RATE]
    const audio = ['-map', '[sound]', '-c:a', 'aac', '-aac_coder', 'fast', '-b:a', '96k']
    const output = ['-t', sound.spans.at(-1)?.end ?? 0, '-map_metadata', -1, '-movflags', '+faststart', file]
    await ffmpeg(
      [...inputs, '-i', sound.file, '-filter_complex', graph.join(';'), ...video, ...audio, ...output],
      signal,
    )
    const facts = await mediaFacts(file)
    if (facts?.family !== 'video') throw invalidMedia()
    return { bytes: await readFile(file), facts }
  })

type Material = {
  id: string
  name: string
  /** Seconds; 0 for pictures. */
  duration: number
}
export type Plan = { summary: string; shots: RemixShot[] }

const SHORTEST_SHOT = 0.6

/** The times at which the shot changes: at sentences, at each cut in the sound, and after `longest` seconds. */
function changes(segments: readonly Segment[], spans: readonly SoundSpan[], longest: number): number[] {
  const fixed = [0, ...spans.map(({ end }) => end)]
  const free = segments.map(({ start }) => start).filter(at => fixed.every(cut => Math.abs(cut - at) >= SHORTEST_SHOT))
  const all = [...fixed, ...free].sort((a, b) => a - b)
  return all.flatMap((at, index) => {
    const before = all[index - 1]
    if (before === undefined) return at
    const parts = Math.max(1, Math.ceil((at - before) / longest))
    return Array.from({ length: parts }, (_, part) => round(before + ((at - before) * (part + 1)) / parts))
  })
}

type Scene = {
  segments: readonly Segment[]
  spans: readonly SoundSpan[]
  materials: readonly Material[]
  /** The film of the person who speaks. Its shots must be in sync with the sound. */
  talking?: Material
}

function arrange(
  { segments, spans, talking }: Scene,
  times: readonly number[],
  pool: readonly Material[],
): RemixShot[] {
  const used = new Map<string, number>()
  return times.slice(1).flatMap((end, index) => {
    const start = times[index] ?? 0
    const length = round(end - start)
    const inTurn = pool.map((_, step) => pool[(index + step) % pool.length])
    // The search begins one material further on with each shot and passes over films shorter than
    // the shot; pictures suit any length.
    const material = inTurn.find(each => each && (each.duration === 0 || each.duration >= length))
    if (!material) return []
    const { id, duration } = material
    const span = spans.find(span => span.start <= start && span.end >= end)
    const room = Math.max(0, duration - length)
    // The speaker's film must follow the sound: with a span that starts at 4 and is read from 5.5,
    // a shot at 6 shows the film from 7.5. Other films go on where their last shot stopped.
    const from = id === talking?.id && span ? span.source_start + start - span.start : Math.min(used.get(id) ?? 0, room)
    used.set(id, from + length > room ? 0 : from + length)
    const source_start = round(from)
    // A sentence belongs to the shot in which its middle lies, so its text doesn't appear twice:
    // one from 1 to 3 goes to the shot from 2 to 4, not to that from 0 to 2.
    const said = segments.filter(each => (each.start + each.end) / 2 >= start && (each.start + each.end) / 2 < end)
    const text = said.map(({ text }) => text).join('，')
    return { start, end, asset_id: id, source_start, source_end: round(source_start + length), text, locked: false }
  })
}

/** Up to `count` different arrangements of the materials for a speech; fewer if there aren't that many. */
export function planRemixes(scene: Scene, count: number): Plan[] {
  const { materials, talking, segments, spans } = scene
  const pool = talking ? [talking, ...materials] : materials
  // One picture makes this infinite, since it can fill any length; otherwise the longest film sets
  // the limit.
  const times = changes(segments, spans, Math.max(...pool.map(({ duration }) => duration || Number.POSITIVE_INFINITY)))
  const turned = (list: readonly Material[]) => list.map((_, by) => [...list.slice(by), ...list.slice(0, by)])
  const plans = new Map<string, Plan>()
  for (const order of [...turned(pool), ...turned([...pool].reverse())]) {
    const shots = arrange(scene, times, order)
    const look = shots.map(({ asset_id }) => asset_id).join()
    const first = pool.find(({ id }) => id === shots[0]?.asset_id)
    if (shots.length === times.length - 1 && !plans.has(look))
      plans.set(look, { summary: `${shots.length} 个镜头，从“${first?.name}”开始`, shots })
  }
  return [...plans.values()].slice(0, count)
}
