import type {
  ChannelAccount,
  ChannelAuthorizationMode,
  ChannelContract,
  MANUAL_AUTH_FIELDS,
} from '#common/channels/accounts.ts'
import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogTitle,
  Failure,
  Field,
  Input,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import { useStore } from '#ui/kit/store.ts'
import { AssociationForm } from './association-form.tsx'
import { type Authorization, type AuthorizationForm, typedFields } from './authorization.ts'
import { AuthorizationStatus, AuthorizationTrouble } from './authorization-status.tsx'
import { DeviceForm, ScanForm } from './scanning-forms.tsx'

type AuthorizationDialogProps = {
  authorization: Authorization
  contract: ChannelContract
  accounts: readonly ChannelAccount[]
  open: boolean
}

/** What a form of one of the ways is given. */
export type AuthorizationFormProps = { form: AuthorizationForm; onType(part: AuthorizationForm): void }

const submitLabel = (mode: ChannelAuthorizationMode) =>
  typedFields[mode] ? '保存' : mode === 'association' ? '关联授权' : '生成授权码'

/** Everything but the ways that lead to a page of the platform. */
export function AuthorizationDialog({ authorization, contract, accounts, open }: AuthorizationDialogProps) {
  const state = useStore(authorization.store)
  const { form, answer, unknown, busy, error } = state
  // The form stays in the dialog while that fades.
  const mode = useLastShown(open ? state.mode : null)
  if (!mode) return null
  const fields = typedFields[mode]
  const hasStatus = answer !== null || unknown
  const typed = { form, onType: authorization.type }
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
                {mode === 'association' && <AssociationForm platform={contract.id} accounts={accounts} {...typed} />}
              </fieldset>
            </DialogBody>
            {!contract.configured && <Failure role="status" title="此平台授权服务暂未开通，暂时无法完成账号授权。" />}
            <DialogFooter>
              <Button variant="outline" disabled={busy} onClick={authorization.close}>
                取消
              </Button>
              <Button
                busy={busy}
                disabled={mode === 'association' && !form.channel_id}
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

const masked = ['app_secret', 'token', 'encoding_aes_key']

const TypedForm = ({ fields, form, onType }: AuthorizationFormProps & { fields: typeof MANUAL_AUTH_FIELDS }) =>
  fields.map(([key, label]) => (
    <Field key={key} label={label}>
      <Input
        type={masked.includes(key) ? 'password' : 'text'}
        autoComplete="off"
        maxLength={key === 'name' ? 50 : 1024}
        value={form[key] ?? ''}
        onChange={event => onType({ [key]: event.target.value })}
      />
    </Field>
  ))
