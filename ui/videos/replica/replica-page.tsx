import { ChevronDown, Play } from 'lucide-react'
import { memo, useCallback, useRef, useState } from 'react'
import { AspectFitFrame } from '#ui/creation/media/aspect-fit-frame.tsx'
import type { ReferenceVideo } from '#ui/creation/model/form/form.ts'
import { validateCreation } from '#ui/creation/model/form/validation/index.ts'
import { CreationHeading, ReferenceVideoPlayer, WorkflowPage } from '#ui/creation/pieces/index.ts'
import { useCreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { useCreationWorkspace } from '#ui/creation/workspace/creation-workspace.tsx'
import { PortraitAuthorizationBanner } from '../persons/index.ts'
import { ModelSelect } from '../pieces/model-select.tsx'
import { NewProjectButton } from '../pieces/new-project-button.tsx'
import { OrderFooter } from '../pieces/order-footer.tsx'
import { PicturesPart } from './pictures-part.tsx'
import { ReplicaModeSwitch } from './replica-mode-switch.tsx'
import { ReplicaVoiceSettings } from './replica-voice-settings.tsx'
import { RequestPart, type RequestWriter } from './request-part.tsx'
import { pictureLimit, type ReplicaMode, usedPictures } from './rules.ts'
import { SettingsPart } from './settings-part.tsx'
import { ShotsTable } from './shots-table.tsx'
import { VideoPart } from './video-part.tsx'
import '../pieces/composer.css'
import './replica.css'

/** "复刻创作": a new video that moves like another one. */
export function ReplicaPage() {
  const generation = useCreationGeneration()
  const { form, readForm, update, upload, model, choices, running, optimizing, pending } = generation
  const workspace = useCreationWorkspace()
  const mode: ReplicaMode = workspace.mode === 'omni' ? 'omni' : 'motion'
  const isMotion = mode === 'motion'
  const capabilities = model?.capabilities
  const held = running || optimizing
  const issues = validateCreation(mode, form, model)
  const writer = useRef<RequestWriter>(null)
  const insert = useCallback((number: number) => writer.current?.insert(`@图片${number}`), [])
  const uploadSound = useCallback((file: File) => upload('music', file), [upload])
  const [mixing, setMixing] = useState(form.voiceMode !== 'original')

  const wanted = isMotion ? '生成动作迁移视频' : '生成全能复刻视频'
  const order = running ? '正在生成…' : pending ? '核对原请求' : wanted
  return (
    <WorkflowPage spacious>
      <CreationHeading
        title="复刻创作"
        description={
          isMotion ? '跟随参考视频的动作，保持人物与画面一致。' : '让图片、视频与文字各司其职，生成完整短视频。'
        }
        actions={<NewProjectButton />}
      >
        <ReplicaModeSwitch />
      </CreationHeading>
      <PortraitAuthorizationBanner form={form} onChange={update} />
      <div className="composer">
        <div className="sheet composer-form">
          <fieldset className="replica-form" disabled={held}>
            <legend className="only-spoken">视频要求</legend>
            <div className="materials">
              <section className="form-part">
                <ModelSelect
                  name="复刻生成模型"
                  modelId={form.modelId}
                  missing="暂无可用模型"
                  choices={choices}
                  update={update}
                />
                {model?.inputHint && <p className="small quiet">{model.inputHint}</p>}
              </section>
              <VideoPart
                mode={mode}
                capabilities={capabilities}
                update={update}
                upload={upload}
                video={form.video}
                videoPurpose={form.videoPurpose}
              />
              <PicturesPart
                mode={mode}
                capabilities={capabilities}
                readForm={readForm}
                update={update}
                upload={upload}
                refs={form.refs}
                platformPortraitId={form.platformPortraitId ?? ''}
                used={usedPictures(form, capabilities)}
                limit={pictureLimit(form, capabilities)}
                disabled={held || workspace.busy}
                onInsert={insert}
              />
            </div>
            <div className="wishes">
              <RequestPart
                mode={mode}
                form={form}
                update={update}
                writer={writer}
                limit={capabilities?.promptLimit ?? 3000}
              />
              <SettingsPart mode={mode} form={form} capabilities={capabilities} update={update} />
              <details className="more" open={mixing} onToggle={event => setMixing(event.currentTarget.open)}>
                <summary>
                  配音与混音设置
                  <ChevronDown className="icon" />
                </summary>
                {mixing && (
                  <div className="form-part mixing">
                    <ReplicaVoiceSettings form={form} update={update} upload={uploadSound} />
                  </div>
                )}
              </details>
            </div>
            {!isMotion && capabilities?.adapter === 'kling_omni' && form.storyboard === 'custom' && (
              <ShotsTable
                shots={form.shots}
                refs={form.refs}
                duration={form.duration}
                disabled={held}
                update={update}
              />
            )}
          </fieldset>
        </div>
        <section className="sheet composer-result" aria-label="参考视频预览">
          <ReferencePreview video={form.video} />
          <OrderFooter generation={generation} issues={issues} label={order} />
        </section>
      </div>
    </WorkflowPage>
  )
}

const ReferencePreview = memo(function ReferencePreview({ video }: { video: ReferenceVideo | null }) {
  return (
    <>
      <h2>参考视频预览</h2>
      {video?.url ? (
        <AspectFitFrame dimensions={video}>
          <ReferenceVideoPlayer video={video} label="参考视频播放" />
        </AspectFitFrame>
      ) : (
        <div className="nothing">
          <Play className="icon" />
          参考视频预览
        </div>
      )}
    </>
  )
})
