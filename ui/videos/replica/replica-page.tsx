/*
 * Lays out the page for making a new video after a reference one, in two modes: motion, which
 * follows its movement, and omni, which mixes pictures, video and text. `useCreationGeneration`
 * holds the form, and the parts get slices of it with `update` to write back. Parts that load
 * files report to one shared reading state, which goes to the order footer along with the
 * validation issues. Switching the mode opens another project and mounts the page anew, so the
 * focus is carried over in a module variable.
 */
import { ChevronDown, Play } from 'lucide-react'
import { memo, useCallback, useEffect, useRef, useState } from 'react'
import type { ModelCapabilities } from '#common/creation/models.ts'
import { AspectFitFrame } from '#ui/creation/media/aspect-fit-frame.tsx'
import type { CreationForm, ReferenceVideo } from '#ui/creation/model/form/form.ts'
import { hasVideoPurpose } from '#ui/creation/model/form/models.ts'
import {
  type BeginReading,
  ChoiceRow,
  CreationHeading,
  ReferenceVideoInput,
  ReferenceVideoPlayer,
  useReading,
  WorkflowPage,
} from '#ui/creation/pieces/index.ts'
import { type CreationGeneration, useCreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { workspaceActions } from '#ui/creation/workspace/actions.ts'
import { useCreationWorkspace, useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { Button, Segments } from '#ui/kit/parts/index.ts'
import { PortraitAuthorizationBanner } from '../persons/index.ts'
import { NewProjectButton } from '../pieces/new-project-button.tsx'
import { OrderFooter } from '../pieces/order-footer.tsx'
import { ModelSelect } from '../pieces/selects.tsx'
import { PicturesPart } from './pictures-part.tsx'
import { pictureLimit, type ReplicaMode, usedPictures } from './rules.ts'
import { ReplicaVoiceSettings, RequestPart, type RequestWriter, SettingsPart } from './settings-parts.tsx'
import { ShotsTable } from './shots-table.tsx'
import '../pieces/composer.css'
import './replica.css'
import { validateCreation } from '#ui/creation/model/form/validation.ts'

/** "复刻创作": a new video that moves like another one. */
export function ReplicaPage() {
  const generation = useCreationGeneration()
  // The memoised parts get single fields instead of the whole `generation`, so a change to one
  // field needn't render them all.
  const { form, readForm, update, upload, model, choices, running, optimizing, pending } = generation
  const workspace = useCreationWorkspace()
  // Any workspace mode other than `omni` is treated as motion.
  const mode: ReplicaMode = workspace.mode === 'omni' ? 'omni' : 'motion'
  const isMotion = mode === 'motion'
  // Undefined while no model is known. Checks on the adapter then fail, so the shots table, for
  // one, stays hidden; it also needs omni mode and a custom storyboard.
  const capabilities = model?.capabilities
  // Disables the whole fieldset, and so the native controls in it, while a video is made or a
  // prompt is optimized. The order footer lies outside and isn't affected by it.
  const held = running || optimizing
  // Worked out on each render from the current form, so the footer's issues can't lag behind what
  // is typed.
  const issues = validateCreation(mode, form, model)
  // Connects two siblings: the request part receives this ref, and a click on a picture's tile
  // writes through it.
  const writer = useRef<RequestWriter>(null)
  const insert = useCallback((number: number) => writer.current?.insert(`@图片${number}`), [])
  const uploadSound = useCallback((file: File) => upload('music', file), [upload])
  // `beginReading` goes to the video, the pictures and the voice settings alike, so the footer
  // learns of a file being read in any of them.
  const { reading, beginReading } = useReading()
  // Starts open if the form already has a voice mode other than `original`, so that such a setting
  // isn't hidden. Afterwards it follows the user's toggling, and the settings are mounted only
  // while it is open.
  const [mixing, setMixing] = useState(form.voiceMode !== 'original')

  const wanted = isMotion ? '生成动作迁移视频' : '生成全能复刻视频'
  // Running wins over pending: with both set, the button says that the video is being made. The
  // mode's own wording appears when neither holds.
  const order = running ? '正在生成…' : pending ? '核对原请求' : wanted
  return (
    <WorkflowPage spacious>
      <CreationHeading
        title="复刻创作"
        description={
          isMotion ? '跟随参考视频的动作，保持人物与画面一致。' : '让图片、视频与文字各司其职，生成完整短视频。'
        }
        actions={
          <NewProjectButton>
            <ReplicaModeSwitch />
          </NewProjectButton>
        }
      />
      <PortraitAuthorizationBanner form={form} onChange={update} />
      <div className="main-and-side composer">
        <div className="sheet composer-form">
          <fieldset className="replica-form" disabled={held}>
            <legend className="only-spoken">视频要求</legend>
            <div className="form-parts">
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
                beginReading={beginReading}
                video={form.video}
                videoPurpose={form.videoPurpose}
              />
              <PicturesPart
                mode={mode}
                capabilities={capabilities}
                readForm={readForm}
                update={update}
                upload={upload}
                beginReading={beginReading}
                refs={form.refs}
                platformPortraitId={form.platformPortraitId ?? ''}
                used={usedPictures(form, capabilities)}
                limit={pictureLimit(form, capabilities)}
                disabled={held || workspace.busy}
                onInsert={insert}
              />
            </div>
            <div className="form-parts">
              <RequestPart mode={mode} form={form} update={update} writer={writer} capabilities={capabilities} />
              <SettingsPart mode={mode} form={form} capabilities={capabilities} update={update} />
              <details className="more" open={mixing} onToggle={event => setMixing(event.currentTarget.open)}>
                <summary>
                  配音与混音设置
                  <ChevronDown className="icon" />
                </summary>
                {mixing && (
                  <div className="form-part mixing">
                    <ReplicaVoiceSettings
                      form={form}
                      update={update}
                      upload={uploadSound}
                      beginReading={beginReading}
                    />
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
          <OrderFooter generation={generation} issues={issues} label={order} reading={reading} />
        </section>
      </div>
    </WorkflowPage>
  )
}

/**
 * Memoised on the video alone, so typing in the form doesn't render the player again. A video
 * without an address gets the same placeholder as no video.
 */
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

/** Changing the mode remounts the page: this makes the new switch take over the focus. */
let isSwitching = false

/** Switches between the two ways of copying a video, each with a project of its own. */
function ReplicaModeSwitch() {
  const mode = useWorkspaceValue('mode')
  const projects = useWorkspaceValue('projects')
  const busy = useWorkspaceValue('busy')
  const group = useRef<HTMLDivElement>(null)
  // Runs once per mount. On an ordinary visit the flag is false and the focus stays where it is;
  // after a switch the pressed button of the new group is focused and the flag is used up.
  useEffect(() => {
    if (isSwitching) group.current?.querySelector<HTMLElement>('[aria-pressed="true"]')?.focus()
    isSwitching = false
  }, [])

  async function change(next: ReplicaMode) {
    // Choosing the current mode again must not reopen the project or set the flag.
    if (next === mode) return
    // A project that still waits for its video is left alone, and a new one is opened.
    const isWaiting = Boolean(projects.find(project => project.mode === next)?.draft.videoIntent)
    // Set before the call, because the new page may mount before the promise settles. It lives
    // outside the component, whose own state would be lost with the old page.
    isSwitching = true
    try {
      await workspaceActions.selectMode(next, isWaiting)
    } catch (error) {
      toastFailure(error)
    } finally {
      // Waits a frame, so that a page mounting just after the switch can still see the flag. It
      // also clears it after a failure, when no new switch has used it up; otherwise a later visit
      // would take the focus.
      requestAnimationFrame(() => {
        isSwitching = false
      })
    }
  }
  return (
    <div ref={group}>
      <Segments
        label="复刻方式"
        value={mode === 'omni' ? 'omni' : 'motion'}
        options={[
          { value: 'motion', label: '动作迁移', disabled: busy },
          { value: 'omni', label: '全能复刻', disabled: busy },
        ]}
        onChange={next => void change(next)}
      />
    </div>
  )
}

/**
 * Takes the two form fields it shows instead of the whole form, so that edits elsewhere leave this
 * part alone.
 */
type VideoPartProps = Pick<CreationGeneration, 'update' | 'upload'> &
  Pick<CreationForm, 'video' | 'videoPurpose'> & {
    mode: ReplicaMode
    /**
     * While undefined, the size limit and formats are left out, and in omni mode the video isn't
     * marked as required.
     */
    capabilities: ModelCapabilities | undefined
    beginReading: BeginReading
  }

/** The reference video, and how it is used. */
const VideoPart = memo(function VideoPart(props: VideoPartProps) {
  const { mode, video, videoPurpose, capabilities, update, upload, beginReading } = props
  const isMotion = mode === 'motion'
  // Fixes the kind of upload, so the input needs to know only about files. `useCallback` keeps its
  // identity as long as `upload` stays the same.
  const read = useCallback((file: File) => upload('reference_video', file), [upload])
  return (
    <section className="form-part">
      <ReferenceVideoInput
        enableLink
        title={isMotion ? '动作参考视频' : '表演与镜头参考视频'}
        required={isMotion || capabilities?.adapter === 'seedance'}
        maxMB={capabilities?.videoMaxMB}
        formats={capabilities?.videoFormats?.join(' / ').toUpperCase()}
        value={video}
        upload={read}
        beginReading={beginReading}
        onChange={(next: ReferenceVideo) => update({ video: next })}
      />
      {video && (
        <Button variant="link" onClick={() => update({ video: null })}>
          移除参考视频
        </Button>
      )}
      {!isMotion && capabilities && hasVideoPurpose({ video }, capabilities) && (
        <>
          <h3>如何使用参考视频</h3>
          <ChoiceRow
            label="如何使用参考视频"
            value={videoPurpose}
            options={[
              ['base', '在原视频上修改'],
              ['feature', '只参考动作与镜头'],
            ]}
            onChange={next => update({ videoPurpose: next })}
          />
          <p className="small quiet">
            原视频修改使用单镜头；动作与镜头参考支持单镜头或智能分镜，声音可保留原声或关闭。
          </p>
        </>
      )}
    </section>
  )
})
