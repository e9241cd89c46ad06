import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline'
import { mediaFacts } from '../cloud/facts/index.ts'
import { ffmpegProgram } from '../cloud/studio/cutter.ts'

export type Progress = { percent: number; remaining: number }

/** Runs ffmpeg over a film of `seconds` and says how far it is. */
export async function renderFilm(
  args: string[],
  seconds: number,
  onProgress: (progress: Progress) => void,
): Promise<void> {
  const all = ['-v', 'error', '-nostdin', '-y', ...args.slice(0, -1), '-progress', 'pipe:1', ...args.slice(-1)]
  const child = spawn(await ffmpegProgram(), all, { stdio: ['ignore', 'pipe', 'pipe'] })
  // Where the program was killed, the next line can't be written and this process ends; ffmpeg would work on.
  process.once('exit', () => child.kill('SIGKILL'))
  const started = performance.now()
  let complaint = ''
  child.stderr.setEncoding('utf8').on('data', (part: string) => {
    complaint = (complaint + part).slice(-500)
  })
  createInterface({ input: child.stdout }).on('line', line => {
    const made = Number(/^out_time_us=(\d+)/.exec(line)?.[1] ?? 0) / 1e6
    if (made <= 0 || seconds <= 0) return
    const part = Math.min(1, made / seconds)
    const passed = (performance.now() - started) / 1000
    onProgress({ percent: Math.round(part * 100), remaining: Math.round((passed / part) * (1 - part)) })
  })
  await new Promise<void>((resolve, reject) => {
    child.once('error', reject)
    child.once('close', code => (code === 0 ? resolve() : reject(new Error(complaint.trim()))))
  })
}

const FRAME_RATE = 25

/** How long a film is. */
export async function measure(file: string): Promise<{ seconds: number; frames: number }> {
  const facts = await mediaFacts(file).catch(() => null)
  if (facts?.family !== 'video') throw new Error('无法读取视频，请换用 MP4 格式')
  const seconds = facts.duration ?? 0
  return { seconds, frames: Math.max(1, Math.round(seconds * FRAME_RATE)) }
}
