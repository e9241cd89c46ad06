/*
 * Builds the page on which an idea in words becomes a short video. One generation hook supplies
 * the form, the model and the state of the running work. CreativePage hands these to the idea,
 * guidance and settings parts, which send partial form changes back through `update`. From the
 * same form it derives the validation issues, the button label and the summary line for the order
 * footer. The first source output of the active project goes to the preview. The settings keep
 * just one thing outside the form: whether the seed section is unfolded.
 */
import { ChevronDown, Play } from 'lucide-react'
import { useState } from 'react'
import type { LibraryAsset } from '#common/creation/media.ts'
import { AspectFitFrame } from '#ui/creation/media/aspect-fit-frame.tsx'
import { useAssetMedia } from '#ui/creation/media/media-url.ts'
import { hasFrameMaterial, ratioLabel } from '#ui/creation/model/form/models.ts'
import { CreationHeading, shownAsset, useReading, WorkflowPage } from '#ui/creation/pieces/index.ts'
import { type CreationGeneration, useCreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { useCreationWorkspace } from '#ui/creation/workspace/creation-workspace.tsx'
import { Button, Checkbox, Field, Input } from '#ui/kit/parts/index.ts'
import { VideoPlayer } from '#ui/kit/parts/player/index.ts'
import { PortraitAuthorizationBanner } from '../persons/index.ts'
import { NewProjectButton } from '../pieces/new-project-button.tsx'
import { OrderFooter } from '../pieces/order-footer.tsx'
import { CreationOptionSelect, ModelSelect } from '../pieces/selects.tsx'
import { GuidancePart } from './guidance-part.tsx'
import { IdeaPart } from './idea-part.tsx'
import '../pieces/composer.css'
import './creative.css'
import { validateCreation } from '#ui/creation/model/form/validation.ts'

/** "灵感创意": a short video from an idea in words. */
export function CreativePage() {
  // The whole object is spread into the idea, guidance and settings parts, so they edit one shared
  // form and an edit in one of them shows in the others on the next render.
  const generation = useCreationGeneration()
  const { form, update, model, running, optimizing, pending } = generation
  const { active } = useCreationWorkspace()
  // `beginReading` goes down to the picture slots and `reading` goes to the order footer. The two
  // ends meet here because the slots and the footer are siblings that share no other state.
  const { reading, beginReading } = useReading()
  // Disables the whole fieldset, and with it the native controls inside. `pending` is left out, so
  // a request that is merely waiting to be checked doesn't lock the fields. The footer stands
  // outside the fieldset and gets its own `disabled`, which is set only while a prompt is being
  // optimized.
  const held = running || optimizing
  // `find` takes the first output with this role, so the order of `outputs` decides which video is
  // shown. It is undefined without an active project and before a project has its first source
  // video.
  const latest = active?.outputs.find(({ role }) => role === 'source')?.asset
  // Computed anew on each render from the current form and model, so the footer's issues can't lag
  // behind an edit.
  const issues = validateCreation('creative', form, model)
  // The label depends on the model's capabilities. Without a model the ratio stored in the form is
  // shown as it is.
  const ratio = model ? ratioLabel('creative', form, model.capabilities) : form.ratio
  // The order of the cases matters: if a generation is both running and pending, the label reads
  // '正在生成…'. The label for checking the original request appears only when nothing is running.
  const order = running ? '正在生成…' : pending ? '核对原生成请求' : '生成短视频'

  return (
    <WorkflowPage spacious>
      <PortraitAuthorizationBanner form={form} onChange={update} />
      <CreationHeading
        title="灵感创意"
        description="描述你想看到的视频，AI 帮你完善提示词，选好参数即可生成。"
        actions={<NewProjectButton />}
      />
      <div className="main-and-side composer">
        <div className="sheet composer-form">
          <fieldset className="creative-form" disabled={held}>
            <legend className="only-spoken">视频要求</legend>
            <div className="form-parts wishes">
              <IdeaPart {...generation} isAsked={Boolean(active?.draft.promptIntent)} hasProject={active !== null} />
            </div>
            <div className="form-parts">
              <GuidancePart {...generation} disabled={held} beginReading={beginReading} />
              <SettingsPart {...generation} />
            </div>
          </fieldset>
        </div>
        <section className="sheet composer-result" aria-label="创意视频预览">
          <CreativePreview asset={latest} />
          <OrderFooter generation={generation} issues={issues} label={order} reading={reading} disabled={optimizing}>
            <p className="small quiet">
              {ratio} · {form.duration} 秒 · {form.resolution}
            </p>
          </OrderFooter>
        </section>
      </div>
    </WorkflowPage>
  )
}

/** Plays the latest video of the project. */
function CreativePreview({ asset }: { asset: LibraryAsset | undefined }) {
  // Without an asset the hook gets undefined. An asset with its own `url` passes it on as
  // `dataUrl`, replacing one that `shownAsset` may have set. An empty `url` spreads nothing, so
  // the key isn't overwritten with an empty string.
  const { url, failed } = useAssetMedia(asset && { ...shownAsset(asset), ...(asset.url && { dataUrl: asset.url }) })
  // Shown only when there is an asset but no URL yet. It tells a failed load from one still under
  // way; without an asset, the empty-state text is used instead.
  const missing = failed ? '视频暂无法预览' : '正在加载视频…'
  return (
    <>
      <header className="beside">
        <h2>视频预览</h2>
        <span className="small quiet push">{asset ? '最近生成' : '生成后查看'}</span>
      </header>
      {asset && url ? (
        <AspectFitFrame dimensions={asset} label="创意视频预览">
          <VideoPlayer key={asset.id} label="创意视频播放" src={url} />
        </AspectFitFrame>
      ) : (
        <div className="nothing">
          <Play className="icon" />
          {asset ? missing : '暂无创意视频'}
        </div>
      )}
    </>
  )
}

type SettingsPartProps = Pick<CreationGeneration, 'form' | 'update' | 'model' | 'choices'>

/** The model and its settings. */
function SettingsPart({ form, update, model, choices }: SettingsPartProps) {
  const { modelId, ratio, resolution, duration, audio, audioDescription, seed } = form
  // Undefined while no model is available. The option lists below then fall back to empty arrays,
  // and the hint asks the user to contact the administrator.
  const capabilities = model?.capabilities
  // Decides whether the seed field is offered. For other models it appears only while the form
  // still holds a seed, unfolded and with a hint, so that the user can find the leftover value and
  // clear it.
  const isSeeded = capabilities?.family === 'happyhorse'
  const [seedOpen, setSeedOpen] = useState(false)
  // A non-empty string means that a frame picture dictates the ratio. If the form holds '16:9' and
  // the label comes out as '9:16', the select shows '9:16' as its only value and is disabled. The
  // form's own ratio isn't changed, so it applies again once the frame is removed.
  const led = capabilities && hasFrameMaterial(form, capabilities) ? ratioLabel('creative', form, capabilities) : ''
  // Used only when there are capabilities. With native sound and durations of 5 and 10, the line
  // reads '原生声音 · 最长 10 秒'.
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
