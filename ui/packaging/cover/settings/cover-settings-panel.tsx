import { type ReactNode, type Ref, useEffect } from 'react'
import { isId } from '#common/checks.ts'
import type { StaticCoverTemplate } from '#common/creation/templates.ts'
import { useBrandAssets, useCloudAssets, useCoverCatalog } from '#ui/creation/media/queries.ts'
import { withoutPreviewUrl } from '#ui/creation/model/templates/cover-catalog.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { Field, NativeSelect, Segments, Textarea } from '#ui/kit/parts/index.ts'
import { isPersonTemplate } from '../rules.ts'
import { FrameSettings } from './frame-settings.tsx'
import * as rules from './rules.ts'
import './settings.css'

/** How a template's cover is made: its person, its pictures, and the frame of the video. A numbered style has none. */
export function CoverSettingsPanel({ disabled, ref }: { disabled: boolean; ref?: Ref<HTMLElement> }) {
  const { state, update } = useWorkflow()
  const { items, loading, error } = useCoverCatalog()
  const { coverRecipe, coverInputSchema, coverAutomatic } = state
  const template = items.find(({ id }) => id === coverRecipe)

  const isBehind = !disabled && template?.definition_sha256 !== coverInputSchema?.definition_sha256
  useEffect(() => {
    if (template && isBehind) update({ coverInputSchema: withoutPreviewUrl(template) })
  }, [template, isBehind, update])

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

function PictureSettings({ template, disabled }: { template: StaticCoverTemplate; disabled: boolean }) {
  const { state, update } = useWorkflow()
  const lists = [useCloudAssets('photo'), useCloudAssets('reference_image'), useCloudAssets('pip_image')]
  const brand = useBrandAssets()
  const assets = lists.flatMap(list => [...list.assets])
  const trouble = [...lists, brand].find(list => list.error)?.error
  const pictures = {
    disabled,
    options: rules.pictureOptions(brand.items, assets),
    complete: !trouble && ![...lists, brand].some(list => list.loading),
  }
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
            onChange={way =>
              update(way === 'person' ? rules.changePhoto(state, { background: true }) : rules.takeOriginalFrame(state))
            }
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
              {state.coverPhotoJobId && <option value={rules.KEEP_PERSON}>沿用当前封面人物</option>}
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

type PictureSelectProps = {
  options: readonly rules.PictureOption[]
  /** All lists of pictures have been read. */
  complete: boolean
  value: string
  disabled: boolean
  onChange(id: string): void
  /** The entries before the pictures. */
  children: ReactNode
}

const PictureSelect = ({ options, complete, value, disabled, onChange, children }: PictureSelectProps) => (
  <NativeSelect value={value} disabled={disabled} onChange={event => onChange(event.target.value)}>
    {children}
    {/* A picture that was deleted meanwhile would otherwise look like none, and couldn't be taken out. */}
    {isId(value) && !options.some(({ id }) => id === value) && (
      <option value={value}>{complete ? '所选图片已不可用' : '已选择的图片'}</option>
    )}
    {options.map(({ id, name }) => (
      <option key={id} value={id}>
        {name}
      </option>
    ))}
  </NativeSelect>
)
