import { useState } from 'react'
import { DialogTitleBar, PhotoAvatarDialog, VideoAvatarDialog } from '#ui/creation/pieces/index.ts'
import { goesOnWith } from '#ui/creation/whole-videos/quick-video.ts'
import { useQuickVideo } from '#ui/creation/whole-videos/use-quick-video.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { Button, Dialog, DialogBody, DialogContent, DialogFooter, focusWhole } from '#ui/kit/parts/index.ts'
import { type EffectsMode, EffectsStep } from './effects-step.tsx'
import { PersonStep } from './person-step.tsx'
import { Step } from './pieces.tsx'
import { VoiceStep } from './voice-step.tsx'
import './one-click.css'

type QuickVideoDialogProps = { open: boolean; onOpenChange(open: boolean): void }

/** Everything that a whole video needs besides its copy. The choices are the workflow's: the steps show the same. */
export function QuickVideoDialog({ open, onOpenChange }: QuickVideoDialogProps) {
  const isFilm = useWorkflow().state.avatarMode === 'video'
  const [managing, setManaging] = useState(false)
  return (
    <>
      <Dialog open={open} onOpenChange={onOpenChange}>
        <DialogContent className="one-click" aria-describedby={undefined} onOpenAutoFocus={focusWhole}>
          <DialogTitleBar title="一键产出视频" />
          <Choices onManage={() => setManaging(true)} onClose={() => onOpenChange(false)} />
        </DialogContent>
      </Dialog>
      {/* Beside it, not in it: an upload that is under way outlasts the closing of both. */}
      <VideoAvatarDialog open={managing && isFilm} onOpenChange={setManaging} />
      <PhotoAvatarDialog open={managing && !isFilm} onOpenChange={setManaging} />
    </>
  )
}

/** Mounted anew at every opening: it begins with "全自动" or as the run that waits, and no sample outlasts it. */
function Choices({ onManage, onClose }: { onManage(): void; onClose(): void }) {
  const { state } = useWorkflow()
  const isBlank = state.copy.trim() === ''
  const { start, busy, waiting } = useQuickVideo()
  const [chosen, setMode] = useState<EffectsMode>()
  const mode = chosen ?? waiting?.input.effectsMode ?? 'auto'
  function reason() {
    if (isBlank) return '请先输入文案'
    if (!waiting || busy) return ''
    return goesOnWith(waiting, mode, state)
      ? '将继续上次未完成的生成，已提交的步骤不会重复计费'
      : '文案或配置与上次未完成的生成不同，将从头生成并重新计费'
  }
  async function begin() {
    if (await start(mode)) onClose()
  }
  return (
    <>
      <DialogBody>
        <VoiceStep />
        <PersonStep onManage={onManage} />
        <EffectsStep mode={mode} onMode={setMode} />
        <Step number="04" name="标题发布">
          <p className="quiet outlook">特效包装完成后自动生成标题与封面，最后停留在发布步骤</p>
        </Step>
      </DialogBody>
      <DialogFooter>
        <p className="quiet reason" role="status">
          {reason()}
        </p>
        <Button variant="outline" onClick={onClose}>
          取消
        </Button>
        <Button disabled={isBlank} busy={busy} onClick={() => void begin()}>
          确认并开始生成
        </Button>
      </DialogFooter>
    </>
  )
}
