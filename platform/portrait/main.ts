import { readFile, writeFile } from 'node:fs/promises'
import { createInterface } from 'node:readline'
import { ffmpeg, frameOf } from '../cloud/studio/cutter.ts'
import { measure, renderFilm } from './films.ts'
import { filterOf } from './look.ts'

/**
 * The portrait runtime of this repository: a program in place of the shipped scripts, with the same command line.
 *   … render <request file>   beautifies a whole video
 *   … serve                   takes requests for previews, a line of JSON each, until its input ends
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

/** The frame that was shown last: trying other settings on it needn't read the video again. */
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

/** Does one piece of work and says how it ended. */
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
