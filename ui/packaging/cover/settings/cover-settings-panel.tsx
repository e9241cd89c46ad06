/*
 * Renders controls that edit the cover part of the shared workflow state. Every value shown is
 * read from that state, and each change goes back through `update` as a partial state, mostly
 * computed by the functions in `rules`, so the controls follow the state and keep no copy of their
 * own. The panel first finds the catalog's template for the current recipe, then hands it to the
 * picture settings, while the frame settings work on the cover source alone. The video player is
 * the exception: effects push the stored time into it, and its position reaches the state only
 * through a button.
 */
import { Crosshair } from 'lucide-react'
import { type ReactNode, type Ref, useEffect, useRef } from 'react'
import type { StaticCoverTemplate } from '#common/creation/templates.ts'
import { useBrandAssets, useCloudAssets, useCoverCatalog } from '#ui/creation/media/queries.ts'
import { coverSubject } from '#ui/creation/model/requests/bodies.ts'
import { withoutPreviewUrl } from '#ui/creation/model/templates/cover-catalog.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { Button, Field, NativeSelect, NumberInput, Segments, Textarea } from '#ui/kit/parts/index.ts'
import { isPersonTemplate } from '../rules.ts'
import './settings.css'
import { useAssetMediaUrl } from '#ui/creation/media/media-url.ts'
import { automaticCoverSource, updateCoverSource } from '#ui/creation/model/templates/cover-requests.ts'
import * as rules from './rules.ts'

/**
 * The settings of a template's cover: its person, its pictures, and the frame of the video. Numbered styles have none.
 */
export function CoverSettingsPanel({ disabled, ref }: { disabled: boolean; ref?: Ref<HTMLElement> }) {
  const { state, update } = useWorkflow()
  const { items, loading, error } = useCoverCatalog()
  const { coverRecipe, coverInputSchema, coverAutomatic } = state
  const template = items.find(({ id }) => id === coverRecipe)

  // Without a template this can be true as well, which is why the effect tests `template` too. A
  // disabled panel leaves the state alone even when the hashes differ.
  const isBehind = !disabled && template?.definition_sha256 !== coverInputSchema?.definition_sha256
  useEffect(() => {
    // Replaces only the stored schema; texts and pictures stay. `chooseTemplate` compares the same
    // hash, so with an outdated schema, choosing the current template again would count as a new
    // choice. Once the stored hash equals the catalog's, `isBehind` turns false and the effect
    // rests.
    if (template && isBehind) update({ coverInputSchema: withoutPreviewUrl(template) })
  }, [template, isBehind, update])

  // Must stay below the hooks, since React needs the same hooks on every render. Waiting for the
  // catalog also keeps the alert about an unavailable cover from appearing before the template
  // could be found.
  if (!coverRecipe || loading) return null
  return (
    <section ref={ref} className="cover-part cover-settings">
      <header>
        <h2>封面设置</h2>
      </header>
      {(error || !template) && (
        <p className="trouble" role="alert">
          {error ? '封面暂不可用，请重试。' : '当前封面暂不可用，请重新选择。'}
        </p>
      )}
      {template && (
        <>
          <p className="quiet">
            {coverAutomatic === false
              ? '文字已保存，可点击成图下方的“编辑”继续修改；更换上方文案后会重新生成标题。'
              : 'AI会按模板自动提炼标题并排版，生成后可编辑'}
          </p>
          <PictureSettings template={template} disabled={disabled} />
          <FrameSettings disabled={disabled} />
        </>
      )}
    </section>
  )
}

const ways = [
  { value: 'original', label: '原画面' },
  { value: 'person', label: '人物定制' },
] as const

/** The user's pictures that a cover can use, and why they may not be complete. */
export function useCoverPictures(): rules.Pictures & { trouble?: string } {
  // These are hook calls, so their number and order must stay fixed; don't build this list from a
  // condition or a variable array.
  const lists = [useCloudAssets('photo'), useCloudAssets('reference_image'), useCloudAssets('pip_image')]
  const brand = useBrandAssets()
  const assets = lists.flatMap(list => [...list.assets])
  // The first failed list gives the message, with the brand assets checked last.
  const trouble = [...lists, brand].find(list => list.error)?.error
  // Pictures that could be read are offered even if another list failed. `complete` is then false,
  // so a chosen picture that isn't found is not declared gone.
  return {
    options: rules.pictureOptions(brand.items, assets),
    complete: !trouble && ![...lists, brand].some(list => list.loading),
    trouble,
  }
}

