/*
 * Plans films for a spoken sound: it decides at which times the picture changes and which material
 * each shot shows. `planRemixes` derives the times once, then has `arrange` fill them for several
 * orders of the pool and keeps the arrangements that are complete and look different. Times of
 * shots, segments and spans lie on the timeline of the cut sound; `source_start` lies on that of
 * the material or recording.
 */
import type { RemixShot, SoundSpan } from '#common/creation/remix.ts'
import { round } from './remix.ts'
import type { Segment } from './speech.ts'

export type Material = {
  id: string
  name: string
  /** Seconds; 0 for pictures. */
  duration: number
}
export type Plan = { summary: string; shots: RemixShot[] }

const SHORTEST = 0.6

/** Where the picture changes: with the sentences, and with every cut in the sound. */
function changes(segments: readonly Segment[], spans: readonly SoundSpan[], longest: number): number[] {
  const fixed = [0, ...spans.map(({ end }) => end)]
  const free = segments.map(({ start }) => start).filter(at => fixed.every(cut => Math.abs(cut - at) >= SHORTEST))
  const all = [...fixed, ...free].sort((a, b) => a - b)
  return all.flatMap((at, index) => {
    const before = all[index - 1]
    if (before === undefined) return at
    // With a `longest` of 4, a stretch from 0 to 10 becomes three parts that end at 3.33, 6.67 and
    // 10. An infinite `longest` divides to 0, which `Math.max` lifts to one part.
    const parts = Math.max(1, Math.ceil((at - before) / longest))
    return Array.from({ length: parts }, (_, part) => round(before + ((at - before) * (part + 1)) / parts))
  })
}

type Scene = {
  segments: readonly Segment[]
  spans: readonly SoundSpan[]
  materials: readonly Material[]
  /** Who is heard and can be seen; at other words than the ones that are heard, that would look wrong. */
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
    const material = inTurn.find(each => each && (each.duration === 0 || each.duration >= length))
    if (!material) return []
    const { id, duration } = material
    const span = spans.find(span => span.start <= start && span.end >= end)
    // The last start that still leaves `length` seconds of a film; 0 for pictures. A film of 10
    // seconds used for shots of 4 starts at 0, then at 4, then again at 0, because 8 is past the
    // room of 6.
    const room = Math.max(0, duration - length)
    const from = id === talking?.id && span ? span.source_start + start - span.start : Math.min(used.get(id) ?? 0, room)
    used.set(id, from + length > room ? 0 : from + length)
    const source_start = round(from)
    const said = segments.filter(each => (each.start + each.end) / 2 >= start && (each.start + each.end) / 2 < end)
    const text = said.map(({ text }) => text).join('，')
    return { start, end, asset_id: id, source_start, source_end: round(source_start + length), text, locked: false }
  })
}

/** Different ways to show what is said, at most `count`; fewer where the materials allow no more. */
export function planRemixes(scene: Scene, count: number): Plan[] {
  const { materials, talking, segments, spans } = scene
  const pool = talking ? [talking, ...materials] : materials
  const times = changes(segments, spans, Math.max(...pool.map(({ duration }) => duration || Number.POSITIVE_INFINITY)))
  const turned = (list: readonly Material[]) => list.map((_, by) => [...list.slice(by), ...list.slice(0, by)])
  const plans = new Map<string, Plan>()
  for (const order of [...turned(pool), ...turned([...pool].reverse())]) {
    const shots = arrange(scene, times, order)
    const look = shots.map(({ asset_id }) => asset_id).join()
    const first = pool.find(({ id }) => id === shots[0]?.asset_id)
    // A missing shot would leave a gap in the film, so incomplete orders are dropped; of orders
    // with the same look, the first stays.
    if (shots.length === times.length - 1 && !plans.has(look))
      plans.set(look, { summary: `${shots.length} 个镜头，从“${first?.name}”开始`, shots })
  }
  return [...plans.values()].slice(0, count)
}
