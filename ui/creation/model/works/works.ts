import type { SavedArtifact } from '#common/bridge/records.ts'
import { searchedText } from '#common/checks.ts'
import { cloudNow } from '#common/cloud/time.ts'
import { hasExpired } from '#common/creation/media.ts'
import { WORKS_FILE_KINDS, type WorksFile, type WorksFileKind, type WorksItem } from '#common/creation/works.ts'
import { formatLocalDateTime } from '#ui/kit/dates.ts'
import type { ArtifactKind, WorkflowArtifact } from '../workflow/state.ts'

export const WORKS_STATUS_FILTERS = [
  ['all', '全部'],
  ['generating', '生成中'],
  ['completed', '已完成'],
  ['failed', '失败'],
] as const
export type WorksStatusFilter = (typeof WORKS_STATUS_FILTERS)[number][0]

/** Drops half of a surrogate pair at the end, which `encodeURIComponent` would refuse. */
const withoutHalfPair = (text: string) => text.replace(/[\ud800-\udbff]$/, '')

export function worksPageUrl(
  offset: number,
  keyword = '',
  status: WorksStatusFilter = 'all',
  limit = 20,
): `/v1/works?${string}` {
  const searched = encodeURIComponent(withoutHalfPair(searchedText(keyword).slice(0, 80)))
  const from = Math.max(0, Math.floor(offset))
  return `/v1/works?limit=${limit === 50 ? 50 : 20}&offset=${from}&status=${status}&keyword=${searched}`
}

const kindLabels = new Map<string, string>([
  ['avatar', '视频原片'],
  ['video', '剪辑成片'],
  ['image', '海报图片'],
])
export const worksKindLabel = (kind: string) => kindLabels.get(kind) ?? '封面图'

export const worksStatusLabel = (status: WorksItem['status'] = 'completed') =>
  ({ queued: '生成中', running: '生成中', completed: '已完成', failed: '失败' })[status]

/** Whether the cloud still has a file. `now` in Unix seconds, by the cloud's clock. */
export const isFileUsable = ({ available, expires_at }: WorksFile, now = cloudNow() / 1000) =>
  available && !hasExpired(expires_at, now * 1000)

type LocalFiles = ReadonlyMap<string, SavedArtifact>

/** What decides whether a file is available. */
export type Availability = {
  /** The files that the user has saved on this machine, by id. */
  saved: LocalFiles
  /** The program's own copies, which it deletes with their project. */
  copies: LocalFiles
  /** The cloud's time in Unix seconds. */
  now: number
}

/** A file's places on this machine, the user's own first. */
export const localFiles = ({ saved, copies }: Availability, { id }: WorksFile): SavedArtifact[] =>
  [saved.get(id), copies.get(id)].filter(file => file !== undefined)

/** Whether a file is available, on this machine or in the cloud. */
export const isAvailable =
  (availability: Availability) =>
  (file: WorksFile): boolean =>
    localFiles(availability, file).length > 0 || isFileUsable(file, availability.now)

export const isImageFile = ({ kind }: Pick<WorksFile, 'kind'>) => kind === 'cover' || kind === 'image'

/** The preferred file of a kind: the chosen cover, else the newest. */
export const preferredFile = ({ files, cover_asset_id }: WorksItem, kind: WorksFileKind): WorksFile | undefined =>
  (kind === 'cover' ? files.find(file => file.kind === 'cover' && file.id === cover_asset_id) : undefined) ??
  files.findLast(file => file.kind === kind)

const isFilm = ({ kind }: WorksFile) => kind === 'video' || kind === 'avatar'

/** In these modes the original is the user's own footage, or still has to be edited. */
const footageModes: readonly unknown[] = ['live', 'heartfelt']

/** Whether a heartfelt work has nothing but the user's clip. The cloud lists it as completed once an order was refused. */
export const isOnlyClip = ({ mode, files }: WorksItem): boolean =>
  mode === 'heartfelt' && files.every(({ kind }) => kind === 'avatar')

const inOrder = (files: readonly WorksFile[]) => [...files].sort((a, b) => a.created_at - b.created_at)

/** Each heartfelt film has covers of its own, and all share one clip. Elsewhere an original's results belong together. */
const isShared = ({ mode }: WorksItem, { kind }: WorksFile) =>
  kind === 'image' || (mode === 'heartfelt' && kind === 'avatar')

/**
 * The film that each file belongs to, by the id of its first file. Results that follow each other belong together: where
 * this computer knows none of them, to the film that was begun before them.
 */
