/*
 * Shows a conversation's permission on a button, with a menu to change it. Both the button's label
 * and the tick in the menu come from the talk's store, so a choice goes to `talk.permit` and shows
 * only once the store holds it. Outside the settings, `permit` is also called without a name when
 * the menu button mounts.
 */
import { Check, ShieldCheck } from 'lucide-react'
import { useEffect } from 'react'
import type { PermissionPreset } from '#common/agent/events.ts'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { Button } from '#ui/kit/parts/buttons.tsx'
import { Menu, MenuContent, MenuItem, MenuTrigger } from '#ui/kit/parts/over/menus.tsx'
import { usePicked } from '#ui/kit/store.ts'
import { usePanes } from '../services/use-page.ts'
import type { Talk } from '../talk/talk.ts'

/**
 * The Record type demands an entry for each preset: a new one fails the type check until it has
 * its words here.
 */
export const permissions: Record<PermissionPreset, { label: string; text: string }> = {
  'read-only': { label: '只看不改', text: '只读取文件，改动前都先问你' },
  'workspace-write': { label: '可以改文件', text: '能写对话文件夹里的文件，运行命令前先问你' },
  auto: { label: '自动处理', text: '常用的安全操作直接做，其余先问你' },
  'full-access': { label: '全部放行', text: '不再询问，请只在信得过的任务里使用' },
}
/**
 * Keeps the order of the entries above, which is thus the order of the menu.
 */
export const permissionNames = Object.keys(permissions) as PermissionPreset[]

/** Selects what the helper may do in this conversation without asking. */
export function PermissionMenu({ talk, onClosed }: { talk: Talk; onClosed(): void }) {
  // As long as this is empty, the button is disabled and shows a general label.
  const preset = usePicked(talk.store, ({ permission }) => permission)
  const inSettings = usePanes(({ settings }) => settings !== null)

  // Runs again when the settings open or close. A failure stays silent here, whereas a failed
  // choice raises a toast.
  useEffect(() => {
    // There it can be changed for all conversations without messages.
    if (!inSettings) talk.permit().catch(() => {})
  }, [talk, inSettings])

  return (
    <Menu>
      <MenuTrigger asChild>
        <Button variant="ghost" size="sm" className="permission" disabled={!preset} aria-label="帮手的权限">
          <ShieldCheck className="icon" />
          <span>{preset ? permissions[preset].label : '权限'}</span>
        </Button>
      </MenuTrigger>
      <MenuContent side="top" align="start" onCloseAutoFocus={onClosed}>
        {permissionNames.map(name => (
          <MenuItem key={name} onSelect={() => talk.permit(name).catch(toastFailure)}>
            <span className="option-words">
              <b>{permissions[name].label}</b>
              <small className="quiet">{permissions[name].text}</small>
            </span>
            {name === preset && <Check className="icon push" aria-label="当前" />}
          </MenuItem>
        ))}
      </MenuContent>
    </Menu>
  )
}
