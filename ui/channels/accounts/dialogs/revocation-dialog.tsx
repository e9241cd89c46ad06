/*
 * Revokes an account's authorization and looks up a revocation whose outcome is unclear. The key
 * is fixed while the question is mounted and is used for both sending and querying, so they
 * concern the same request. The state picks the action: empty offers revoking, "unknown" offers
 * querying, and other statuses leave just the closing button. The busy lock lives in the outer
 * component because the dialog's closing has to obey it as well.
 */
import { useState } from 'react'
import type { ChannelAccount, OperationAnswer } from '#common/channels/accounts.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { customerRequest, isOutdated, isUnclear, newRequestKey } from '#ui/console/shared/requests/request.ts'
import { Button, Dialog, DialogContent, DialogDescription, DialogFooter, DialogTitle } from '#ui/kit/parts/index.ts'
import { useAlone } from '#ui/kit/use-alone.ts'

type RevocationDialogProps = { account: ChannelAccount; open: boolean; onClose(): void; onSaved(): void }

const UNKNOWN = '撤销结果尚未确认，请查询原请求'

export function RevocationDialog({ open, ...rest }: RevocationDialogProps) {
  const work = useAlone()
  // Closing is ignored while a request runs. This function must be passed after the spread props,
  // since those contain the parent's unguarded onClose.
  const close = () => !work.busy && rest.onClose()
  return (
    <Dialog open={open} onOpenChange={next => !next && close()}>
      <DialogContent closeDisabled={work.busy}>
        <Revocation {...rest} {...work} onClose={close} />
      </DialogContent>
    </Dialog>
  )
}

type RevocationProps = Omit<RevocationDialogProps, 'open'> & ReturnType<typeof useAlone>

/** Every opening means one revocation, however often it is sent: one that the cloud still follows, or a new one. */
function Revocation({ account, busy, alone, onClose, onSaved }: RevocationProps) {
  // Read from the current props on every render, unlike the key: after a refresh, another attempt
  // sends the newer version.
  const { id, name, version, data } = account
  // A key stored with the account is taken over, so its revocation can be followed up. Otherwise
  // one new key serves all attempts of this opening.
  const [key] = useState(() => data.revocation_key ?? newRequestKey())
  // With a stored key the question starts at "unknown", so that the user can query that revocation
  // but not send another.
  const [state, setState] = useState(data.revocation_key ? 'unknown' : '')
  const [message, setMessage] = useState(data.revocation_key ? UNKNOWN : '')
  const [error, setError] = useState('')

  // Runs either request under the lock. An answer replaces state and message. A definite failure
  // shows its error and keeps the state, so the same button can be used again; an unclear one
  // moves to "unknown", which swaps revoking for querying.
  const run = (request: () => Promise<OperationAnswer>) =>
    void alone(async () => {
      setError('')
      try {
        const answer = await request()
        setState(answer.status)
        setMessage(answer.message)
      } catch (failure) {
        setError(cleanBridgeError(failure, '撤销结果尚未确认'))
        if (!isUnclear('standard', failure)) {
          // An outdated account has to be read again before another attempt can match its version.
          if (isOutdated(failure)) onSaved()
          return
        }
        setState('unknown')
        setMessage(UNKNOWN)
      }
      // Reached after an answer and after an unclear failure, because the account may have changed
      // in both cases.
      onSaved()
    })
  const revoke = () =>
    run(() => customerRequest('POST', `/channels/${id}/revocations`, { expected_version: version }, key))
  const query = () => run(() => customerRequest('POST', `/channels/${id}/revocations/${key}/query`))

  return (
    <>
      <DialogTitle>取消授权</DialogTitle>
      <DialogDescription>{`确定取消“${name}”的授权？取消后该账号不能继续接收和发送客服消息。`}</DialogDescription>
      {error && (
        <p className="trouble" role="alert">
          {error}
        </p>
      )}
      {message && <p role="status">{message}</p>}
      <DialogFooter>
        <Button variant="outline" disabled={busy} onClick={onClose}>
          {state === 'revoked' ? '关闭' : '取消'}
        </Button>
        {state === '' && (
          <Button variant="destructive" busy={busy} onClick={revoke}>
            取消授权
          </Button>
        )}
        {state === 'unknown' && (
          <Button busy={busy} onClick={query}>
            查询撤销结果
          </Button>
        )}
      </DialogFooter>
    </>
  )
}
