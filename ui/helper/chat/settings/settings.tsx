/*
 * Shows the settings as a dialog with a list of sections beside the chosen one. The `settings`
 * field of the panes store holds the id of that section, or null while the dialog is closed, so
 * other code can open it by setting an id. Built-in sections and those from the slot
 * `settings.section` are brought into one shape and sorted together.
 */
import type { ComponentType } from 'react'
import type { PermissionPreset } from '#common/agent/events.ts'
import { FailedFace, LoadingFace } from '#ui/kit/parts/faces.tsx'
import { Radios } from '#ui/kit/parts/fields/choices.tsx'
import { Dialog, DialogBody, DialogContent, DialogTitle } from '#ui/kit/parts/over/dialogs.tsx'
import { permissionNames, permissions } from '../composer/permission.tsx'
import { Slots, useSlotPlaces } from '../services/slots.tsx'
import { usePage, usePanes } from '../services/use-page.ts'
import { useSettings } from './use-settings.ts'
import './settings.css'

function General() {
  const { row, loaded, failure, load, change } = useSettings()
  // A failure also leaves `loaded` false, so it has to be checked first.
  if (failure) return <FailedFace title="设置没有读到" text={failure} onRetry={load} />
  if (!loaded) return <LoadingFace label="正在读取设置" />
  return (
    <section className="stack">
      <header>
        <h2>新对话的权限</h2>
        <p className="quiet">帮手做什么之前要先问你。每段对话里也可以单独调整。</p>
      </header>
      <Radios<PermissionPreset>
        label="新对话的权限"
        value={row('general')?.value.permission as PermissionPreset | undefined}
        options={permissionNames.map(value => ({
          value,
          label: (
            <span className="option-words">
              <b>{permissions[value].label}</b>
              <small className="quiet">{permissions[value].text}</small>
            </span>
          ),
        }))}
        onChange={permission => change('general', { permission })}
      />
    </section>
  )
}

const Plugins = ({ close }: { close(): void }) => (
  <section className="stack">
    <header>
      <h2>插件</h2>
      <p className="quiet">帮手的技能和工具。关掉之后，新的回答就不再用到它。</p>
    </header>
    <Slots name="settings.plugins.tab" props={{ close }} />
  </section>
)

type Section = { id: string; label: string; order: number; Component: ComponentType<{ close(): void }> }

/**
 * The gap between the two orders leaves room for sections of modules.
 */
const own: Section[] = [
  { id: 'general', label: '通用', order: 0, Component: General },
  { id: 'plugins', label: '插件', order: 90, Component: Plugins },
]

/** The dialog of the settings, with the sections of the page and of its modules. */
export function Settings() {
  const { panes } = usePage()
  const open = usePanes(state => state.settings)
  const added = useSlotPlaces('settings.section').map(({ id, place, Component }): Section => {
    // A section without an order gets 50 and so lands between the built-in ones at 0 and 90. The
    // slot itself counts a missing order as 0, which is why the list is sorted again below.
    return { id, label: place.label ?? id, order: place.order ?? 50, Component }
  })
  // The sort is stable: with equal orders, built-in sections come first and added ones keep the
  // slot's order.
  const sections = [...own, ...added].sort((one, other) => one.order - other.order)
  // An id that matches no section, for example after its module has ended, shows the first one
  // instead of an empty dialog.
  const shown = sections.find(({ id }) => id === open) ?? sections[0]
  const close = () => panes.set({ settings: null })
  return (
    <Dialog open={open !== null} onOpenChange={next => !next && close()}>
      <DialogContent className="settings" aria-describedby={undefined} closeLabel="关闭设置">
        <DialogTitle>设置</DialogTitle>
        <div className="settings-parts">
          <nav aria-label="设置分类">
            {sections.map(({ id, label }) => (
              <button
                key={id}
                type="button"
                className="row"
                aria-current={id === shown?.id ? 'true' : undefined}
                onClick={() => panes.set({ settings: id })}
              >
                {label}
              </button>
            ))}
          </nav>
          <DialogBody>{shown && <shown.Component key={shown.id} close={close} />}</DialogBody>
        </div>
      </DialogContent>
    </Dialog>
  )
}
