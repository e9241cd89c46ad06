import type { DesktopShell, Window } from '../../index.ts'
import { createSystemDialogs, questionOf, x11Dialogs } from '../../systems/index.ts'
import type { ScriptedUser } from './scripted-user.ts'

type Dialogs = Pick<DesktopShell, 'openDialog' | 'saveDialog' | 'message'> & {
  /** Shows a message without the browser, as when that can't start. */
  tell(title: string, message: string): Promise<unknown>
  /** Closes the open dialogs when the program exits. */
  dismissAll(): void
}

/** Dialogs that the browser can show instead of the system. */
type OwnDialogs = {
  message: DesktopShell['message']
  openFiles: DesktopShell['openDialog']
}

/** The program's dialogs. In a headless run they are cancelled, unless a test answers them. */
export function createDialogs(options: {
  headless: boolean
  scriptedUser: ScriptedUser
  /** The program's name: the title of boxes that have none of their own. */
  name(): string
  /** Used where another program's dialog couldn't be kept above the browser's windows. */
  own: OwnDialogs | null
  /** The system's id of the dialog's parent window. */
  systemId(owner: Window): string | null
}): Dialogs {
  const { headless, scriptedUser, own } = options
  const system = createSystemDialogs()
  const windowOf = (owner: Window | null) => owner && options.systemId(owner)

  return {
    tell: system.tell,
    dismissAll: system.dismissAll,
    async openDialog(owner, asked) {
      const scripted = await scriptedUser.ask('open', { ...asked })
      if (scripted !== undefined) return [scripted ?? []].flat().map(String)
      if (headless) return []
      // For the system's dialogs `folder` means the starting folder.
      const { folder, ...rest } = asked
      const question = { ...rest, window: windowOf(owner) }
      if (folder) return [(await system.folder(question)) ?? []].flat()
      if (own) return own.openFiles(owner, asked)
      const { text } = await system.show(x11Dialogs.files(questionOf(question), asked.multiple ?? false))
      return text ? text.split('\n') : []
    },
    async saveDialog(owner, asked) {
      const scripted = await scriptedUser.ask('save', { ...asked })
      if (scripted !== undefined) return scripted === null ? null : String(scripted)
      return headless ? null : system.save({ ...asked, window: windowOf(owner) })
    },
    async message(owner, asked) {
      const { title = options.name(), message, detail, buttons = ['好'], careful = false } = asked
      // Closing the box without an answer counts as the last button, which cancels.
      const last = buttons.length - 1
      const scripted = await scriptedUser.ask('message', { ...asked })
      if (scripted !== undefined) {
        const index = typeof scripted === 'number' ? scripted : buttons.indexOf(String(scripted))
        if (index < 0 || index > last) throw new Error(`The box "${message}" has no button "${scripted}"`)
        return index
      }
      if (headless) return last
      if (own) return own.message(owner, asked)
      const text = [message, detail].filter(Boolean).join('\n\n')
      const answer = await system.show(x11Dialogs.message({ title, text, buttons, careful }, windowOf(owner)))
      if (answer.code === 0) return 0
      const pressed = buttons.indexOf(answer.text)
      return pressed > 0 ? pressed : last
    },
  }
}
