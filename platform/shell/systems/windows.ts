import { win32 } from 'node:path'
import { asciiJSON, readText, scriptArguments, silence, windowsPowerShell, writeAnswer } from '#platform/node/index.ts'
import type { Filter } from '../index.ts'
import type { Command, System } from './contract.ts'

const folder = process.env.SystemRoot ?? 'C:\\Windows'
const { system, program: powerShell } = windowsPowerShell(folder)

/**
 * A PowerShell script around the dialog's `steps`, which read $asked and set $answer. The invisible owner window keeps
 * the dialog above the browser. It has to be the first one: Windows hides that together with the console.
 */
const dialog = (steps: string, asked: object): Command => ({
  program: powerShell,
  args: scriptArguments(`${silence}
$answer = ''
${readText}
  $asked = ConvertFrom-Json $text
  Add-Type -AssemblyName System.Windows.Forms
  [Windows.Forms.Application]::EnableVisualStyles()
  $owner = New-Object Windows.Forms.Form -Property @{
    TopMost = $true; ShowInTaskbar = $false; Opacity = 0; StartPosition = 'CenterScreen'
  }
  $owner.Show()
  $owner.Activate()
${steps}
${writeAnswer}`),
  input: asciiJSON(asked),
  console: true,
})

const SAVE = `
  $dialog = New-Object Windows.Forms.SaveFileDialog -Property @{
    Title = $asked.title; InitialDirectory = $asked.folder; FileName = $asked.name; Filter = $asked.filter
  }
  if ($dialog.ShowDialog($owner) -eq 'OK') { $answer = $dialog.FileName }`

const FOLDER = `
  $dialog = New-Object Windows.Forms.FolderBrowserDialog -Property @{
    Description = $asked.title; SelectedPath = $asked.folder
  }
  if ($dialog.ShowDialog($owner) -eq 'OK') { $answer = $dialog.SelectedPath }`

const TELL = `
  $null = [Windows.Forms.MessageBox]::Show($owner, $asked.message, $asked.title)`

/** Names and patterns, separated by bars. */
const filterOf = (filters: Filter[] = []) =>
  filters
    .flatMap(({ name, extensions }) => [name.replaceAll('|', ' '), extensions.map(end => `*.${end}`).join(';')])
    .join('|')

/** Explorer parses its command line by its own rules: an unquoted path ends at a comma. It usually exits with 1. */
const explorer = (before: string, path: string): Command => ({
  program: win32.join(folder, 'explorer.exe'),
  args: [`${before}"${path}"`],
  verbatim: true,
  ends: [0, 1],
})

export const windows: System = {
  openAddress: url => ({ program: win32.join(system, 'rundll32.exe'), args: ['url.dll,FileProtocolHandler', url] }),
  openFolder: path => explorer('', path),
  reveal: path => explorer('/select,', path),
  saveDialog: ({ title = '', folder = '', name = '', filters }) =>
    dialog(SAVE, { title, folder, name, filter: filterOf(filters) }),
  folderDialog: ({ title = '', folder = '' }) => dialog(FOLDER, { title, folder }),
  tell: (title, message) => dialog(TELL, { title, message }),
  noDialog: '系统的对话框未能打开，请重试',
}