function filmsByFile(work: WorksItem): ReadonlyMap<string, string> {
  const { madeFrom = {} } = work
  const first = work.mode === 'heartfelt' ? 'video' : 'avatar'
  const films = new Map<string, string>()
  const files = inOrder(work.files).filter(file => !isShared(work, file))
  let film: string | undefined
  for (const [at, { id, kind }] of files.entries()) {
    const isFirstResult = at === 0 || files[at - 1]?.kind === first
    if (kind === first) film = id
    else if (madeFrom[id]) film = madeFrom[id]
    else if (isFirstResult) {
      const next = files.slice(at).find(file => file.kind === first || madeFrom[file.id])
      // What the next film was made from, its clip, says nothing about the results before it.
      film = (next && next.kind !== first && madeFrom[next.id]) || film
    }
    film ??= id
    films.set(id, film)
  }
  return films
}

/** The originals that were made after the user's last step with the chosen one, if this computer knows that step. */
export function laterOriginals({ files, mode, newestOriginal }: WorksItem): WorksFile[] {
  if (footageModes.includes(mode)) return []
  const originals = inOrder(files).filter(({ kind }) => kind === 'avatar')
  const noted = originals.findIndex(({ id }) => id === newestOriginal)
  return noted < 0 ? [] : originals.slice(noted + 1)
}

/**
 * The films of a work that the user wants to keep, beginning with the one that stands for it: the newest, packaged or
 * not, of the original that he has gone on with. Where this computer doesn't know that, the newest of all. One that was
 * made since takes its place, or joins it if it is packaged or has a cover.
 */
function filmsToKeep(work: WorksItem): (WorksFile | undefined)[] {
  const films = inOrder(work.files.filter(isFilm))
  const packaged = films.filter(({ kind }) => kind === 'video')
  const finished = footageModes.includes(work.mode) && packaged.length > 0 ? packaged : films
  const byFile = filmsByFile(work)
  const newestOf = (original?: string) => finished.findLast(({ id }) => original && byFile.get(id) === original)
  const chosen = newestOf(work.source)
  if (!chosen) return [finished.at(-1)]
  const later = newestOf(laterOriginals(work).at(-1)?.id) ?? chosen
  const isWorkedOn = work.files.some(({ id, kind }) => kind !== 'avatar' && byFile.get(id) === work.source)
  return isWorkedOn && later !== chosen ? [chosen, later] : [later]
}

/** The film that stands for a work. */
export const filmOf = (work: WorksItem): WorksFile | undefined => filmsToKeep(work)[0]

/** The work with only the files that belong to a film, which is the one that stands for it unless another is named. */
export function partOf(work: WorksItem, film = filmOf(work)): WorksItem {
  if (!film) return work
  const byFile = filmsByFile(work)
  const isOwn = (file: WorksFile) => isShared(work, file) || byFile.get(file.id) === byFile.get(film.id)
  return { ...work, files: work.files.filter(isOwn) }
}

const preferredIn = (part: WorksItem) => WORKS_FILE_KINDS.flatMap(kind => preferredFile(part, kind) ?? [])

/** The preferred file of each kind, of those that belong to the work's film. */
export const preferredFiles = (work: WorksItem): WorksFile[] => preferredIn(partOf(work))

/** What "全部下载" saves: the work's film, and a later one as long as it can be had. */
export function filesToKeep(work: WorksItem, availability: Availability): WorksFile[] {
  const [film, later] = filmsToKeep(work)
  const joined = later ? preferredIn(partOf(work, later)).filter(isAvailable(availability)) : []
  return [...preferredIn(partOf(work, film)), ...joined]
}

/** The file that a click on a work opens: of the film that the card is about, as long as anything of that is left. */
export function firstPreviewableFile(work: WorksItem, availability: Availability): WorksFile | undefined {
  const isThere = isAvailable(availability)
  const own = preferredFiles(work).filter(isThere)
  const files = own.length > 0 ? own : filesToKeep(work, availability).filter(isThere)
  const ofKind = (name: WorksFileKind) => files.find(({ kind }) => kind === name)
  return ofKind('video') ?? ofKind('avatar') ?? ofKind('image') ?? ofKind('cover')
}

/** The kinds that the download dialog offers. */
export function downloadKindsOf({ files }: WorksItem): WorksFileKind[] {
  const isThere = (kind: WorksFileKind) => files.some(file => file.kind === kind)
  return isThere('image') ? WORKS_FILE_KINDS.filter(isThere) : ['avatar', 'video', 'cover']
}

/** Whether there are files, and none of them is available any more. */
export const allFilesExpired = ({ files }: Pick<WorksItem, 'files'>, availability: Availability) =>
  files.length > 0 && !files.some(isAvailable(availability))

/** Whether the user has saved all, some or none of a work's files on this machine. */
export function workDownloadState(work: WorksItem, availability: Availability): 'none' | 'partial' | 'downloaded' {
  const files = filesToKeep(work, availability)
  const count = files.filter(({ id }) => availability.saved.has(id)).length
  if (count === 0) return 'none'
  return count === files.length ? 'downloaded' : 'partial'
}

