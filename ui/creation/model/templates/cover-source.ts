import { isNumberWithin, isRecord } from '#common/checks.ts'
import type { CoverSource } from '#common/creation/templates.ts'

/** The first picture of the video, whole. */
export const defaultCoverSource = (): CoverSource => ({ frame_time_s: 0, crop_focus: { x: 0.5, y: 0.5 }, crop_zoom: 1 })

/** The first picture of the video, cut as the template suggests. */
export const automaticCoverSource = (): CoverSource => ({ ...defaultCoverSource(), crop_intent: 'automatic' })

/** A whole framing made of anything: what doesn't fit takes its default. */
export function normalizeCoverSource(value: unknown): CoverSource {
  const usual = defaultCoverSource()
  if (!isRecord(value)) return usual
  const { frame_time_s: time, crop_focus: focus, crop_zoom: zoom, crop_intent: intent } = value
  const focused = isRecord(focus) && isNumberWithin(focus.x, 0, 1) && isNumberWithin(focus.y, 0, 1)
  return {
    frame_time_s: isNumberWithin(time, 0, 86_400) ? time : usual.frame_time_s,
    crop_focus: focused ? { x: Number(focus.x), y: Number(focus.y) } : usual.crop_focus,
    crop_zoom: isNumberWithin(zoom, 1, 3) ? zoom : usual.crop_zoom,
    ...((intent === 'automatic' || intent === 'manual') && { crop_intent: intent }),
  }
}

/** One step of the user's framing. Whoever moves or enlarges the cut frames by hand from then on. */
export function updateCoverSource(source: CoverSource, part: 'time' | 'zoom' | 'x' | 'y', value: number): CoverSource {
  if (part === 'time') return { ...source, frame_time_s: value }
  if (part === 'zoom') return { ...source, crop_zoom: value, crop_intent: 'manual' }
  return { ...source, crop_focus: { ...source.crop_focus, [part]: value }, crop_intent: 'manual' }
}
