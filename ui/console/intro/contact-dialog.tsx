/*
 * Shows a dialog through which a visitor reaches presales, by scanning a code or by opening a
 * customer service link through the desktop bridge. The parent owns whether it is open and is told
 * only of closing. Inside, the support hook supplies the loading state, the entry and the code. A
 * broken image or a link that fails to open is kept as a local error, which replaces the view with
 * an alert and a retry button.
 */
import { useState } from 'react'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { Button, Dialog, DialogContent, DialogTitle, LoadingFace } from '#ui/kit/parts/index.ts'
import { useSupportEntries } from '#ui/kit/support/support-entries.ts'

export const ContactDialog = ({ open, onClose }: { open: boolean; onClose(): void }) => (
  <Dialog open={open} onOpenChange={next => !next && onClose()}>
    <DialogContent aria-describedby={undefined}>
      <DialogTitle>联系Tamsi · 方案咨询</DialogTitle>
      <Contact />
    </DialogContent>
  </Dialog>
)

/** Asks for the way to presales each time it is shown. */
function Contact() {
  const support = useSupportEntries()
  const [error, setError] = useState('')
  const entry = support.entry('presales')
  const code = support.code('presales')

  if (support.loading) return <LoadingFace label="正在获取客服入口…" />
  const trouble = error || (support.failed && '暂时无法获取正式客服入口，请重试')
  if (!entry || trouble) {
    return (
      <div className="stack centered" role="alert">
        <p>{trouble || '正式客服入口暂不可用'}</p>
        <Button
          variant="secondary"
          onClick={() => {
            // The local error has to go as well as the failed request: left in place, it would
            // keep the alert up even after a successful retry.
            setError('')
            support.retry()
          }}
        >
          重试
        </Button>
      </div>
    )
  }
  return (
    <div className="stack centered">
      {code.state === 'cloud' && (
        <img
          className="support-code"
          src={code.url}
          alt="Tamsi正式客服二维码"
          draggable={false}
          onError={() => setError('二维码加载失败，请重试')}
        />
      )}
      <p>扫码联系Tamsi，了解AI客服方案</p>
      <Button
        onClick={() =>
          getDesktopBridge()
            .openCustomerService({ url: entry.url })
            .catch(() => setError('客服链接打开失败，请重试'))
        }
      >
        打开客服
      </Button>
    </div>
  )
}