export const isWorkDownloaded = (work: WorksItem, availability: Availability) =>
  workDownloadState(work, availability) === 'downloaded'

/** The fingerprint of everything that a card shows. */
export const workFingerprint = (work: WorksItem): string =>
  JSON.stringify([
    work.updated_at,
    work.status ?? 'completed',
    work.job_id ?? null,
    work.cover_asset_id ?? null,
    work.files.map(({ id, kind, created_at, available }) => [id, kind, created_at, available]),
  ])

export type DownloadChoice = {
  /** A kind of files, or the id of another film. */
  value: string
  label: string
  /** The number of files, why there is none, or when that film was made. */
  note: string
  files: readonly WorksFile[]
}

/** The covers of a film: the one that the user chose, or all when this computer doesn't know which that was. */
function coversOf(work: WorksItem, film: WorksFile): WorksFile[] {
  const part = partOf(work, film)
  // That of a packaged film doesn't come with its original, too.
  if (filmOf(part) !== film) return []
  const covers = part.files.filter(({ kind }) => kind === 'cover')
  const chosen = covers.filter(({ id }) => id === work.cover_asset_id || work.madeFrom?.[id])
  return chosen.length > 0 ? chosen : covers
}

/** The label of a file of another film than the one that stands for the work. */
const otherLabel = (work: WorksItem, { kind, created_at }: WorksFile) =>
  `${created_at > (filmOf(work)?.created_at ?? 0) ? '较新的' : '较早的'}${worksKindLabel(kind)}`

/** The other films of the work that can still be had, newest first, each with its covers. */
function otherFilms(work: WorksItem, accepts: (file: WorksFile) => boolean): DownloadChoice[] {
  const shown = preferredFiles(work)
  return work.files
    .filter(file => isFilm(file) && accepts(file) && !shown.includes(file))
    .sort((a, b) => b.created_at - a.created_at)
    .map(film => {
      const covers = coversOf(work, film).filter(accepts)
      const made = formatLocalDateTime(film.created_at).slice(0, 'YYYY-MM-DD HH:MM'.length)
      return {
        value: film.id,
        label: otherLabel(work, film),
        note: covers.length > 0 ? `${made}，含 ${covers.length} 张封面` : made,
        files: [film, ...covers],
      }
    })
}

/** The choices of the download dialog. */
export function downloadChoices(work: WorksItem, availability: Availability): DownloadChoice[] {
  const accepts = isAvailable(availability)
  const all = filesToKeep(work, availability).filter(accepts)
  const preferred = preferredFiles(work)
  return [
    { value: 'all', label: '全部下载', note: `${all.length} 个文件`, files: all },
    ...downloadKindsOf(work).map(kind => {
      const own = preferred.find(file => file.kind === kind)
      const file = own ?? (kind === 'cover' ? preferredFile(work, kind) : undefined)
      const files = file && accepts(file) ? [file] : []
      const label = file && !own ? otherLabel(work, file) : worksKindLabel(kind)
      return { value: kind, label, note: files.length > 0 ? '' : file ? '已过期' : '未生成', files }
    }),
    ...otherFilms(work, accepts),
  ]
}

const UNNAMED = 'Morvia作品'

const endings: Record<ArtifactKind, string> = {
  audio: '配音.wav',
  avatar: '视频原片.mp4',
  source: '视频原片.mp4',
  video: '剪辑成片.mp4',
  cover: '封面.png',
  outfit: '人物图片.png',
}

const two = (value: number) => String(value).padStart(2, '0')
const dateText = (time: Date) => `${time.getFullYear()}${two(time.getMonth() + 1)}${two(time.getDate())}`
const clockText = (time: Date) => `${two(time.getHours())}${two(time.getMinutes())}${two(time.getSeconds())}`

/** A title without characters that are invalid in file names. */
function fileTitle(title: string): string {
  const safe = title
    .normalize('NFC')
    .replace(/[<>:"/\\|?*\0-\x1f\x7f]/g, '-')
    .replace(/\s+/g, ' ')
    .replace(/^[ .-]+|[ .-]+$/g, '')
  return Array.from(safe).slice(0, 60).join('') || UNNAMED
}

/** The file name of a downloaded result: title, kind and time. */
export function downloadFileName(
  { kind, createdAt }: Pick<WorkflowArtifact, 'kind' | 'createdAt'>,
  title: string,
  now = new Date(),
): string {
  const made = new Date(createdAt)
  const time = Number.isNaN(made.getTime()) ? now : made
  const [label, extension] = endings[kind].split('.')
  return `${fileTitle(title)}_${label}_${dateText(time)}_${clockText(time)}.${extension}`
}
