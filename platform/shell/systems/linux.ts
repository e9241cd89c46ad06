import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Filter } from '../index.ts'
import type { Command, PathQuestion, System } from './contract.ts'

/** The exit code of a cancelled dialog. By default it is the same as for a dialog that can't be opened. */
const CANCELLED = 66

const { LC_ALL, LC_CTYPE, LANG } = process.env
/** zenity and the browser need a UTF-8 locale for Chinese file names. */
export const letters: Record<string, string> = /utf-?8/i.test(LC_ALL || LC_CTYPE || LANG || '')
  ? {}
  : { LC_ALL: 'C.UTF-8' }

const zenity = (args: string[]): Command => ({
  program: 'zenity',
  args,
  // Its buttons are labelled in the program's language, whatever the desktop's is.
  env: {
    ...letters,
    LANGUAGE: 'zh_CN',
    // As a Wayland window it may reach beyond a small screen, with its buttons.
    ...(process.env.DISPLAY && { GDK_BACKEND: 'x11' }),
    ZENITY_CANCEL: `${CANCELLED}`,
    ZENITY_ESC: `${CANCELLED}`,
  },
  ends: [0, CANCELLED],
})

const filterArguments = (filters: Filter[] = []) =>
  filters.map(({ name, extensions }) => {
    const patterns = extensions.flatMap(end => (end === '*' ? '*' : [`*.${end}`, `*.${end.toUpperCase()}`]))
    return `--file-filter=${name} | ${patterns.join(' ')}`
  })

const choose = ({ title, folder, name = '', filters }: PathQuestion, args: string[]) =>
  zenity([
    ...['--file-selection', ...args],
    ...(title ? [`--title=${title}`] : []),
    // A path with a trailing slash is the starting folder, the rest the suggested name.
    ...(folder || name ? [`--filename=${folder ? join(folder, '/') : ''}${name}`] : []),
    ...filterArguments(filters),
  ])

const FILE_MANAGER = [
  ...['--session', '--print-reply', '--dest=org.freedesktop.FileManager1', '/org/freedesktop/FileManager1'],
  'org.freedesktop.FileManager1.ShowItems',
]

const open = (target: string) => ({ program: 'xdg-open', args: [target] })

export const linux: System = {
  openAddress: open,
  openFolder: open,
  reveal: path => ({
    program: 'dbus-send',
    // A comma would separate two entries of the list.
    args: [...FILE_MANAGER, `array:string:${pathToFileURL(path).href.replaceAll(',', '%2C')}`, 'string:'],
  }),
  saveDialog: question => choose({ title: '保存到', ...question }, ['--save', '--confirm-overwrite']),
  folderDialog: question => choose({ title: '选择文件夹', ...question, filters: [] }, ['--directory']),
  tell: (title, message) => zenity(['--error', '--no-markup', '--width=360', `--title=${title}`, `--text=${message}`]),
  noDialog: '对话框未能打开。它需要 zenity，可以这样安装：sudo apt install zenity',
}