function PictureSettings({ template, disabled }: { template: StaticCoverTemplate; disabled: boolean }) {
  const { state, update } = useWorkflow()
  // `trouble` is split off because it belongs to the fields of the image slots, not to the select.
  const { trouble, ...listed } = useCoverPictures()
  const pictures = { ...listed, disabled }
  // Derived from the document and the photo job, not from a switch. On a plain document,
  // `takePerson` without a shown person to bring back sets `background: true`, which makes this
  // true; `takeOriginalFrame` drops the prompt, source picture and job and sets `background:
  // false`, which makes it false again.
  const isCustomised = rules.isPersonCustomised(state)

  return (
    <div className="cover-pictures">
      {isPersonTemplate(template) && (
        <div className="field">
          <h3>封面创作方式</h3>
          <Segments
            label="封面创作方式"
            value={isCustomised ? 'person' : 'original'}
            options={ways.map(way => ({ ...way, disabled }))}
            onChange={way => update(way === 'person' ? rules.takePerson(state) : rules.takeOriginalFrame(state))}
          />
        </div>
      )}
      {isCustomised && (
        <>
          <Field label="人物来源">
            <PictureSelect
              {...pictures}
              value={rules.personSource(state)}
              onChange={id => update(rules.choosePerson(state, id))}
            >
              {rules.canKeepPerson(state) && <option value={rules.KEEP_PERSON}>沿用当前封面人物</option>}
              <option value="">视频当前画面</option>
            </PictureSelect>
          </Field>
          <Field
            label="背景与风格描述"
            className="whole"
            hint="人物图片可来自照片库或我的资料；生成后仍可编辑标题和样式。"
          >
            <Textarea
              maxLength={1500}
              placeholder="例如：店主坐在明亮的社区茶室里，木质茶桌与茶架，温暖的自然光，人物上方留出标题空间"
              disabled={disabled}
              value={String(rules.photoOf(state).prompt ?? '')}
              onChange={event => update(rules.changePhoto(state, { prompt: event.target.value }))}
            />
          </Field>
        </>
      )}
      {template.image_slots?.map(({ key, label, optional }) => (
        <Field key={key} label={optional ? `${label}（可选）` : label} error={trouble}>
          <PictureSelect
            {...pictures}
            value={state.coverImageAssets[key] ?? ''}
            onChange={id => update(rules.fillImageSlot(state, key, id))}
          >
            <option value="">{optional ? '使用模板默认内容' : '请选择素材'}</option>
          </PictureSelect>
        </Field>
      ))}
    </div>
  )
}

type PictureSelectProps = rules.Pictures & {
  /**
   * A picture's id, an empty string for the default option, or `KEEP_PERSON` where the caller
   * offers it.
   */
  value: string
  disabled: boolean
  onChange(id: string): void
  /** The options before the pictures. */
  children: ReactNode
}

/**
 * A chosen id that isn't listed gets an option of its own. While a list is loading it reads
 * "已选择的图片"; once all are read without it, "所选图片已不可用".
 */
const PictureSelect = ({ options, complete, value, disabled, onChange, children }: PictureSelectProps) => (
  <NativeSelect value={value} disabled={disabled} onChange={event => onChange(event.target.value)}>
    {children}
    {/* Keeps a deleted picture as an option: otherwise it would look like none, and couldn't be removed. */}
    {rules.isMissing(value, options) && <option value={value}>{complete ? '所选图片已不可用' : '已选择的图片'}</option>}
    {options.map(({ id, name }) => (
      <option key={id} value={id}>
        {name}
      </option>
    ))}
  </NativeSelect>
)

/** The time and the crop of the video frame that becomes the cover. */
function FrameSettings({ disabled }: { disabled: boolean }) {
  const { state, update } = useWorkflow()
  const subject = coverSubject(state)
  const duration = subject?.duration
  const address = useAssetMediaUrl(subject)
  const player = useRef<HTMLVideoElement>(null)
  // The automatic source is only a fallback for display. It enters the state with the first edit,
  // because `set` builds the new source from it.
  const source = state.coverSource ?? automaticCoverSource()
  const { frame_time_s: time, crop_focus: focus, crop_zoom: zoom = 1 } = source
  const set = (part: Parameters<typeof updateCoverSource>[1], value: number) =>
    update({ coverSource: updateCoverSource(source, part, value) })

  // Moves the player when the stored time changes. Before the metadata is there, this does nothing
  // and `onLoadedMetadata` seeks instead. An unknown duration sets no upper limit; with a duration
  // of 10, a time of 12 leaves the player where it is.
  useEffect(() => {
    const video = player.current
    const isWithin = time >= 0 && time < (duration || Number.POSITIVE_INFINITY)
    if (video && video.readyState >= video.HAVE_METADATA && isWithin) video.currentTime = time
  }, [time, duration])

  function takeShownFrame() {
    const video = player.current
    if (!video) return
    // Stops playback before the position is read, so that the picture doesn't run on past the
    // chosen moment.
    video.pause()
    // A film that was played to its end stands at its length, where it has no frame.
    const last = (duration || video.duration || Number.POSITIVE_INFINITY) - 0.1
    // Rounds to milliseconds: 3.14159 becomes 3.142. A film of 8 seconds played to its end gives
    // 7.9 instead of 8.
    set('time', Math.round(Math.min(video.currentTime, last) * 1000) / 1000)
  }

  // The focus is stored as a fraction and shown in whole percent: 0.375 appears as 38, and
  // entering 38 passes on 0.38.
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
            // Covers the first load, when the effect ran too early to seek. The limit here is the
            // file's own length, which is known by now; a later time leaves the player at its
            // start.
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
  /** The accessible name: the label without its unit. */
  name: string
  disabled: boolean
  onChange(value: number): void
}

/**
 * `rest` hands the range, value, state and handler on to the input unchanged.
 */
const NumberField = ({ label, name, ...rest }: NumberFieldProps) => (
  <Field label={label}>
    <NumberInput aria-label={name} {...rest} />
  </Field>
)
