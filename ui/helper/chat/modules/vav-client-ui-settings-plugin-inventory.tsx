/*
 * Lists plugins with a switch for each. The list comes in through the slot's `list` function,
 * which here asks the host and converts the answer to the rows the page draws. Turning a plugin on
 * or off goes to the host, after which the list is read again, so the switches show what the host
 * reports.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import type {
  PageContext,
  PageModule,
  PageServices,
  PluginList,
  PluginRow,
  PluginText,
  SlotProps,
} from '../contract.ts'
import { Checkbox, Failure, Spinner, toastFailure, useService } from '../primitives.ts'

/** The settings' list of plugins, with a switch for each. */
export const inject: PageModule['inject'] = ['slots', 'remote']

/**
 * A plain string is used as it is; otherwise Chinese comes before English. With neither it is
 * empty, and the row falls back to the module's name as its title.
 */
const inChinese = (text: PluginText | undefined) => (typeof text === 'string' ? text : (text?.zh ?? text?.en ?? ''))

async function listOf(remote: PageServices['remote']): Promise<PluginList> {
  const result = await remote.call('plugin/list', {})
  // Thrown so that `load` receives a refused call the same way as any other failure and can show
  // its message.
  if (!result.ok) throw new Error(result.error.message)
  const { entries, agentPresets } = result.value
  // The presets' rows say `disabled` where the page's say `enabled`, so the flag is turned round.
  // They carry no title or description, hence the empty `meta`.
  const rowOf = ({ name, disabled }: (typeof agentPresets)[number]['rows'][number]): PluginRow => ({
    moduleName: name,
    enabled: !disabled,
    meta: {},
  })
  return { entries, agentPresets: agentPresets.map(({ id, rows }) => ({ id, rows: rows.map(rowOf) })) }
}

const noList = async (): Promise<PluginList> => ({ entries: [] })

function Inventory({ list = noList }: SlotProps['settings.plugins.tab']) {
  const remote = useService('remote')
  const [entries, setEntries] = useState<readonly PluginRow[] | null>(null)
  const [failure, setFailure] = useState('')
  const [busy, setBusy] = useState('')
  // Keeps the function of the first render. `load` therefore stays the same and the list isn't
  // fetched again when the parent renders with a new function.
  const read = useRef(list)
  const load = useCallback(
    () =>
      read.current().then(
        found => setEntries(found.entries),
        (cause: Error) => setFailure(cause.message),
      ),
    [],
  )
  useEffect(() => void load(), [load])

  // While one switch is being turned, all are disabled. The list is read again even after a
  // refusal, so that the switch returns to the state the host has.
  const turn = async (moduleName: string, enabled: boolean) => {
    setBusy(moduleName)
    const result = await remote.call('plugin/enable', { moduleName, enabled })
    if (!result.ok) toastFailure(new Error(result.error.message))
    await load()
    setBusy('')
  }

  if (failure) return <Failure title="插件列表没有读到" cause={failure} />
  // Null means not read yet, unlike an empty list, which gets its own message.
  if (!entries) return <Spinner />
  if (entries.length === 0) return <p className="quiet">还没有插件</p>
  return (
    <ul className="plugin-list">
      {entries.map(({ moduleName, enabled = true, meta }) => (
        <li key={moduleName}>
          <Checkbox
            role="switch"
            label={
              <span className="option-words">
                <b>{inChinese(meta.title) || moduleName}</b>
                <small className="quiet">{inChinese(meta.description)}</small>
              </span>
            }
            checked={enabled}
            disabled={busy !== ''}
            onChange={on => turn(moduleName, on)}
          />
        </li>
      ))}
    </ul>
  )
}

export function apply(ctx: PageContext) {
  const list = () => listOf(ctx.use('remote'))
  ctx.use('slots').register({ name: 'settings.plugins.tab', id: 'all', inject: () => ({ list }) }, Inventory)
}
