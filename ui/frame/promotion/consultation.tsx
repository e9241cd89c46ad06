/*
 * Shows the pre-sales contact as a panel and as a dialog, both built on one card. Each gets its
 * Support object from the caller, so neither the QR code nor its retry is kept here. The panel
 * adds a button that opens the chat link through the desktop bridge.
 */
import { type ReactNode, useState } from 'react'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Dialog, DialogContent, DialogHeader, DialogTitle, Spinner } from '#ui/kit/parts/index.ts'
import { SupportCard } from '#ui/kit/support/support-card.tsx'
import type { Support } from '#ui/kit/support/support-entries.ts'

/**
 * The key for both the entry lookup and the retry check, so the button and the card speak of the
 * same contact.
 */
const TAMSI = 'presales'

type ContactProps = { support: Support; loading: ReactNode; failed: ReactNode; children?: ReactNode }

/** Tamsi's card with the QR code of the chat with her. */
const Contact = ({ support, loading, failed, children }: ContactProps) => (
  <SupportCard
    role={TAMSI}
    support={support}
    category="售前咨询"
    portraitLabel="售前顾问Tamsi"
    codeLabel="Tamsi售前咨询微信二维码"
    hint="微信扫一扫，咨询直播方案"
    loading={
      <>
        <Spinner />
        {loading}
      </>
    }
    failed={failed}
  >
    {children}
    {support.canRetry(TAMSI) && (
      <Button variant="outline" onClick={support.retry}>
        重新获取
      </Button>
    )}
  </SupportCard>
)

export function ContactPanel({ support }: { support: Support }) {
  const [opening, setOpening] = useState(false)
  // While this is empty the button that needs its url is left out.
  const entry = support.entry(TAMSI)
  // A failure ends in a toast that points to the QR code, so the promise doesn't reject and the
  // click handler can drop it with void. The button is freed after either outcome.
  const open = async (url: string) => {
    setOpening(true)
    try {
      await getDesktopBridge().openCustomerService({ url })
    } catch {
      toast.error('客服链接未能打开，请使用微信扫描二维码。')
    }
    setOpening(false)
  }
  return (
    <Contact
      support={support}
      loading={
        <>
          <b>正在获取客服二维码</b>
          <span className="small quiet">请稍候…</span>
        </>
      }
      failed={
        <>
          <b>二维码暂时加载失败</b>
          <span className="small quiet">可点击下方按钮打开微信客服</span>
        </>
      }
    >
      {entry && (
        <Button busy={opening} onClick={() => void open(entry.url)}>
          {opening ? '正在打开…' : '打开微信客服'}
        </Button>
      )}
    </Contact>
  )
}

/** The consultation in a dialog. */
export function useConsultation(support: Support) {
  const [shown, setShown] = useState(false)
  const open = () => setShown(true)
  const dialog = (
    <Dialog open={shown} onOpenChange={setShown}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>加我企微，咨询直播解决方案</DialogTitle>
        </DialogHeader>
        <Contact support={support} loading="正在获取二维码" failed="二维码加载失败" />
      </DialogContent>
    </Dialog>
  )
  // The caller must render dialog in its own tree; open only flips the state.
  return { open, dialog }
}
