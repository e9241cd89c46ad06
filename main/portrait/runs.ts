/*
 * Runs one preview or render at a time and keeps its job up to date. A run checks the source and
 * the runtime, writes a request file into a new folder and starts the scripts: previews go to the
 * warm worker, a render gets a process of its own. The flight marks the place as taken and carries
 * what a cancel needs. After each long step the run checks that it is still wanted, and in the end
 * it deletes the folder unless a render succeeded.
 */
import { stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { messageOf } from '#common/failure.ts'
import { endGroup, isFolder, readCapped, readJsonLines, startGroup } from '#platform/node/index.ts'
import { createPreviewWorker, type PreviewMode } from './preview-worker.ts'
import { checkUnchanged, type PortraitSource, type WorkFolders } from './sources.ts'

/**
 * Applies to each of the two files of a preview, not to their sum.
 */
const MOST_PREVIEW_BYTES = 12_000_000

/** The user's settings for the scripts. */
export type PortraitInput = { config: unknown; seconds: number }

export type PortraitJob = {
  owner: string
  sourceId: string
  /**
   * Goes from queued to running to done. An error or a cancel can end it from either of the first
   * two.
   */
  state: 'queued' | 'running' | 'done' | 'error' | 'canceled'
  mode?: PreviewMode | 'render'
  /** The job's work folder, and the video that a render leaves there. */
  folder?: string
  /**
   * Set when the scripts are about to start, so a path here doesn't mean that the video exists.
   * The state 'done' does.
   */
  target?: string
  started?: number
  progress?: PlainRecord
  receipt?: PlainRecord
  error?: string
}

type Runtime = { root: string; pythonRoot: string; siteRoot: string }
type Surroundings = {
  folders: WorkFolders
  /** Null while no user is signed in. */
  owner(): string | null
}
/**
 * The run in progress. Stop is replaced once there is a process to end, and ended resolves when
 * the cleanup is over.
 */
type Flight = { job: PortraitJob; canceled: boolean; stop(): void; ended: Promise<void> }

/**
 * File ending and media type by mode. The endings must match the names under which the scripts
 * write their results.
 */
const previewForm = { preview: ['png', 'image/png'], clip: ['mp4', 'video/mp4'] } as const

/** Runs the portrait scripts, one job at a time. */
export function createRuns({ root, pythonRoot, siteRoot }: Runtime, { folders, owner }: Surroundings) {
  const python = process.platform === 'win32' ? join(pythonRoot, 'python.exe') : join(siteRoot, 'morvia-python3')
  const cli = join(root, 'runtime/cli.py')
  // Points the interpreter to the given runtime and packages, keeps packages of the user's own
  // Python out, and avoids writing bytecode files.
  const env = {
    ...process.env,
    PYTHONHOME: pythonRoot,
    PYTHONPATH: siteRoot,
    PYTHONNOUSERSITE: '1',
    PYTHONDONTWRITEBYTECODE: '1',
  }
  const worker = createPreviewWorker({ python, cli, env })
  let flight: Flight | null = null
  /** The estimated duration of a full render, in seconds. */
  let estimate: { low: number; high: number } | undefined

  const isBusy = () => flight !== null
  const checkFree = () => {
    if (isBusy()) throw new Error('请等待当前任务结束')
  }
  // Stopping a process doesn't cover the steps around it, so the work asks this between its waits.
  const checkWanted = (job: PortraitJob, { canceled }: Flight) => {
    if (canceled || job.state === 'canceled') throw new Error('已取消')
  }

  async function checkRuntime() {
    const interpreter = await stat(python).catch(() => null)
    if (!interpreter?.isFile() || !(await isFolder(join(siteRoot, 'mediapipe'))))
      throw new Error('本地美化运行时缺失，请更新客户端')
  }

  const render = (request: string, job: PortraitJob, own: Flight): Promise<PlainRecord> =>
    new Promise((resolve, reject) => {
      // Ends the idle preview process, so that it doesn't run beside the render. The next preview
      // starts a cold one.
      worker.reset()
      const child = startGroup(python, ['-u', cli, 'render', request], { env, stdio: ['ignore', 'pipe', 'ignore'] })
      // From here on a cancel reaches the process; the promise then settles through its close
      // event.
      own.stop = () => endGroup(child)
      let receipt: PlainRecord | undefined
      let complaint = ''
      if (child.stdout)
        readJsonLines(child.stdout, {
          value(value) {
            if (!isRecord(value)) return
            const { event, ...rest } = value
            if (event === 'progress') job.progress = value
            if (event === 'done') receipt = rest
            if (event === 'error') complaint = String(value.message ?? '')
          },
          tooLong: own.stop,
        })
      child.once('error', reject)
      child.once('close', code => {
        // Both are required: an exit with code 0 without a receipt is a failure, and so is a
        // receipt followed by another code.
        if (code === 0 && receipt) resolve(receipt)
        else reject(new Error(complaint || '本地处理失败，请检查视频格式'))
      })
    })

  function preview(mode: PreviewMode, request: string, job: PortraitJob, own: Flight): Promise<PlainRecord> {
    // Canceling a preview ends the warm process too, as the worker has no way to drop a single
    // request.
    own.stop = worker.reset
    return worker.run(mode, request, progress => {
      job.progress = progress
    })
  }

  function learn(receipt: PlainRecord) {
    const { decoded_frame_cached: cached, processing_seconds: seconds, total_frames: frames } = receipt
    // A cached frame was processed faster than a render would be, and missing or zero values would
    // give a useless estimate. The earlier one is kept.
    if (cached || !seconds || !frames) return
    const all = Number(seconds) * Number(frames)
    // At 0.2 seconds per frame, 300 frames take 60 seconds, which gives a range from 42 to 102.
    estimate = { low: Math.round(all * 0.7), high: Math.round(all * 1.7) }
  }

  async function readPreview(mode: PreviewMode, target: string, receipt: PlainRecord) {
    const [ending, type] = previewForm[mode]
    const read = async (which: 'original' | 'after') => {
      const bytes = await readCapped(`${target}-${which}.${ending}`, MOST_PREVIEW_BYTES)
      if (!bytes) throw new Error('预览过大')
      return `data:${type};base64,${bytes.toString('base64')}`
    }
    const [original, after] = [await read('original'), await read('after')]
    // Clips don't change the estimate, but they return the one learned from an earlier picture.
    if (mode === 'preview') learn(receipt)
    return { original, after, ...receipt, ...(estimate && { estimated_full_seconds: estimate }) }
  }

  async function work(mode: PreviewMode | 'render', source: PortraitSource, input: PortraitInput, own: Flight) {
    const { job } = own
    // Checked before the work and again after it, so that a result isn't passed off as that of a
    // file that changed meanwhile.
    await checkUnchanged(source)
    await checkRuntime()
    const folder = await folders.make()
    // Noted at once, so that run can delete the folder even if the next step fails.
    job.folder = folder
    // A preview takes this as the start of two names, such as 'frame-original.png' and
    // 'frame-after.png'. A render writes to exactly this path.
    const target = join(folder, mode === 'preview' ? 'frame' : 'result.mp4')
    const request = join(folder, 'request.json')
    const content = JSON.stringify({ source: source.file, target, config: input.config, seconds: input.seconds })
    // The file names the user's video, so it is readable by the user alone.
    await writeFile(request, content, { mode: 0o600 })
    // Until now stop did nothing. A cancel during the preparation is noticed here, before a
    // process is started.
    checkWanted(job, own)
    Object.assign(job, { state: 'running', target, started: Date.now(), mode })
    const receipt = await (mode === 'render' ? render(request, job, own) : preview(mode, request, job, own))
    checkWanted(job, own)
    // The scripts may have run for minutes. The result is dropped if another account or session
    // has begun meanwhile.
    if (owner() !== job.owner) throw new Error('登录账号已变化')
    await checkUnchanged(source)
    const result = mode === 'render' ? receipt : await readPreview(mode, target, receipt)
    // Reading the preview files takes time as well, and a cancel during it must not be overwritten
    // with 'done'.
    checkWanted(job, own)
    Object.assign(job, { state: 'done', receipt })
    return result
  }

  return {
    isBusy,
    checkFree,

    /** Returns the two pictures or clips of a preview with its receipt; a render leaves its video in the job's folder. */
    async run(
      mode: PreviewMode | 'render',
      source: PortraitSource,
      input: PortraitInput,
      job: PortraitJob,
    ): Promise<PlainRecord> {
      checkFree()
      let finish = () => {}
      const ended = new Promise<void>(resolve => {
        finish = resolve
      })
      const own: Flight = { job, canceled: false, stop() {}, ended }
      // Set without a wait after checkFree. A wait in between would let two runs start.
      flight = own
      try {
        return await work(mode, source, input, own)
      } catch (error) {
        // A canceled job stays canceled, although the stopped process makes the work fail as well.
        if (job.state !== 'canceled') Object.assign(job, { state: 'error', error: messageOf(error) })
        throw error
      } finally {
        // A finished render keeps its folder, because its video is saved or uploaded from there
        // later.
        const isKept = mode === 'render' && job.state === 'done'
        if (job.folder && !isKept) await folders.remove(job.folder).catch(() => {})
        // Cleared before ended resolves, so that whoever waited for a cancel finds the place free.
        flight = null
        finish()
      }
    },

    activity() {
      if (!flight) return { state: 'idle' }
      // The mode is unknown until the scripts start, so the preparation is shown as 'loading' with
      // 0 seconds elapsed.
      const { mode = 'loading', state, started, progress } = flight.job
      return { mode, state, elapsed: started === undefined ? 0 : (Date.now() - started) / 1000, progress }
    },

    /** Cancels a job, or the running one. Resolves once its processes have ended. */
    async cancel(job = flight?.job): Promise<void> {
      if (!job) return
      job.state = 'canceled'
      // Another job holds the flight or none does, so there is no process of this job to stop.
      if (flight?.job !== job) return
      flight.canceled = true
      flight.stop()
      await flight.ended
    },

    forget() {
      // The estimate goes with the process, since it was learned from a video of the session that
      // ends.
      worker.reset()
      estimate = undefined
    },
  }
}
