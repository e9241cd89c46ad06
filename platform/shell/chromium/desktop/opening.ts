import { execFile, spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { dirname } from 'node:path'
import { pathToFileURL } from 'node:url'
import { promisify } from 'node:util'
import type { DesktopShell } from '../../index.ts'
import type { Rehearsal } from './rehearsal.ts'

const run = promisify(execFile)

/** Hands addresses, folders and files to the desktop's other programs. Without a display they're only written down. */
export function createOpening(options: {
  headless: boolean
  rehearsal: Rehearsal
}): Pick<DesktopShell, 'openAddress' | 'openFolder' | 'reveal'> {
  const { headless, rehearsal } = options

  async function open(target: string) {
    rehearsal.log.push({ opened: target })
    if (!headless) await handOver(target)
  }
  return {
    openAddress: open,
    async openFolder(path) {
      if (!existsSync(path)) return false
      return open(path).then(
        () => true,
        () => false,
      )
    },
    async reveal(path) {
      rehearsal.log.push({ revealed: path })
      if (headless) return
      // The list's separator may stand in a file's name.
      const file = pathToFileURL(path).href.replaceAll(',', '%2C')
      const manager = [
        '--session',
        '--print-reply',
        '--dest=org.freedesktop.FileManager1',
        '/org/freedesktop/FileManager1',
      ]
      const call = ['org.freedesktop.FileManager1.ShowItems', `array:string:${file}`, 'string:']
      await run('dbus-send', [...manager, ...call]).catch(() => run('xdg-open', [dirname(path)]))
    },
  }
}

/** Some programs keep the opener waiting for as long as they run: without a complaint by then, they have opened. */
const COMPLAINT_MS = 3000

function handOver(target: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const opener = spawn('xdg-open', [target], { stdio: 'ignore', detached: true })
    opener.unref()
    const timer = setTimeout(resolve, COMPLAINT_MS)
    const settle = (error: Error | null) => {
      clearTimeout(timer)
      if (error) reject(error)
      else resolve()
    }
    opener.once('error', settle)
    opener.once('exit', code => settle(code ? new Error(`The system could not open ${target}`) : null))
  })
}
