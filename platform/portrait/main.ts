import { spawn } from 'node:child_process'
import { readFile, writeFile } from 'node:fs/promises'
import { createInterface } from 'node:readline'
import { restorePortraitConfig } from '#common/creation/portrait.ts'
import { mediaFacts } from '#platform/cloud/facts/index.ts'
import { ffmpeg, ffmpegProgram, frameOf } from '#platform/cloud/studio/cutter.ts'

/**
 * The settings as an ffmpeg filter, without face detection: smooths and brightens the whole picture. Thresholds keep
 * edges such as hair, eyes and lettering sharp.
 */
function filterOf(config: unknown): string {
  const { smooth, whiten, clarity, temperature } = restorePortraitConfig(config)
  const filters = [
    smooth > 0 && `smartblur=lr=${(0.8 + smooth / 28).toFixed(2)}:ls=${(0.4 + smooth / 170).toFixed(2)}:lt=8`,
    clarity > 0 && `unsharp=5:5:${(clarity / 110).toFixed(2)}`,
    (whiten > 0 || clarity > 0) &&
      `eq=brightness=${(whiten / 1400).toFixed(3)}:gamma=${(1 + whiten / 400).toFixed(3)}:contrast=${(1 + clarity / 900).toFixed(3)}`,
    temperature !== 0 && `colorbalance=rm=${(temperature / 400).toFixed(3)}:bm=${(-temperature / 400).toFixed(3)}`,
  ]
  return filters.filter(Boolean).join(',') || 'null'
}

type Progress = { percent: number; remaining: number }

/** Runs ffmpeg on a film of `seconds` and reports its progress. */
async function renderFilm(args: string[], seconds: number, onProgress: (progress: Progress) => void): Promise<void> {
  const all = ['-v', 'error', '-nostdin', '-y', ...args.slice(0, -1), '-progress', 'pipe:1', ...args.slice(-1)]
  const child = spawn(await ffmpegProgram(), all, { stdio: ['ignore', 'pipe', 'pipe'] })
  // After a kill of the program this process ends at its next write to the broken pipe; ffmpeg must end with it.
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

/** The length of a film. */
async function measure(file: string): Promise<{ seconds: number; frames: number }> {
  const facts = await mediaFacts(file).catch(() => null)
  if (facts?.family !== 'video') throw new Error('无法读取视频，请换用 MP4 格式')
  const seconds = facts.duration ?? 0
  return { seconds, frames: Math.max(1, Math.round(seconds * FRAME_RATE)) }
}

/**
 * The portrait runtime of this repository, which stands in for the shipped scripts with the same command line.
 *   … render <request file>   beautifies a whole video
 *   … serve                   answers requests for previews, JSON lines on standard input, until it ends
 */

type Request = { source: string; target: string; config: unknown; seconds: number }
const CLIP_SECONDS = 3

const say = (message: object) => process.stdout.write(`${JSON.stringify(message)}\n`)
const progress = (values: object) => say({ event: 'progress', ...values })
const readRequest = async (file: string): Promise<Request> => JSON.parse(await readFile(file, 'utf8'))
const messageOf = (error: unknown) => (error instanceof Error && error.message) || '本地处理失败'

async function render({ source, target, config }: Request) {
  const { seconds, frames } = await measure(source)
  const started = performance.now()
  const video = ['-vf', filterOf(config), '-c:v', 'libx264', '-preset', 'veryfast', '-crf', '20', '-pix_fmt', 'yuv420p']
  const sound = ['-map', '0:v:0', '-map', '0:a:0?', '-c:a', 'aac', '-b:a', '160k']
  await renderFilm(['-i', source, ...sound, ...video, '-movflags', '+faststart', target], seconds, progress)
  return { total_frames: frames, processing_seconds: (performance.now() - started) / 1000 / frames }
}

/** Caches the last decoded frame, so that trying other settings on it needn't decode the video again. */
let decoded: { key: string; frames: number; frame: Buffer } | undefined

async function preview({ source, target, config, seconds }: Request) {
  const key = `${source}:${seconds}`
  const known = decoded?.key === key ? decoded : undefined
  const { frames, frame } = known ?? { ...(await measure(source)), frame: await frameOf(source, seconds) }
  decoded = { key, frames, frame }
  const started = performance.now()
  const original = `${target}-original.png`
  await writeFile(original, frame, { mode: 0o600 })
  await ffmpeg(['-i', original, '-vf', filterOf(config), '-frames:v', 1, `${target}-after.png`])
  const processing = (performance.now() - started) / 1000
  return { decoded_frame_cached: known !== undefined, processing_seconds: processing, total_frames: frames }
}

async function clip({ source, target, config, seconds }: Request) {
  const from = Math.max(0, Math.min(seconds, (await measure(source)).seconds - CLIP_SECONDS))
  const small = "scale=w='trunc(iw*min(1,540/min(iw,ih))/2)*2':h=-2"
  const cut = (filter: string, ending: string) => {
    const video = ['-vf', `${small},${filter}`, '-c:v', 'libx264', '-preset', 'veryfast', '-pix_fmt', 'yuv420p']
    return ffmpeg(['-ss', from, '-t', CLIP_SECONDS, '-i', source, ...video, '-c:a', 'aac', `${target}-${ending}.mp4`])
  }
  await Promise.all([cut('null', 'original'), cut(filterOf(config), 'after')])
  return {}
}

/** Runs a request and reports its result or failure. */
async function answer(work: () => Promise<object>): Promise<boolean> {
  try {
    say({ event: 'done', ...(await work()) })
    return true
  } catch (error) {
    say({ event: 'error', message: messageOf(error) })
    return false
  }
}

const [, , , , mode, file = ''] = process.argv
if (mode === 'render') process.exitCode = (await answer(async () => render(await readRequest(file)))) ? 0 : 1
else
  for await (const line of createInterface({ input: process.stdin })) {
    const { mode: wanted, request } = JSON.parse(line) as { mode: string; request: string }
    await answer(async () => (wanted === 'clip' ? clip : preview)(await readRequest(request)))
  }
