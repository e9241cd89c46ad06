import type { DesktopShell } from '../../index.ts'
import { createSystemDialogs } from '../../systems/index.ts'
import type { ScriptedUser } from './scripted-user.ts'

type Dialogs = Pick<DesktopShell, 'openDialog' | 'saveDialog' | 'message'> & {
  /** Shows a message without the browser, as when that can't start. */
  tell(title: string, message: string): Promise<unknown>
  /** Closes the open dialogs when the program exits. */
  dismissAll(): void
}

/** Dialogs that the browser shows, above its own windows. */
type OwnDialogs = {
  message: DesktopShell['message']
  openFiles: DesktopShell['openDialog']
}

/** The program's dialogs. In a headless run they are cancelled, unless a test answers them. */
export function createDialogs(options: { headless: boolean; scriptedUser: ScriptedUser; own: OwnDialogs }): Dialogs {
  const { headless, scriptedUser, own } = options
  const system = createSystemDialogs()

  return {
    tell: system.tell,
    dismissAll: system.dismissAll,
    async openDialog(owner, asked) {
      const scripted = await scriptedUser.ask('open', { ...asked })
      if (scripted !== undefined) return [scripted ?? []].flat().map(String)
      if (headless) return []
      if (!asked.folder) return own.openFiles(owner, asked)
      // For the system's dialogs `folder` means the starting folder.
      const { folder: _, ...question } = asked
      return [(await system.folder(question)) ?? []].flat()
    },
    async saveDialog(_, asked) {
      const scripted = await scriptedUser.ask('save', { ...asked })
      if (scripted !== undefined) return scripted === null ? null : String(scripted)
      return headless ? null : system.save(asked)
    },
    async message(owner, asked) {
      const { message, buttons = ['好'] } = asked
      // Closing the box without an answer counts as the last button, which cancels.
      const last = buttons.length - 1
      const scripted = await scriptedUser.ask('message', { ...asked })
      if (scripted !== undefined) {
        const index = typeof scripted === 'number' ? scripted : buttons.indexOf(String(scripted))
        if (index < 0 || index > last) throw new Error(`The box "${message}" has no button "${scripted}"`)
        return index
      }
      return headless ? last : own.message(owner, asked)
    },
  }
}
