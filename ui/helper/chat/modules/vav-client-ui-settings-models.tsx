/*
 * Lets the user choose how the model is paid for, which model is used and, with an own key, the
 * address and key of its service. Values come from settings rows, while the key is kept apart as a
 * credential that can be described and replaced but isn't read back here. `OwnService` is the form
 * for both places: the settings' section, and the card that asks for a model when the address or
 * key is missing. After saving, it calls `onSaved` so that its parent reads the changed values
 * again.
 */
import { type FormEvent, useCallback, useEffect, useState } from 'react'
import type { ModelInfo, SettingsRow } from '#common/agent/wire.ts'
import type { PageContext, PageModule } from '../contract.ts'
import { Button, Failure, Field, Input, Radios, Spinner, toast, useService, useSettings } from '../primitives.ts'

/** The settings' section for the model and, with the user's own API key, for its service. */
export const inject: PageModule['inject'] = ['slots', 'remote']

const service = 'llm-deepseek'
/**
 * A missing row or value becomes an empty string, so that it can be put straight into an input or
 * compared.
 */
const text = (row: SettingsRow | undefined, name: string) => String(row?.value[name] ?? '')
/**
 * The name under which the key is stored as a credential; the row may give its own, otherwise the
 * fixed one is used.
 */
const keyOf = (row: SettingsRow | undefined) => text(row, 'apiKeyEnv') || 'DEEPSEEK_API_KEY'

/** Whether the user's own API key is used. */
const isOwnKey = (row: SettingsRow | undefined) =>
  row !== undefined && (!row.fields.billingMode || row.value.billingMode === '自配 API key')

/**
 * `configured` is null until the first answer has come, which lets `Missing` wait instead of
 * flashing its card. A failed call counts as not configured.
 */
function useKey(ref: string) {
  const remote = useService('remote')
  const [configured, setConfigured] = useState<boolean | null>(null)
  const look = useCallback(async () => {
    const result = await remote.call('credential/describe', { ref })
    setConfigured(result.ok && result.value.configured)
  }, [remote, ref])
  useEffect(() => void look(), [look])
  return { configured, look }
}

type FormProps = { row: SettingsRow; onSaved(): void }
/**
 * The fields take their values from the row when the form is mounted; a row that is reloaded later
 * doesn't overwrite what is being typed.
 */
function OwnService({ row, onSaved }: FormProps) {
  const remote = useService('remote')
  const [address, setAddress] = useState(text(row, 'baseURL'))
  const [model, setModel] = useState(text(row, 'model'))
  const [key, setKey] = useState('')
  const [error, setError] = useState('')
  const [busy, setBusy] = useState(false)
  const { configured, look } = useKey(keyOf(row))

  const save = async (event: FormEvent) => {
    event.preventDefault()
    // The check and the saved value both use the trimmed address, so spaces around it do no harm,
    // but one inside it stops the save before anything is sent.
    if (!/^https?:\/\/\S+$/.test(address.trim())) return setError('请输入以 https:// 开头的接口地址')
    setError('')
    setBusy(true)
    // The model is sent only if this service's row has such a field, the same condition under
    // which its input is shown.
    const fields = { baseURL: address.trim(), ...(row.fields.model && { model: model.trim() }) }
    const saved = await remote.settings.update(row.ns, fields)
    // The key is stored after the settings have been accepted. If they were refused, or the key
    // field is empty, `stored` is the result of the settings, so the one check below covers both
    // calls.
    const stored = key && saved.ok ? await remote.call('credential/set', { ref: keyOf(row), key: key.trim() }) : saved
    setBusy(false)
    if (!stored.ok) return setError(stored.error.message)
    setKey('')
    toast.success('模型设置已保存')
    // Updates this form's own `configured`, which decides the placeholder and whether the form can
    // be saved without a key.
    await look()
    onSaved()
  }

  return (
    <form className="stack" onSubmit={save}>
      <Field label="接口地址" error={error}>
        <Input value={address} placeholder="https://" onChange={event => setAddress(event.target.value)} />
      </Field>
      {row.fields.model && (
        <Field label="模型">
          <Input value={model} onChange={event => setModel(event.target.value)} />
        </Field>
      )}
      <Field label="API key" hint="只保存在这台电脑上">
        <Input
          type="password"
          autoComplete="off"
          value={key}
          placeholder={configured ? '已保存，填写新的可以替换' : '请输入 API key'}
          onChange={event => setKey(event.target.value)}
        />
      </Field>
      <div className="actions">
        <Button type="submit" busy={busy} disabled={!address.trim() || (!configured && !key.trim())}>
          保存
        </Button>
      </div>
    </form>
  )
}

