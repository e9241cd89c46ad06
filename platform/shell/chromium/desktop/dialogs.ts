import type { DesktopShell, Window } from '../../index.ts'
import { createSystemDialogs, questionOf, x11Dialogs } from '../../systems/index.ts'
import type { Rehearsal } from './rehearsal.ts'

type Dialogs = Pick<DesktopShell, 'openDialog' | 'saveDialog' | 'message'> & {
  /** What the user has to know when no browser can show it. */
  tell(title: string, message: string): Promise<unknown>
  /** The program ends: no dialog may outlive it. */
  dismissAll(): void
}

/** What the browser can show by itself: message boxes, and the dialog that opens files. */
export type OwnDialogs = {
  message: DesktopShell['message']
  openFiles: DesktopShell['openDialog']
}

/** The user's dialogs. Without a display they're cancelled, unless a test answers. */
export function createDialogs(options: {
  headless: boolean
  rehearsal: Rehearsal
  /** Preferred wherever the browser's windows can't have a dialog of another program above them. */
  own: OwnDialogs | null
  /** The system's id of a window, which the dialog then belongs to. */
  systemId(owner: Window): string | null
}): Dialogs {
  const { headless, rehearsal, own } = options
  const system = createSystemDialogs()
  const windowOf = (owner: Window | null) => owner && options.systemId(owner)

  return {
    tell: system.tell,
    dismissAll: system.dismissAll,
    async openDialog(owner, asked) {
      const rehearsed = await rehearsal.ask('open', { ...asked })
      if (rehearsed !== undefined) return [rehearsed ?? []].flat().map(String)
      if (headless) return []
      // To the system's dialogs a folder is the place where they begin.
      const { folder, ...rest } = asked
      const question = { ...rest, window: windowOf(owner) }
      if (folder) return [(await system.folder(question)) ?? []].flat()
      if (own) return own.openFiles(owner, asked)
      const { text } = await system.show(x11Dialogs.files(questionOf(question), asked.multiple ?? false))
      return text ? text.split('\n') : []
    },
    async saveDialog(owner, asked) {
      const rehearsed = await rehearsal.ask('save', { ...asked })
      if (rehearsed !== undefined) return rehearsed === null ? null : String(rehearsed)
      return headless ? null : system.save({ ...asked, window: windowOf(owner) })
    },
    async message(owner, asked) {
      const { title = '', message, detail, buttons = ['好'], careful = false } = asked
      // Whoever closes the box without an answer wants nothing to happen.
      const last = buttons.length - 1
      const rehearsed = await rehearsal.ask('message', { ...asked })
      if (rehearsed !== undefined) {
        const index = typeof rehearsed === 'number' ? rehearsed : buttons.indexOf(String(rehearsed))
        if (index < 0 || index > last) throw new Error(`The box "${message}" has no button "${rehearsed}"`)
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
