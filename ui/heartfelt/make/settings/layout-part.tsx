/*
 * Three controls show the draft's screens, duration and position and write each choice back
 * through change(). Screens and duration are plain replacements, while the position is worked out
 * from the current draft and the preview.
 */
import { HEARTFELT_DURATIONS } from '#common/heartfelt/options.ts'
import { NativeSelect, Segments } from '#ui/kit/parts/index.ts'
import { heartfeltCaptionLayout } from '../stage/layout.ts'
import type { Make } from '../use-heartfelt-video.ts'

/**
 * The values are strings for Segments; the draft holds the numbers 1 and 2, and whatever isn't 2
 * is shown as one screen.
 */
const screens = [
  { value: '1', label: '一屏' },
  { value: '2', label: '两屏' },
] as const
const positions = [
  { value: 'top', label: '上方' },
  { value: 'middle', label: '中间' },
  { value: 'bottom', label: '下方' },
  { value: 'custom', label: '自定义' },
] as const

/** On how many screens the copy stands, for how long, and where. */
export function LayoutPart({ make: { draft, preview, change, busy } }: { make: Make }) {
  // "自定义" starts from the place kept in custom, or else from the layout now on show, so that the
  // subtitles don't jump when it is first chosen.
  return (
    <fieldset className="make-part make-layout" disabled={busy}>
      <div>
        <h3>排版</h3>
        <Segments
          label="排版"
          value={draft.pages === 2 ? '2' : '1'}
          options={screens}
          onChange={pages => change({ pages: pages === '2' ? 2 : 1 })}
        />
      </div>
      <div>
        <h3>时长</h3>
        <NativeSelect
          aria-label="视频时长"
          value={draft.duration}
          onChange={event => change({ duration: Number(event.target.value) })}
        >
          {HEARTFELT_DURATIONS.map(seconds => (
            <option key={seconds} value={seconds}>
              {seconds}秒
            </option>
          ))}
        </NativeSelect>
      </div>
      <div>
        <h3>位置</h3>
        <Segments
          label="位置"
          value={draft.position}
          options={positions}
          onChange={position =>
            change(now =>
              position === 'custom'
                ? { ...now, position, ...(now.custom ?? heartfeltCaptionLayout(now, preview)) }
                : { ...now, position },
            )
          }
        />
      </div>
    </fieldset>
  )
}