function Models() {
  const remote = useService('remote')
  const { row, loaded, failure, load, change } = useSettings()
  const [models, setModels] = useState<readonly ModelInfo[]>([])
  const route = row(service)
  const mode = text(route, 'billingMode')
  useEffect(() => {
    // The available models depend on the billing mode.
    void mode
    // A list that can't be read is treated as empty, which hides the choice of models and leaves
    // the rest of the section usable.
    void remote.call('model/list', {}).then(result => setModels(result.ok ? result.value.items : []))
  }, [remote, mode])
  if (failure) return <Failure title="模型设置没有读到" cause={failure} />
  if (!loaded) return <Spinner />

  const general = row('general')
  const nameOf = ({ provider, id }: Pick<ModelInfo, 'provider' | 'id'>) => `${provider}/${id}`
  // Provider and id must both match, as two providers may offer the same id. Without a match the
  // first model is shown as selected, but nothing is saved until the user chooses.
  const chosen = models.find(each => each.provider === general?.value.provider && each.id === general.value.model)
  // The ways to pay come from the row's own description of the field; with fewer than two there is
  // nothing to choose.
  const ways = (route?.fields.billingMode?.enum ?? []).map(String)
  return (
    <div className="stack">
      <header>
        <h2>模型</h2>
        <p className="quiet">生意帮手用它来理解和回答。</p>
      </header>
      {ways.length > 1 && (
        <Radios
          label="费用"
          value={mode}
          options={ways.map(value => ({ value, label: value }))}
          onChange={billingMode => change(service, { billingMode })}
        />
      )}
      {models.length > 1 && (
        <Radios
          label="使用的模型"
          value={nameOf(chosen ?? models[0] ?? { provider: '', id: '' })}
          options={models.map(each => ({ value: nameOf(each), label: each.name }))}
          onChange={value => {
            // Looked up by the joined name instead of splitting it, so that an id which contains a
            // slash still gives the right provider and model.
            const found = models.find(each => nameOf(each) === value)
            if (found) void change('general', { provider: found.provider, model: found.id })
          }}
        />
      )}
      {models.length === 1 && !isOwnKey(route) && <p className="quiet">当前模型：{models[0]?.name}</p>}
      {route && isOwnKey(route) && <OwnService row={route} onSaved={load} />}
    </div>
  )
}

/** Asks for a model on a blank conversation, as long as none is configured. */
function Missing() {
  const { row, load } = useSettings()
  const route = row(service)
  const { configured, look } = useKey(keyOf(route))
  // Nothing is shown until the row and the state of the key are known. After that, both the key
  // and the address are needed: a stored key with an empty address still shows the card.
  if (!route || !isOwnKey(route) || configured === null || (configured && text(route, 'baseURL'))) return null
  return (
    <section className="card needs-model" aria-label="先连接模型">
      <b>先连接一个模型</b>
      <OwnService
        row={route}
        onSaved={() => {
          // The condition above depends on the row and on this component's own `useKey`, which is
          // separate from the one in the form, so both are read again.
          void load()
          void look()
        }}
      />
    </section>
  )
}

export function apply(ctx: PageContext) {
  const slots = ctx.use('slots')
  slots.register({ name: 'settings.section', id: 'models', label: '模型', order: 20 }, Models)
  slots.register({ name: 'settings.onboarding', id: 'model-service' }, Missing)
}
