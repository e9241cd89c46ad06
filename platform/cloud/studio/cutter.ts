import { execFile } from 'node:child_process'
import { access, chmod, constants, mkdtemp, rm } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { limiter } from '#common/queues.ts'
import { invalidMedia } from '../core/jobs.ts'

/**
 * Loads a package on first use. `import()` would never settle if the test that has started the cloud ends meanwhile, and
 * neither would `close`.
 */
export const packages = createRequire(import.meta.url)
const inTurn = limiter(4)

/** The path of ffmpeg. Makes it executable in case the package's install script hasn't run. */
export async function ffmpegProgram(): Promise<string> {
  const { path }: { path: string } = packages('@ffmpeg-installer/ffmpeg')
  await access(path, constants.X_OK).catch(() => chmod(path, 0o755))
  return path
}

/**
 * Runs ffmpeg and returns what it wrote to `-`. An error becomes `invalidMedia` with ffmpeg's message as the cause.
 * `args` must contain no text of users (filters could be injected): texts are painted as pictures.
 */
export const ffmpeg = (args: readonly (string | number)[], signal?: AbortSignal): Promise<Buffer> =>
  inTurn(async () => {
    const path = await ffmpegProgram()
    signal?.throwIfAborted()
    const all = ['-v', 'error', '-nostdin', '-y', ...args.map(String)]
    return new Promise((resolve, reject) => {
      const options = { encoding: 'buffer', maxBuffer: 256 * 1024 * 1024 } as const
      const child = execFile(path, all, options, (error, output, complaint) => {
        signal?.removeEventListener('abort', stop)
        if (signal?.aborted) reject(signal.reason)
        else if (error) reject(Object.assign(invalidMedia(), { cause: String(complaint) || error }))
        else resolve(output)
      })
      const stop = () => child.kill('SIGKILL')
      signal?.addEventListener('abort', stop)
    })
  })

/** Runs `work` with a temporary folder, which is removed afterwards. */
export async function withWorkFolder<T>(work: (folder: string) => Promise<T>): Promise<T> {
  const folder = await mkdtemp(join(tmpdir(), 'morvia-studio-'))
  try {
    return await work(folder)
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

const frameCodecs = { png: ['png', '-compression_level', 1], jpg: ['mjpeg', '-q:v', 4] }

/**
 * A film's frame at a time, rotated upright and at most `shortSide` pixels on its short side; beyond the end, the first
 * frame. Pictures count as films of one frame.
 */
export async function frameOf(
  file: string,
  seconds: number,
  options: { shortSide?: number; format?: keyof typeof frameCodecs; signal?: AbortSignal } = {},
): Promise<Buffer> {
  const { shortSide = 1080, format = 'png', signal } = options
  const fit = `scale=w='iw*min(1,${shortSide}/min(iw,ih))':h=-1`
  const output = ['-frames:v', 1, '-vf', fit, '-f', 'image2pipe', '-c:v', ...frameCodecs[format], '-']
  // The last frame begins a little before the film's end.
  for (const at of new Set([seconds, seconds - 0.3, 0])) {
    const frame = await ffmpeg([...(at > 0 ? ['-ss', at.toFixed(3)] : []), '-i', file, ...output], signal)
    if (frame.length > 0) return frame
  }
  throw invalidMedia()
}
