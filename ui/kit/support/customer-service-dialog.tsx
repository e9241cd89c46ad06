/*
 * Shows the contacts of customer service in a dialog and, for a signed-in user, a button that
 * fetches a binding code and then copies it. `People` loads the entries once and hands the result
 * to both cards; the same result decides whether the button appears. The code lives in the state
 * of `Binding`, so it is gone once that component is unmounted.
 */
import { useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { useShown } from '#ui/kit/use-shown.ts'
import { requestCloud } from '../cloud/request.ts'
import { copyText } from '../notices/copy-text.ts'
import { toast } from '../notices/toasts.ts'
import { Button, Dialog, DialogContent, DialogTitle } from '../parts/index.ts'
import { SupportCard, supportPersonas } from './support-card.tsx'
import './customer-service-dialog.css'
import { useSupportEntries } from './support-entries.ts'

type CustomerServiceDialogProps = {
  open: boolean
  onOpenChange(open: boolean): void
  /** A user is signed in and can link the account with customer service. */
  authenticated?: boolean
}

/** The two contacts of customer service. They are fetched again at every opening. */
export const CustomerServiceDialog = ({ open, onOpenChange, authenticated = false }: CustomerServiceDialogProps) => (
  <Dialog open={open} onOpenChange={onOpenChange}>
    <DialogContent className="customer-service" aria-describedby={undefined}>
      <DialogTitle className="only-spoken">联系客服</DialogTitle>
      <People authenticated={authenticated} />
    </DialogContent>
  </Dialog>
)

function People({ authenticated }: { authenticated: boolean }) {
  // `entry('aftersales')` is undefined while loading, after an invalid answer and when that
  // contact is unavailable, so the binding button is missing in all three cases.
  const support = useSupportEntries()
  return (
    <>
      <div className="people">
        {supportPersonas.map(({ role }) => (
          <SupportCard key={role} role={role} support={support} />
        ))}
      </div>
      {authenticated && <div className="binding">{support.entry('aftersales') && <Binding />}</div>}
    </>
  )
}

/** Fetches the code by which the after-sales staff recognise the user's account. */
function Binding() {
  // Undefined until a code has arrived; from then on the button copies instead of fetching.
  const [text, setText] = useState<string>()
  const [busy, setBusy] = useState(false)
  const shown = useShown()

  async function bind() {
    setBusy(true)
    try {
      const answer = await requestCloud('POST', '/v1/me/support/bind', { role: 'aftersales' })
      // A missing or empty code takes the same path as a failed request, so the button never turns
      // into one that copies nothing.
      if (typeof answer?.text !== 'string' || !answer.text) throw new Error()
      setText(answer.text)
    } catch (error) {
      if (shown.current) toast.error(cleanBridgeError(error, '绑定码获取失败'))
    }
    // Reached after success and failure alike, since the catch rethrows nothing; after a failure
    // the button can be used again.
    setBusy(false)
  }

  const copy = (code: string) =>
    copyText(code).then(
      () => toast.success('绑定码已复制'),
      () => toast.error('复制失败'),
    )

  return text ? (
    <Button variant="secondary" onClick={() => void copy(text)}>
      复制绑定码
    </Button>
  ) : (
    <Button variant="secondary" busy={busy} onClick={() => void bind()}>
      {busy ? '正在获取…' : '绑定账号'}
    </Button>
  )
}
