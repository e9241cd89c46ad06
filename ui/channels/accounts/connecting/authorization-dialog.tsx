import { useEffect, useRef, useState } from 'react'
import {
  CHANNEL_STATUS_LABELS,
  type ChannelAccount,
  type ChannelAuthorizationMode,
  type ChannelContract,
  isFinalAuthorization,
} from '#common/channels/accounts.ts'
import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogTitle,
  Failure,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import { useStore } from '#ui/kit/store.ts'
import { type Authorization, reusableAccounts, typedFields } from './authorization.ts'
import { AssociationForm, DeviceForm, ScanForm, TypedForm } from './authorization-forms.tsx'

type AuthorizationDialogProps = {
  authorization: Authorization
  contract: ChannelContract
  accounts: readonly ChannelAccount[]
  open: boolean
}

const submitLabel = (mode: ChannelAuthorizationMode) =>
  typedFields[mode] ? '保存' : mode === 'association' ? '关联授权' : '生成授权码'

/** The dialog for all modes that don't open a page of the platform. */
export function AuthorizationDialog({ authorization, contract, accounts, open }: AuthorizationDialogProps) {
  const state = useStore(authorization.store)
  const { form, answer, unknown, busy, error } = state
  // Keeps the form while the dialog fades out.
  const mode = useLastShown(open ? state.mode : null)
  if (!mode) return null
  const fields = typedFields[mode]
  const hasStatus = answer !== null || unknown
  const typed = { form, onType: authorization.type }
  const reusable = reusableAccounts(accounts, contract.id)
  const isFilled = fields ? fields.some(([key]) => form[key]) : Boolean(form.device_id || form.proxy)
  return (
    <Dialog open={open} onOpenChange={next => !next && authorization.close()}>
      <DialogContent
        className="authorization-dialog"
        aria-describedby={undefined}
        closeDisabled={busy}
        holdsWork={isFilled && !hasStatus}
      >
        <DialogTitle>{fields ? `接入${contract.name}` : `${contract.name}授权`}</DialogTitle>
        {hasStatus ? (
          <AuthorizationStatus authorization={authorization} />
        ) : (
          <>
            <AuthorizationTrouble error={error} />
            <DialogBody>
              <fieldset className="stack" disabled={busy}>
                {fields && <TypedForm fields={fields} {...typed} />}
                {mode === 'device' && <DeviceForm {...typed} />}
                {mode === 'scan' && <ScanForm provinces={contract.scan_provinces} {...typed} />}
                {mode === 'association' && <AssociationForm platform={contract.id} accounts={reusable} {...typed} />}
              </fieldset>
            </DialogBody>
            {!contract.configured && <Failure role="status" title="此平台授权服务暂未开通，暂时无法完成账号授权。" />}
            <DialogFooter>
              <Button variant="outline" disabled={busy} onClick={authorization.close}>
                取消
              </Button>
              <Button
                busy={busy}
                disabled={mode === 'association' && !reusable.some(({ id }) => id === form.channel_id)}
                onClick={() => void authorization.submit(contract)}
              >
                {busy ? '处理中…' : submitLabel(mode)}
              </Button>
            </DialogFooter>
          </>
        )}
      </DialogContent>
    </Dialog>
  )
}

const AuthorizationTrouble = ({ error }: { error: string }) =>
  error && (
    <p className="trouble" role="alert">
      {error}
    </p>
  )

/** The state of the authorisation request, with the next action. */
export function AuthorizationStatus({ authorization }: { authorization: Authorization }) {
  const { answer, unknown, error, busy } = useStore(authorization.store)
  const isOpen = !answer || !isFinalAuthorization(answer.status)
  const place = useRef<HTMLDivElement>(null)
  // Otherwise the new state could be out of sight in a small window.
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever there is something new to read
  useEffect(() => {
    void place.current?.scrollIntoView({ block: 'nearest' })
  }, [answer, unknown, error])
  return (
    <div ref={place} className="account-authorization">
      <AuthorizationTrouble error={error} />
      {(answer || unknown) && (
        <>
          <div role="status">
            <b>{answer ? (CHANNEL_STATUS_LABELS[answer.status] ?? answer.status) : '授权结果尚未确认'}</b>
            {answer?.message && <p className="quiet">{answer.message}</p>}
          </div>
          {answer?.qr_url && <CodePicture key={answer.qr_url} url={answer.qr_url} />}
          <div className="beside">
            {answer?.authorization_url && (
              <Button variant="outline" disabled={busy} onClick={() => void authorization.openPage()}>
                前往平台完成授权
              </Button>
            )}
            {isOpen && (
              <Button busy={busy} onClick={() => void authorization.query()}>
                {busy ? '正在处理…' : '查询授权结果'}
              </Button>
            )}
          </div>
        </>
      )}
    </div>
  )
}

function CodePicture({ url }: { url: string }) {
  const [failed, setFailed] = useState(false)
  return failed ? (
    <p className="trouble" role="alert">
      二维码无法显示，请查询授权结果
    </p>
  ) : (
    <img className="code" src={url} alt="请扫码完成账号授权" onError={() => setFailed(true)} />
  )
}
