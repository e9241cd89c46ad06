import { ChevronDown, ChevronRight } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import {
  CHANNEL_PROVINCES,
  type ChannelAccount,
  type ChannelPlatform,
  type MANUAL_AUTH_FIELDS,
} from '#common/channels/accounts.ts'
import {
  Field,
  Input,
  oneStop,
  Popover,
  PopoverContent,
  PopoverTrigger,
  Radios,
  SearchInput,
} from '#ui/kit/parts/index.ts'
import { type AuthorizationForm, foundAccounts } from './authorization.ts'
import { partnerOf } from './notes.ts'

/** The props of the forms for each mode. */
export type AuthorizationFormProps = { form: AuthorizationForm; onType(part: AuthorizationForm): void }

const masked = ['app_secret', 'token', 'encoding_aes_key']

export const TypedForm = ({ fields, form, onType }: AuthorizationFormProps & { fields: typeof MANUAL_AUTH_FIELDS }) =>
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

const Steps = () => (
  <ol className="scan-steps">
    <li aria-current="step">
      <span>1</span> 生成授权码
    </li>
    <li>
      <span>2</span> 扫码验证
    </li>
  </ol>
)

type PlaceFieldProps = {
  label: string
  hint: string
  value: string
  children(close: () => void): ReactNode
}

function PlaceField({ label, hint, value, children }: PlaceFieldProps) {
  const [open, setOpen] = useState(false)
  return (
    <Field label={label} hint={hint} htmlFor="authorization-place">
      <Popover open={open} onOpenChange={setOpen}>
        <PopoverTrigger id="authorization-place" type="button" className="input select-trigger">
          <span className="cut">{value || '请选择'}</span>
          <ChevronDown className="icon" aria-hidden="true" />
        </PopoverTrigger>
        <PopoverContent align="start" className="scan-places" aria-label={label}>
          {children(() => setOpen(false))}
        </PopoverContent>
      </Popover>
    </Field>
  )
}

/** The location of the cloud's device, its id, and a proxy. */
export function DeviceForm({ form, onType }: AuthorizationFormProps) {
  return (
    <>
      <Steps />
      <PlaceField
        label="选择省份/城市"
        hint="选择你当前所在省份或城市，如果不在列表内，请联系工作人员"
        value={form.city || form.province || ''}
      >
        {close => (
          <PlaceColumns
            province={form.province ?? ''}
            city={form.city ?? ''}
            onChoose={(province, city) => {
              onType({ province, city })
              close()
            }}
          />
        )}
      </PlaceField>
      <details className="more" open>
        <summary>
          补充设备ID?
          <ChevronDown className="icon" aria-hidden="true" />
        </summary>
        <Field label="设备ID" hint="如果您的账号体量比较大，建议填写设备ID，如不需要可忽略">
          <Input
            placeholder="请输入设备 ID"
            maxLength={200}
            value={form.device_id ?? ''}
            onChange={event => onType({ device_id: event.target.value })}
          />
        </Field>
      </details>
      <details className="more">
        <summary>
          使用自建IP
          <ChevronDown className="icon" aria-hidden="true" />
        </summary>
        <Field label="自建IP" hint="您可以选择使用自己的IP，仅支持SOCKS5代理">
          <Input
            placeholder="socks5://用户名:密码@IP:端口"
            autoComplete="off"
            maxLength={2048}
            value={form.proxy ?? ''}
            onChange={event => onType({ proxy: event.target.value })}
          />
        </Field>
      </details>
    </>
  )
}

type PlaceColumnsProps = { province: string; city: string; onChoose(province: string, city: string): void }

/** Provinces without cities are selected directly. Others show their cities beside them. */
function PlaceColumns({ province, city, onChoose }: PlaceColumnsProps) {
  const [opened, setOpened] = useState(province)
  const cities = CHANNEL_PROVINCES.find(({ name }) => name === opened)?.cities
  return (
    <div className="place-columns">
      <div ref={oneStop}>
        {CHANNEL_PROVINCES.map(({ name, cities }) => (
          <button
            key={name}
            type="button"
            className="row"
            aria-pressed={cities ? undefined : name === province}
            aria-expanded={cities && name === opened}
            onClick={() => (cities ? setOpened(name) : onChoose(name, ''))}
          >
            {name}
            {cities && <ChevronRight className="icon push" aria-hidden="true" />}
          </button>
        ))}
      </div>
      {cities && (
        <div ref={oneStop}>
          {cities.map(name => (
            <button
              key={name}
              type="button"
              className="row"
              aria-pressed={name === city}
              onClick={() => onChoose(opened, name)}
            >
              {name}
            </button>
          ))}
        </div>
      )}
    </div>
  )
}

export const ScanForm = ({ provinces, form, onType }: AuthorizationFormProps & { provinces: readonly string[] }) => (
  <>
    <Steps />
    <PlaceField label="选择省份" hint="如果所在地区不在列表内，请联系工作人员处理后再登录" value={form.province ?? ''}>
      {close => (
        <div ref={oneStop}>
          {provinces.map(name => (
            <button
              key={name}
              type="button"
              className="row"
              aria-pressed={name === form.province}
              onClick={() => {
                onType({ province: name })
                close()
              }}
            >
              {name}
            </button>
          ))}
        </div>
      )}
    </PlaceField>
  </>
)

type AssociationFormProps = AuthorizationFormProps & {
  platform: ChannelPlatform
  /** The accounts whose authorisation can be reused. */
  accounts: readonly ChannelAccount[]
}

export function AssociationForm({ platform, accounts, form, onType }: AssociationFormProps) {
  const [words, setWords] = useState('')
  const partner = partnerOf(platform)
  const found = foundAccounts(accounts, words, form.channel_id)
  return (
    <>
      <div>
        <h3>{`已授权${partner.name}`}</h3>
        <p className="quiet">复用已有账号授权，无需重复登录。</p>
      </div>
      <SearchInput
        aria-label="搜索账号名称"
        placeholder="搜索账号名称"
        value={words}
        onChange={event => setWords(event.target.value)}
      />
      {found.length === 0 ? (
        <p className="quiet">暂无可关联账号</p>
      ) : (
        <Radios
          label={`已授权${partner.name}`}
          value={form.channel_id}
          options={found.map(({ id, name }) => ({ value: id, label: name }))}
          onChange={channel_id => onType({ channel_id })}
        />
      )}
    </>
  )
}
