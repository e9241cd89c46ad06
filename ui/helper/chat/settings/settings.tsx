import type { ComponentType } from 'react'
import { Dialog, DialogBody, DialogContent, DialogTitle } from '#ui/kit/parts/over/dialogs.tsx'
import { useSlotPlaces } from '../services/slots.tsx'
import { usePage, usePanes } from '../services/use-page.ts'
import { General } from './general.tsx'
import { Plugins } from './plugins.tsx'
import './settings.css'

type Section = { id: string; label: string; order: number; Component: ComponentType<{ close(): void }> }

const own: Section[] = [
  { id: 'general', label: '通用', order: 0, Component: General },
  { id: 'plugins', label: '插件', order: 90, Component: Plugins },
]

/** The page's sections and those of its modules, one at a time. */
export function Settings() {
  const { panes } = usePage()
  const open = usePanes(state => state.settings)
  const added = useSlotPlaces('settings.section').map(({ id, place, Component }): Section => {
    return { id, label: place.label ?? id, order: place.order ?? 50, Component }
  })
  const sections = [...own, ...added].sort((one, other) => one.order - other.order)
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
