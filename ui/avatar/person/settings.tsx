/*
 * Offers the settings of the digital human: changes to the photo, the performance prompt, the
 * sharpness and the cutting of pauses. A filmed person gets only the last of these. Most controls
 * write straight to the shared workflow, so there is nothing to save or cancel. Changing or
 * reverting a photo is left to the parent through callbacks, and the switches for it follow the
 * edited photo that results, not the click.
 */
import { isRecord } from '#common/checks.ts'
import { currentOutfitArtifact } from '#ui/creation/model/workflow/photo-edits.ts'
import { defaultAvatarPrompt, type PhotoEditTarget, type WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { useCloudGeneration } from '#ui/creation/orders/use-generation.ts'
import { LabelledSwitch } from '#ui/creation/pieces/index.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { Button, Failure, Segments, Textarea } from '#ui/kit/parts/index.ts'
import { type ImageService, notOffered } from './image-service.ts'
import { targetWords } from './photo-edit-dialog.tsx'

/**
 * `previous` takes back one edit, `original` returns to the unedited photo.
 */
export type Revert = 'original' | 'previous'

type SettingsProps = {
  service: ImageService
  /** A video is being ordered or made. */
  busy: boolean
  onEdit(target: PhotoEditTarget): void
  onRevert(to: Revert): void
}

/** How the person looks and behaves in the video. */
export function AvatarSettings({ service, busy, onEdit, onRevert }: SettingsProps) {
  const { state, update } = useWorkflow()
  const isPhoto = state.avatarMode === 'image'
  return (
    <section className="sheet avatar-settings" aria-label="形象设置">
      <div className="scrolls">
        {isPhoto && <PhotoAdjustments busy={busy} onEdit={onEdit} onRevert={onRevert} />}
        {isPhoto && <Performance />}
        {isPhoto && <Resolution service={service} />}
        <div className="setting details">
          <h3>细节处理</h3>
          <LabelledSwitch
            label="剪辑气口"
            description="自动剪掉多余的停顿和呼吸声"
            checked={state.trimPauses}
            onCheckedChange={trimPauses => update({ trimPauses })}
          />
        </div>
      </div>
    </section>
  )
}

function PhotoAdjustments({ busy, onEdit, onRevert }: Omit<SettingsProps, 'service'>) {
  const { state } = useWorkflow()
  // The edited photo's own record of which targets were changed and which was changed last.
  // Without an edited photo both are undefined and both switches are off.
  const { edit_flags: flags, edit_target: last } = currentOutfitArtifact(state)?.snapshot ?? {}
  const { failure } = useCloudGeneration('outfit')
  // Outfit and background share the one `outfit` job, so a pending change of either locks both
  // rows.
  const disabled = !state.avatarId || Boolean(state.pendingJobs.outfit) || busy
  // Switching on only asks for an edit; the switch stays off until an edited photo carries the
  // flag. Switching off goes back one step if the target was the last one changed, otherwise to
  // the original. With the outfit changed first and the background second, switching off the
  // background gives `previous`, but switching off the outfit gives `original`, which gives up the
  // background too.
  return (
    // biome-ignore lint/a11y/useSemanticElements: a legend can't be laid out like the headings beside it
    <div className="setting adjustments" role="group" aria-labelledby="avatar-adjustments">
      <h3 id="avatar-adjustments">形象调整</h3>
      {(['outfit', 'background'] as const).map(target => (
        <div key={target} className="beside">
          <LabelledSwitch
            label={`更换${targetWords[target]}`}
            checked={isRecord(flags) && flags[target] === true}
            disabled={disabled}
            onCheckedChange={on => (on ? onEdit(target) : onRevert(last === target ? 'previous' : 'original'))}
          />
          <Button variant="outline" size="sm" disabled={disabled} onClick={() => onEdit(target)}>
            选择{targetWords[target]}
          </Button>
        </div>
      ))}
      {failure && <Failure title="本次生成失败：" cause={`${failure}。`} />}
    </div>
  )
}

function Performance() {
  const { state, update } = useWorkflow()
  // Each keystroke goes to the workflow. An emptied field stays empty; the default text returns
  // only with the button, which replaces what was typed without asking.
  return (
    <div className="setting performance">
      <div className="beside">
        <h3>
          <label htmlFor="avatar-performance">角色表现（可选）</label>
        </h3>
        <Button variant="link" className="push" onClick={() => update({ avatarPrompt: defaultAvatarPrompt })}>
          恢复默认
        </Button>
      </div>
      <Textarea
        id="avatar-performance"
        rows={4}
        maxLength={2500}
        value={state.avatarPrompt}
        onChange={({ target }) => update({ avatarPrompt: target.value })}
      />
    </div>
  )
}

const resolutions = [
  ['720P', '720p'],
  ['1080P', '1080p'],
] as const satisfies [WorkflowState['avatarResolution'], string][]

function Resolution({ service }: { service: ImageService }) {
  const { state, update } = useWorkflow()
  const options = resolutions.map(([value, label]) => {
    // A resolution that isn't offered stays visible but can't be picked. One that was chosen
    // before stays chosen, and `canGenerate` then refuses the order for a photo.
    const disabled = !service.resolutions.includes(value)
    // Until the cloud has answered, a disabled resolution gives no reason.
    return { value, label, disabled, title: disabled && service.enabled !== undefined ? notOffered(value) : undefined }
  })
  return (
    <div className="beside resolution">
      <h3>清晰度</h3>
      <Segments
        label="清晰度"
        value={state.avatarResolution}
        options={options}
        onChange={avatarResolution => update({ avatarResolution })}
      />
    </div>
  )
}
