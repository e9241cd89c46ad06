/*
 * Offers previews, renders, uploads and saving of beautified videos for the signed-in account. A
 * video becomes a source by being chosen, downloaded or remembered after an upload; runs then
 * processes it, and a render's result stays in its job's folder until reset. Each operation notes
 * the account at its start and compares it again after waiting, so that results don't pass from
 * one session to the next. The epoch does the same for cancels. Reset ends the work first and then
 * deletes the files.
 */
import { randomUUID } from 'node:crypto'
import { constants } from 'node:fs'
import { copyFile, realpath, stat } from 'node:fs/promises'
import { basename, join, parse } from 'node:path'
import type { SnapshotSource } from '#common/account.ts'
import type { SaveOutcome, UploadRequest } from '#common/bridge/records.ts'
import { isId, isRecord, type PlainRecord } from '#common/checks.ts'
import { isCloudError } from '#common/cloud/exchange.ts'
import { codeOf } from '#common/failure.ts'
import { readCapped } from '#platform/node/index.ts'
import type { DesktopShell, Window } from '#platform/shell/index.ts'
import type { CloudClient } from '../cloud/index.ts'
import type { MediaSource } from '../media/tickets.ts'
import { createRuns, type PortraitInput, type PortraitJob } from './runs.ts'
import { checkUnchanged, createSources, createWorkFolders, type PortraitSource } from './sources.ts'

/**
 * Limits both the finished video that is uploaded and the uploaded video that is kept as a copy.
 */
const MOST_UPLOAD_BYTES = 256 * 1024 * 1024
const MOST_CHOSEN_BYTES = 2 * 1024 * 1024 * 1024

export type PortraitOptions = {
  shell: Pick<DesktopShell, 'openDialog' | 'saveDialog' | 'folders'>
  window(): Window | null
  snapshot: SnapshotSource
  /** The portrait scripts, the Python runtime and its packages. */
  root: string
  pythonRoot: string
  siteRoot: string
  onSaved(path: string): void
  media: MediaSource
  readMedia(value: string, assetId: string): Promise<Uint8Array>
  upload: CloudClient['upload']
}

export type PortraitService = ReturnType<typeof createPortrait>

