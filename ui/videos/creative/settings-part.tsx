/*
 * Shows the model choice and the settings that this model allows, and writes each edit to the
 * shared form as a partial change. The model's capabilities decide which values are offered and
 * whether sound is fixed, switchable or off. Settings that the form still holds but the model
 * can't use stay visible where the user has to clear them, as with the seed.
 */
import { ChevronDown } from 'lucide-react'
import { useState } from 'react'
import { hasFrameMaterial, ratioLabel } from '#ui/creation/model/form/models.ts'
import type { CreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { Button, Checkbox, Field, Input } from '#ui/kit/parts/index.ts'
import { CreationOptionSelect } from '../pieces/creation-option-select.tsx'
import { ModelSelect } from '../pieces/model-select.tsx'

type SettingsPartProps = Pick<CreationGeneration, 'form' | 'update' | 'model' | 'choices'>

/** The model, and what it is asked for. */
export function SettingsPart({ form, update, model, choices }: SettingsPartProps) {
  const { modelId, ratio, resolution, duration, audio, audioDescription, seed } = form
  // Without a model this is undefined: the selects get empty lists, and the line under the model
  // choice points to the administrator.
  const capabilities = model?.capabilities
  // Models of this family offer the seed in a section that starts folded. With another model the
  // section is rendered only if `seed` isn't empty, and then unfolded with a hint to clear it.
  const isSeeded = capabilities?.family === 'happyhorse'
  // Follows the toggle event of the details element, so that a later render doesn't fold the
  // section while the user is working in it.
  const [seedOpen, setSeedOpen] = useState(false)
  // The ratio dictated by a frame picture, or an empty string if none does. An empty string is
  // falsy, so `led || ratio` falls back to the form's choice and the model's ratios are offered.
  // Otherwise the select is locked to this one value, while `form.ratio` keeps the earlier choice
  // for when the frame is gone.
  const led = capabilities && hasFrameMaterial(form, capabilities) ? ratioLabel('creative', form, capabilities) : ''
  // Combined below with the longest duration: durations of 5, 10 and 15 give '最长 15 秒'. Native
  // sound can still meet a form with `audio` off; a button then offers to turn it on.
  const sound = capabilities?.audio === 'native' ? '原生声音' : '可配置生成声音'
  return (
    <section className="form-part">
      <header>
        <h2>
          <span className="number">3</span>
          生成设置
        </h2>
      </header>
      <ModelSelect
        name="创意视频模型"
        modelId={modelId}
        choices={choices}
        update={update}
        missing={modelId ? '原模型当前不可用' : '暂无可用模型'}
      />
      <p className="small quiet">
        {capabilities ? `${sound} · 最长 ${Math.max(...capabilities.durations)} 秒` : '请联系管理员完成模型接入'}
      </p>
      {model?.inputHint && <p className="small quiet">{model.inputHint}</p>}
      <div className="pair">
        <CreationOptionSelect
          label="画面比例"
          value={led || ratio}
          values={led ? [led] : (capabilities?.ratios ?? [])}
          disabled={led !== ''}
          onChange={next => update({ ratio: next })}
        />
        <CreationOptionSelect
          label="输出分辨率"
          value={resolution}
          values={capabilities?.resolutions ?? []}
          onChange={next => update({ resolution: next })}
        />
        <CreationOptionSelect
          label="生成时长（秒）"
          value={duration}
          values={capabilities?.durations ?? []}
          onChange={next => update({ duration: Number(next) })}
        />
        <div className="field">
          <b>生成声音</b>
          <div className="beside">
            <span className="small quiet">与画面同步的声音</span>
            {capabilities?.audio === 'toggle' ? (
              <Checkbox
                className="push"
                role="switch"
                aria-label="生成声音"
                label=""
                checked={audio}
                onChange={next => update({ audio: next })}
              />
            ) : (
              <span className="push">{capabilities?.audio === 'native' ? '自带' : '关闭'}</span>
            )}
          </div>
          {capabilities?.audio === 'native' && !audio && (
            <Button size="sm" variant="outline" onClick={() => update({ audio: true })}>
              使用原生声音
            </Button>
          )}
        </div>
      </div>
      {audio && (
        <Field label="声音描述 · 可选">
          <Input
            aria-label="声音描述"
            placeholder="例如：轻柔环境声，没有对白"
            maxLength={200}
            value={audioDescription}
            onChange={event => update({ audioDescription: event.target.value })}
          />
        </Field>
      )}
      {(isSeeded || seed !== '') && (
        <details
          className="more"
          open={seedOpen || !isSeeded}
          onToggle={event => setSeedOpen(event.currentTarget.open)}
        >
          <summary>
            更多设置
            <ChevronDown className="icon" />
          </summary>
          <Field label="随机种子" hint={isSeeded ? undefined : '当前模型不支持随机种子，请清空此设置。'}>
            <Input
              inputMode="numeric"
              placeholder="留空随机"
              value={seed}
              onChange={event => update({ seed: event.target.value })}
            />
          </Field>
        </details>
      )}
    </section>
  )
}
