/*
 * Offers the folders that a conversation can be started in and shows the current one on its
 * button. The list comes from the shared conversations state, the current id from the talk's own
 * store. Choosing a listed folder starts a session there; the last entry asks the desktop's picker
 * for a path and begins in that one. Failures of both ways end in a toast.
 */
import { Check, ChevronDown, Folder, FolderPlus } from 'lucide-react'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { Button } from '#ui/kit/parts/buttons.tsx'
import { Menu, MenuContent, MenuItem, MenuSeparator, MenuTrigger } from '#ui/kit/parts/over/menus.tsx'
import { usePicked } from '#ui/kit/store.ts'
import type { DesktopGlobals } from '../contract.ts'
import { useConversations, usePage } from '../services/use-page.ts'
import type { Talk } from '../talk/talk.ts'

/** The folder that a new conversation works in. Without the desktop there is one, and nothing to choose. */
export function WorkspaceMenu({ talk }: { talk: Talk }) {
  const { conversations } = usePage()
  const workspaces = useConversations(state => state.workspaces)
  const chosen = usePicked(talk.store, state => state.workspaceId)
  const { __VAV_DIRECTORY_PICKER__: picker } = globalThis as DesktopGlobals
  // With a picker even a single folder gets a menu, since another can be added. This return has to
  // stay below the hooks, which React needs called in the same order at each render.
  if (!picker && workspaces.length < 2) return null

  // The id 'default', an id that isn't in the list and an empty name all end at the same general
  // label.
  const nameOf = (id: string) =>
    (id !== 'default' && workspaces.find(({ workspaceId }) => workspaceId === id)?.name) || '默认文件夹'
  const pick = async () => {
    const path = await picker?.pick()
    // Without a path nothing is started and the current conversation stays.
    if (path) await conversations.beginIn(path)
  }
  return (
    <Menu>
      <MenuTrigger asChild>
        <Button variant="ghost" size="sm">
          <Folder className="icon" />
          <span className="cut">{nameOf(chosen)}</span>
          <ChevronDown className="icon" />
        </Button>
      </MenuTrigger>
      <MenuContent>
        {workspaces.map(({ workspaceId }) => (
          <MenuItem
            key={workspaceId}
            onSelect={() => conversations.uiWorkspace.startSession(workspaceId).catch(toastFailure)}
          >
            <Folder className="icon" />
            <span className="cut">{nameOf(workspaceId)}</span>
            {workspaceId === chosen && <Check className="icon push" aria-label="当前" />}
          </MenuItem>
        ))}
        {picker && (
          <>
            <MenuSeparator />
            <MenuItem onSelect={() => pick().catch(toastFailure)}>
              <FolderPlus className="icon" />
              选择其他文件夹…
            </MenuItem>
          </>
        )}
      </MenuContent>
    </Menu>
  )
}
