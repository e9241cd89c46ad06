import { Check, ChevronDown } from 'lucide-react'
import { useRef, useState } from 'react'
import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { useCreationWorkspace } from '#ui/creation/workspace/creation-workspace.tsx'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogTitle,
  Menu,
  MenuContent,
  MenuItem,
  MenuTrigger,
  oneStop,
  Spinner,
} from '#ui/kit/parts/index.ts'
import { SupportCard, supportPersonas } from '#ui/kit/support/support-card.tsx'
import { useSupportEntries } from '#ui/kit/support/support-entries.ts'

/** Switches between the projects of the two kinds of avatar: made from a photo, or from a video. */
export function AvatarKindSwitch() {
  const { state, read } = useWorkflow()
  const { patchDraft, selectDigitalType } = useCreationWorkspace()
  const [opening, setOpening] = useState<WorkflowState['avatarMode']>()
  const [consulting, setConsulting] = useState(false)
  // The dialog opens only after the menu has closed: two focus traps would fight over the focus.
  const wantsAdvice = useRef(false)
  const menuButton = useRef<HTMLButtonElement>(null)
  const isFilm = state.avatarMode === 'video'

  async function choose(kind: WorkflowState['avatarMode']) {
    setOpening(kind)
    try {
      patchDraft({ workflow: read() })
      await selectDigitalType(kind)
    } catch (error) {
      toastFailure(error)
    }
    setOpening(undefined)
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a grid with a hidden legend
    <div ref={oneStop} className="segments kind-switch" role="group" aria-label="数字人类型">
      <button type="button" aria-pressed={!isFilm} onClick={() => void choose('image')}>
        图片数字人
        {opening === 'image' && <Spinner />}
      </button>
      <Menu>
        <MenuTrigger asChild>
          <button ref={menuButton} type="button" aria-pressed={isFilm} aria-label="视频数字人类型">
            视频数字人
            {opening === 'video' ? <Spinner /> : <ChevronDown className="icon" />}
          </button>
        </MenuTrigger>
        <MenuContent
          align="end"
          onCloseAutoFocus={event => {
            if (!wantsAdvice.current) return
            event.preventDefault()
            wantsAdvice.current = false
            setConsulting(true)
          }}
        >
          <MenuItem onSelect={() => void choose('video')}>
            <Kind name="免训练数字人" note="直接使用现有视频形象" />
            {isFilm && <Check className="icon push" />}
          </MenuItem>
          <MenuItem
            onSelect={() => {
              wantsAdvice.current = true
            }}
          >
            <Kind name="高级数字人" note="联系售前客服咨询" />
          </MenuItem>
        </MenuContent>
      </Menu>
      <AdvancedAvatarConsultDialog
        open={consulting}
        onOpenChange={setConsulting}
        onCloseAutoFocus={event => {
          event.preventDefault()
          menuButton.current?.focus()
        }}
      />
    </div>
  )
}

const Kind = ({ name, note }: { name: string; note: string }) => (
  <span className="kind">
    <b>{name}</b>
    <small className="small quiet">{note}</small>
  </span>
)

type AdvancedAvatarConsultDialogProps = {
  open: boolean
  onOpenChange(open: boolean): void
  /** Replaces the default, which returns the focus to where it was. */
  onCloseAutoFocus?(event: Event): void
}

/** Advanced avatars are made by hand: shows how to reach sales. */
const AdvancedAvatarConsultDialog = ({ open, onOpenChange, onCloseAutoFocus }: AdvancedAvatarConsultDialogProps) => (
  <Dialog open={open} onOpenChange={onOpenChange}>
    <DialogContent className="consult" onCloseAutoFocus={onCloseAutoFocus}>
      <header className="stack">
        <p className="badge now">专属形象 · 专业咨询</p>
        <DialogTitle>高级数字人</DialogTitle>
        <DialogDescription>
          如果需要高级数字人，
          <br />
          请联系我们的客服咨询。
        </DialogDescription>
      </header>
      <Presales />
    </DialogContent>
  </Dialog>
)

const [presales] = supportPersonas

/** Remounted at every opening, so that the contact is up to date. */
const Presales = () => (
  <SupportCard
    role={presales.role}
    support={useSupportEntries()}
    category="售前咨询客服"
    portraitLabel="售前客服Tamsi"
    codeLabel="Tamsi售前咨询二维码"
    hint="微信扫码，咨询Tamsi"
  />
)
