/*
 * Lets the user supply or remove a reference video and, for one adapter, choose how it is used.
 * The component keeps no state: changes leave through update as partial forms, and the new video
 * and purpose come back as props. Mode and model capabilities decide what is required and shown.
 */
import { memo, useCallback } from 'react'
import type { ModelCapabilities } from '#common/creation/models.ts'
import type { CreationForm, ReferenceVideo } from '#ui/creation/model/form/form.ts'
import { ChoiceRow, ReferenceVideoInput } from '#ui/creation/pieces/index.ts'
import type { CreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { Button } from '#ui/kit/parts/index.ts'
import type { ReplicaMode } from './rules.ts'

type VideoPartProps = Pick<CreationGeneration, 'update' | 'upload'> &
  Pick<CreationForm, 'video' | 'videoPurpose'> & {
    mode: ReplicaMode
    /**
     * While undefined, no size limit or formats are passed on, the choice of purpose stays hidden,
     * and only motion mode requires the video. Formats such as mp4 and mov are passed on as "MP4 /
     * MOV".
     */
    capabilities: ModelCapabilities | undefined
  }

/** The video that is copied, and how much of it. */
export const VideoPart = memo(function VideoPart(props: VideoPartProps) {
  const { mode, video, videoPurpose, capabilities, update, upload } = props
  const isMotion = mode === 'motion'
  // Binds the kind of upload, so the input hands over just the file; the callback stays the same
  // between renders as long as upload does.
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
        onChange={(next: ReferenceVideo) => update({ video: next })}
      />
      {video && (
        <Button variant="link" onClick={() => update({ video: null })}>
          移除参考视频
        </Button>
      )}
      {video && !isMotion && capabilities?.adapter === 'kling_omni' && (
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
