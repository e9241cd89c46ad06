import { spawn } from 'node:child_process'
import { chmod, copyFile, cp, mkdtemp } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import type { FromHelper, ToHelper } from './helper/contract.ts'
import { RELEASE_CONFIG } from './manifest.ts'

/** The helper's module, in the folder that is copied with all that it needs. */
const MODULES = 'updater'
const ENTRY = 'helper.mjs'

/**
 * Starts the update helper from copies of its modules and engine in `cache`, so that it uses no file of the
 * installation that it will replace.
 */
export async function startHelper({ cache, files, engine }: { cache: string; files: string; engine: string }) {
  const folder = await mkdtemp(join(cache, 'helper-'))
  const executable = join(folder, basename(engine))
  await copyFile(join(files, RELEASE_CONFIG), join(folder, RELEASE_CONFIG))
  await cp(join(files, MODULES), join(folder, MODULES), { recursive: true })
  await copyFile(engine, executable)
  await chmod(executable, 0o700)

  const { NODE_OPTIONS: _, ...env } = process.env
  const child = spawn(executable, [join(folder, MODULES, ENTRY)], {
    cwd: folder,
    detached: true,
    windowsHide: true,
    env,
    stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
  })
  let lost = false
  // Without this listener an early failure would be an uncaught error.
  child.on('error', () => {
    lost = true
  })

  return {
    /** Sends a message and waits for its answer. */
    ask(message: ToHelper, answer: FromHelper['type'], ms: number): Promise<void> {
      return new Promise((resolve, reject) => {
        const end = (failure?: string) => {
          clearTimeout(timer)
          child.off('message', hear).off('error', fail).off('disconnect', fail)
          if (failure) reject(new Failure(failure))
          else resolve()
        }
        const hear = (heard: unknown) => {
          if (!isRecord(heard)) return
          if (heard.type === answer) end()
          if (heard.type === 'failed') end('无法准备更新，请确认安装位置可写且磁盘空间充足')
        }
        const fail = () => end('更新助手启动失败，请重试')
        const timer = setTimeout(() => end('更新准备超时，请重试'), ms)
        // "disconnect" comes after the last message, also when the process has already exited.
        child.on('message', hear).on('error', fail).on('disconnect', fail)
        if (lost || !child.connected) fail()
        else child.send(message)
      })
    },

    /** Detaches from the helper. One without a "commit" cleans up and exits. */
    leave() {
      if (child.connected) child.disconnect()
      child.unref()
    },

    kill: () => void child.kill('SIGKILL'),
  }
}
