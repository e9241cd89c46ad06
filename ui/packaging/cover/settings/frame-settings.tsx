/*
 * Edits the cover source in the workflow state, through number fields and a preview player. The
 * fields and the button all go through `set`, which changes one part of the source and stores the
 * whole. A changed time then flows back into the player by the effect, and the crop focus by the
 * video's style. Without a media address the player and its button are absent, but the numbers can
 * still be edited.
 */
import { Crosshair } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useAssetMediaUrl } from '#ui/creation/media/use-asset-media-url.ts'
import { coverSubject } from '#ui/creation/model/requests/bodies.ts'
import { automaticCoverSource, updateCoverSource } from '#ui/creation/model/templates/cover-source.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { Button, Field, NumberInput } from '#ui/kit/parts/index.ts'

/** Which moment of the video becomes the cover, and which part of it. */
export function FrameSettings({ disabled }: { disabled: boolean }) {
  const { state, update } = useWorkflow()
  const subject = coverSubject(state)
  const duration = subject?.duration
  const address = useAssetMediaUrl(subject)
  const player = useRef<HTMLVideoElement>(null)
  // Until something is edited, the automatic source is shown without being stored.
  const source = state.coverSource ?? automaticCoverSource()
  const { frame_time_s: time, crop_focus: focus, crop_zoom: zoom = 1 } = source
  const set = (part: Parameters<typeof updateCoverSource>[1], value: number) =>
    update({ coverSource: updateCoverSource(source, part, value) })

  // Seeking needs the metadata, so an earlier run is skipped and `onLoadedMetadata` catches up. A
  // missing or zero duration counts as unlimited.
  useEffect(() => {
    const video = player.current
    const isWithin = time >= 0 && time < (duration || Number.POSITIVE_INFINITY)
    if (video && video.readyState >= video.HAVE_METADATA && isWithin) video.currentTime = time
  }, [time, duration])

  function takeShownFrame() {
    const video = player.current
    if (!video) return
    video.pause()
    // Keeps milliseconds: 12.34567 is stored as 12.346. The effect then seeks the paused player to
    // that rounded time, so preview and setting agree.
    set('time', Math.round(video.currentTime * 1000) / 1000)
  }

  // Shared by both focus fields, which convert between stored fractions and whole percent: 0.5 is
  // shown as 50, and 25 is passed on as 0.25.
  const percent = { min: 0, max: 100, step: 1, disabled }
  return (
    <div className="cover-frame">
      {address && (
        <video
          ref={player}
          src={address}
          aria-label="封面原画面预览"
          style={{ objectPosition: `${focus.x * 100}% ${focus.y * 100}%` }}
          muted
          controls
          controlsList="nodownload noplaybackrate noremoteplayback nofullscreen"
          disablePictureInPicture
          playsInline
          preload="metadata"
          onLoadedMetadata={({ currentTarget: video }) => {
            // Compares with the loaded file's length, not the subject's duration. For a time of 9
            // in a film of 6 seconds, the player stays at its start.
            if (time < video.duration) video.currentTime = time
          }}
        />
      )}
      <div className="numbers">
        <NumberField
          label="取画面时间（秒）"
          name="取画面时间"
          min={0}
          max={duration || 86_400}
          step={0.1}
          disabled={disabled}
          value={time}
          onChange={value => set('time', value)}
        />
        <NumberField
          label="原画面放大（倍）"
          name="原画面放大倍数"
          min={1}
          max={3}
          step={0.05}
          disabled={disabled}
          value={zoom}
          onChange={value => set('zoom', value)}
        />
        <NumberField
          label="裁切焦点：左右（%）"
          name="裁切焦点左右"
          {...percent}
          value={Math.round(focus.x * 100)}
          onChange={value => set('x', value / 100)}
        />
        <NumberField
          label="裁切焦点：上下（%）"
          name="裁切焦点上下"
          {...percent}
          value={Math.round(focus.y * 100)}
          onChange={value => set('y', value / 100)}
        />
        {address && (
          <Button variant="outline" size="sm" disabled={disabled} onClick={takeShownFrame}>
            <Crosshair className="icon" />
            使用当前画面
          </Button>
        )}
      </div>
    </div>
  )
}

type NumberFieldProps = Record<'min' | 'max' | 'step' | 'value', number> & {
  label: string
  /** The label without its unit, for those who don't see it. */
  name: string
  disabled: boolean
  onChange(value: number): void
}

/**
 * `aria-label` takes precedence over the visible label for assistive technology, so the unit isn't
 * read out as part of the name.
 */
const NumberField = ({ label, name, ...rest }: NumberFieldProps) => (
  <Field label={label}>
    <NumberInput aria-label={name} {...rest} />
  </Field>
)
