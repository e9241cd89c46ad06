import { type ChildProcess, execFile } from 'node:child_process'
import { statSync } from 'node:fs'
import type { DesktopShell, Filter, Window } from '../../index.ts'
import type { DialogKind, Rehearsal } from './rehearsal.ts'

type Dialogs = Pick<DesktopShell, 'openDialog' | 'saveDialog' | 'message'> & {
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
  const open = new Set<ChildProcess>()

  /** The text that zenity prints, and whether its first button was pressed. */
  function zenity(owner: Window | null, args: string[]): Promise<{ accepted: boolean; text: string }> {
    const id = owner && options.systemId(owner)
    const attached = id ? ['--modal', `--attach=${id}`] : []
    return new Promise((resolve, reject) => {
      const dialog = execFile('zenity', [...args, ...attached], (error, stdout) => {
        open.delete(dialog)
        const code = error?.code
        if (error && typeof code !== 'number') {
          reject(new Error('对话框需要 zenity，请先安装：sudo apt install zenity', { cause: error }))
        } else resolve({ accepted: !error, text: stdout.replace(/\n$/, '') })
      })
      open.add(dialog)
    })
  }

  async function files(
    kind: DialogKind,
    owner: Window | null,
    asked: Parameters<DesktopShell['openDialog']>[1],
    args: string[],
  ): Promise<string[]> {
    const rehearsed = await rehearsal.ask(kind, { ...asked })
    if (rehearsed !== undefined) return [rehearsed ?? []].flat().map(String)
    if (headless) return []
    if (own && kind === 'open' && !asked.folder) return own.openFiles(owner, asked)
    const { accepted, text } = await zenity(owner, ['--file-selection', '--separator=\n', ...args])
    return accepted && text ? text.split('\n') : []
  }

  return {
    dismissAll() {
      for (const dialog of open) dialog.kill()
    },
    openDialog: (owner, asked) =>
      files('open', owner, asked, [
        ...common(asked),
        ...(asked.folder ? ['--directory'] : filterArguments(asked.filters)),
        ...(asked.multiple ? ['--multiple'] : []),
      ]),
    async saveDialog(owner, asked) {
      const args = ['--save', '--confirm-overwrite', ...common(asked), ...filterArguments(asked.filters)]
      return (await files('save', owner, asked, args))[0] ?? null
    },
    async message(owner, asked) {
      const { title = '', message, detail, buttons = ['好'] } = asked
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
      const common = [`--title=${title}`, `--text=${text}`, '--no-markup', '--width=360', `--ok-label=${buttons[0]}`]
      if (last === 0) return zenity(owner, ['--info', ...common]).then(() => 0)
      const others = buttons.slice(1, -1).map(label => `--extra-button=${label}`)
      const answer = await zenity(owner, ['--question', ...common, `--cancel-label=${buttons[last]}`, ...others])
      if (answer.accepted) return 0
      const pressed = buttons.indexOf(answer.text)
      return pressed > 0 ? pressed : last
    },
  }
}

const common = ({ title, path }: { title?: string; path?: string }) => [
  ...(title ? [`--title=${title}`] : []),
  // A folder is opened, anything else is a proposed name.
  ...(path ? [`--filename=${path}${isFolder(path) ? '/' : ''}`] : []),
]

const isFolder = (path: string) => statSync(path, { throwIfNoEntry: false })?.isDirectory() === true

const filterArguments = (filters: Filter[] = []) =>
  filters.map(({ name, extensions }) => {
    const patterns = extensions.flatMap(end => (end === '*' ? '*' : [`*.${end}`, `*.${end.toUpperCase()}`]))
    return `--file-filter=${name} | ${patterns.join(' ')}`
  })
