import { Dialog, DialogContent, DialogDescription, DialogTitle } from '#ui/kit/parts/index.ts'
import { supportPersonas } from '#ui/kit/support/personas.ts'
import { SupportCard } from '#ui/kit/support/support-card.tsx'
import { useSupportEntries } from '#ui/kit/support/use-support-entries.ts'

export type AdvancedAvatarConsultDialogProps = {
  open: boolean
  onOpenChange(open: boolean): void
  /** In place of giving the focus back to where it was. */
  onCloseAutoFocus?(event: Event): void
}

/** The way to a digital human that people make: by talking to them. */
export const AdvancedAvatarConsultDialog = ({
  open,
  onOpenChange,
  onCloseAutoFocus,
}: AdvancedAvatarConsultDialogProps) => (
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

/** Learnt anew at every opening. */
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