/** Beautifies the people in a video, locally. All its state belongs to one account and session. */
export function createPortrait(options: PortraitOptions) {
  const { shell, window, snapshot, onSaved, media, readMedia, upload } = options
  const folders = createWorkFolders(join(shell.folders.userData, 'portrait-work'))
  // Joins user and generation, so a new session of the same user is a different owner: 'abc:1'
  // becomes 'abc:2'. Null means that nobody is signed in.
  const ownerNow = () => {
    const now = snapshot()
    return now?.user ? `${now.user.id}:${now.generation}` : null
  }
  const runs = createRuns(options, { folders, owner: ownerNow })
  const sources = createSources(folders)
  // Holds renders, including those made by prepare. Preview jobs aren't entered, so status, save
  // and cancel can't find them by an id.
  const jobs = new Map<string, PortraitJob>()
  // Results of prepare by owner, asset and settings. Failures aren't stored, so a repeated call
  // tries again.
  const prepared = new Map<string, { assetId: string }>()
  /** Cancel counter: a download that was started under a lower count is dropped. */
  let epoch = 0

  function owner(): string {
    const now = ownerNow()
    if (now === null) throw new Error('请先登录')
    return now
  }
  /** The account of an operation, with checks that it is still signed in and the work not cancelled. */
  function begin() {
    // Both values are taken before the first wait of the operation. Taken later, they would
    // already contain the change that the checks have to notice.
    const [mine, started] = [owner(), epoch]
    const checkOwner = () => {
      if (ownerNow() !== mine) throw new Error('登录账号已变化')
    }
    return {
      owner: mine,
      checkOwner,
      check() {
        if (epoch !== started) throw new Error('已取消')
        checkOwner()
      },
      // The same conditions as check, worded for a copy that is still being written; keepCopy
      // receives it as its check.
      checkLoading() {
        if (epoch !== started || ownerNow() !== mine) throw new Error('素材加载已取消')
      },
    }
  }

  // An unknown id and a job of another session give the same error, so the caller learns nothing
  // about foreign jobs.
  function jobOf(id: unknown): PortraitJob {
    const job = typeof id === 'string' ? jobs.get(id) : undefined
    if (!job || job.owner !== ownerNow()) throw new Error('任务不可用')
    return job
  }
  const newJob = ({ id, owner }: PortraitSource): PortraitJob => ({ owner, sourceId: id, state: 'queued' })
  function register(source: PortraitSource): { id: string; job: PortraitJob } {
    const [id, job] = [randomUUID(), newJob(source)]
    jobs.set(id, job)
    return { id, job }
  }

  // Gives the local copy of a cloud video. A known copy is used after a check that its file is
  // unchanged; otherwise the video is downloaded and kept.
  async function sourceOfAsset(assetId: unknown): Promise<PortraitSource> {
    const scope = begin()
    if (!isId(assetId)) throw new Error('请选择当前视频原片')
    const known = sources.copyOf(assetId, scope.owner)
    if (known) {
      await checkUnchanged(known)
      return known
    }
    const ticket = await media(assetId)
    if (isCloudError(ticket)) throw new Error(ticket.cloudError.message)
    const { asset, url } = ticket
    // The ticket must be for the requested asset and for a video, because its bytes are stored
    // under this asset id.
    if (asset?.id !== assetId || !['video', 'live_video'].includes(asset.kind)) throw new Error('原片不可用')
    const bytes = await readMedia(url, assetId)
    // The download may have taken long. After a cancel or a change of account its bytes are
    // dropped before a folder is made for them.
    scope.check()
    const copy = { owner: scope.owner, name: asset.name || '当前原片', assetId }
    return sources.keepCopy(copy, bytes, scope.checkLoading)
  }

  // Reads the rendered file and uploads it. The account is compared before the upload, so that a
  // video isn't sent for another user, and again after it, so that the new id isn't handed to one.
  async function uploadResult({ target }: PortraitJob, name: string, checkOwner: () => void) {
    const bytes = target ? await readCapped(target, MOST_UPLOAD_BYTES) : null
    if (!bytes) throw new Error('美化成片超过包装素材 256MB 限制，可保存到本机')
    checkOwner()
    const now = snapshot()
    // States for which session the upload is meant. The fallbacks are for the type; checkOwner has
    // just found the account signed in.
    const expectedSession = { ownerId: now?.user?.id ?? '', generation: now?.generation ?? 0 }
    const asset = await upload({ kind: 'live_video', name: `人像美化-${name || '视频'}`, bytes, expectedSession })
    if (isCloudError(asset)) throw new Error(asset.cloudError.message)
    checkOwner()
    if (!isRecord(asset) || !isId(asset.id)) throw new Error('美化素材未完成上传')
    return asset.id
  }

  // Both kinds of preview differ in the mode alone. The job is made for this one run and isn't
  // registered.
  const preview = (mode: 'preview' | 'clip') => async (input: unknown) => {
    const source = sources.of(record(input).sourceId, owner())
    return runs.run(mode, source, settingsOf(input), newJob(source))
  }

  async function reset(): Promise<void> {
    // Raised before the first wait, so that downloads under way fail their next check and add no
    // source after the clearing.
    epoch++
    runs.forget()
    prepared.clear()
    const dropped = sources.clear()
    // Waits until the running job has ended. Its folder shouldn't be deleted while a process still
    // writes to it.
    await runs.cancel()
    // Collected before the jobs are cleared, since they hold the only reference here to the
    // folders of finished renders. Jobs without a folder add nothing.
    const kept = [...jobs.values()].flatMap(({ folder }) => folder ?? [])
    jobs.clear()
    // Files that are still open are deleted at the next start.
    await Promise.allSettled([...kept, ...dropped].map(folders.remove))
  }

  return {
    reset,
    activity() {
      // Called for its error: without a signed-in user there is no activity to tell.
      owner()
      return runs.activity()
    },
    preview: preview('preview'),
    clip: preview('clip'),

    /** Called after every upload: keeps a copy of filmed videos for previews. */
    async rememberUpload(input: Pick<UploadRequest, 'kind' | 'name' | 'bytes' | 'expectedSession'>, asset: unknown) {
      // Other kinds of upload and failed ones pass without an error, since this is called after
      // all of them.
      if (input.kind !== 'live_video' || !isRecord(asset) || !isId(asset.id)) return
      const scope = begin()
      const { bytes, name, expectedSession } = input
      // The upload may have begun in an earlier session. Its bytes must not become a source of the
      // present account.
      if (expectedSession && `${expectedSession.ownerId}:${expectedSession.generation}` !== scope.owner)
        throw new Error('登录账号已变化')
      if (!(bytes instanceof Uint8Array) || bytes.length === 0 || bytes.length > MOST_UPLOAD_BYTES)
        throw new Error('原片缓存不可用')
      const copy = { owner: scope.owner, name, assetId: asset.id }
      const added = await sources.keepCopy(copy, bytes, scope.checkLoading)
      // Spares the copy just added and those that a registered job refers to, because save checks
      // the source again.
      const isNeeded = (id: string) => id === added.id || [...jobs.values()].some(({ sourceId }) => sourceId === id)
      // A running preview isn't among the jobs, so its source would look unneeded. While anything
      // runs, pruning waits for a later upload.
      if (!runs.isBusy()) await sources.prune(isNeeded)
    },

    async current(input: unknown): Promise<{ id: string; name: string }> {
      const { id, name } = await sourceOfAsset(record(input).assetId)
      return { id, name }
    },

    /** Renders a video and uploads the result. Memoised by video and settings. */
    async prepare(input: unknown): Promise<{ assetId: string }> {
      const scope = begin()
      const { assetId, config } = record(input)
      // Settings are compared by their JSON text, so an equal object made anew finds the earlier
      // result. The owner in the key keeps sessions apart.
      const key = `${scope.owner}:${assetId}:${JSON.stringify(config)}`
      const known = prepared.get(key)
      if (known) return known
      const source = await sourceOfAsset(assetId)
      scope.check()
      // Comes before register, so that a refused call leaves no queued job behind.
      runs.checkFree()
      const { job } = register(source)
      await runs.run('render', source, settingsOf(input), job)
      // A cancel during the render makes run itself fail, so the account is all that needs
      // comparing here.
      scope.checkOwner()
      const result = { assetId: await uploadResult(job, source.name, scope.checkOwner) }
      prepared.set(key, result)
      return result
    },

    async choose(): Promise<{ id: string; name: string } | null> {
      const scope = begin()
      const filters = [{ name: '视频', extensions: ['mp4', 'mov', 'mkv', 'webm'] }]
      const [path] = await shell.openDialog(window(), { title: '选择人像视频', filters })
      // A closed dialog gives an empty list. The earlier source and its jobs then stay as they
      // are.
      if (path === undefined) return null
      scope.checkOwner()
      // Follows links first, so that the size check and the source refer to the same real file.
      const file = await realpath(path)
      const status = await stat(file)
      if (!status.isFile() || status.size > MOST_CHOSEN_BYTES) throw new Error('请选择 2GB 以内的视频')
      // A new choice replaces everything before it. This raises the epoch, so scope.check would
      // fail from here on; checkOwner still works.
      await reset()
      scope.checkOwner()
      const { id, name } = await sources.add({ owner: scope.owner, file, name: basename(file) })
      return { id, name }
    },

    async render(input: unknown): Promise<{ id: string }> {
      const source = sources.of(record(input).sourceId, owner())
      // No wait lies between this check and the moment run takes the place, so two calls can't
      // both pass.
      runs.checkFree()
      const { id, job } = register(source)
      // The job's state reports the outcome.
      runs.run('render', source, settingsOf(input), job).catch(() => {})
      // Answers at once while the render goes on. The caller follows it through status with this
      // id.
      return { id }
    },

    status(id: unknown) {
      // Picks the fields that callers may see; the folder, target and owner of the job stay
      // inside.
      const { state, progress, receipt, error } = jobOf(id)
      return { state, progress, receipt, error }
    },

    /** Without an id, cancels the running job. */
    async cancel(id?: unknown): Promise<{ state: 'canceled' }> {
      // Also stops downloads, which have no job that could be canceled.
      epoch++
      await runs.cancel(id === undefined || id === null ? undefined : jobOf(id))
      return { state: 'canceled' }
    },

    async save(id: unknown): Promise<SaveOutcome> {
      const { state, sourceId, target } = jobOf(id)
      if (state !== 'done' || !target) throw new Error('请等待成片完成')
      const scope = begin()
      const source = sources.of(sourceId, scope.owner)
      await checkUnchanged(source)
      // For 'shop.mp4' the dialog suggests 'shop-人像美化.mp4'.
      const name = `${parse(source.file).name}-人像美化.mp4`
      const path = await shell.saveDialog(window(), {
        path: join(shell.folders.downloads, name),
        filters: [{ name: 'MP4 视频', extensions: ['mp4'] }],
      })
      if (!path) return { canceled: true }
      scope.checkOwner()
      // Checked a second time because the dialog may have been open for long, and the source may
      // have changed meanwhile.
      await checkUnchanged(source)
      if (!/\.mp4$/i.test(path)) throw new Error('请保存为 MP4')
      // The flag makes the copy fail when the file exists, in one step with creating it. An
      // existing video is never overwritten.
      await copyFile(target, path, constants.COPYFILE_EXCL).catch(error => {
        throw codeOf(error) === 'EEXIST' ? new Error('文件已存在，请使用新文件名') : error
      })
      onSaved(path)
      return { canceled: false, path }
    },
  }
}

/**
 * Turns malformed input into an empty record. Its fields then read as undefined and are left to
 * the checks of each method.
 */
const record = (input: unknown): PlainRecord => (isRecord(input) ? input : {})

/**
 * Missing, infinite and NaN seconds become 0. The config goes to the scripts unchanged.
 */
function settingsOf(input: unknown): PortraitInput {
  const { config, seconds } = record(input)
  return { config, seconds: typeof seconds === 'number' && Number.isFinite(seconds) ? seconds : 0 }
}
