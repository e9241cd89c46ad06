import { hasExpired } from '#common/creation/media.ts'
import { WORKS_FILE_KINDS, type WorksFile, type WorksFileKind, type WorksItem } from '#common/creation/works.ts'

const kindLabels = new Map<string, string>([
  ['avatar', '视频原片'],
  ['video', '剪辑成片'],
  ['image', '海报图片'],
])
export const worksKindLabel = (kind: string) => kindLabels.get(kind) ?? '封面图'

export const worksStatusLabel = (status: WorksItem['status'] = 'completed') =>
  ({ queued: '生成中', running: '生成中', completed: '已完成', failed: '失败' })[status]

type Accepts = (file: WorksFile) => boolean
const any: Accepts = () => true

/** Whether the cloud still has a file. `now` in Unix seconds, by the cloud's clock. */
export const isFileUsable = ({ available, expires_at }: WorksFile, now = Date.now() / 1000) =>
  available && !hasExpired(expires_at, now * 1000)

export const isImageFile = ({ kind }: Pick<WorksFile, 'kind'>) => kind === 'cover' || kind === 'image'

/** The file that stands for its kind: the cover that the user has chosen, else the newest. */
export const preferredFile = ({ files, cover_asset_id }: WorksItem, kind: WorksFileKind): WorksFile | undefined =>
  (kind === 'cover' ? files.find(file => file.kind === 'cover' && file.id === cover_asset_id) : undefined) ??
  files.findLast(file => file.kind === kind)

/** At most one file of each kind. */
export const preferredFiles = (work: WorksItem, kind: WorksFileKind | 'all' = 'all', accepts = any): WorksFile[] =>
  WORKS_FILE_KINDS.filter(name => kind === 'all' || name === kind)
    .flatMap(name => preferredFile(work, name) ?? [])
    .filter(accepts)

/** What a click on a work shows. */
export function firstPreviewableFile(work: WorksItem, accepts = any): WorksFile | undefined {
  const newest = (kind: WorksFileKind) => work.files.findLast(file => file.kind === kind && accepts(file))
  return newest('video') ?? newest('avatar') ?? newest('image') ?? preferredFiles(work, 'cover', accepts)[0]
}

/** The kinds that the download dialog offers. */
export function downloadKindsOf({ files }: WorksItem): WorksFileKind[] {
  const isThere = (kind: WorksFileKind) => files.some(file => file.kind === kind)
  return isThere('image') ? WORKS_FILE_KINDS.filter(isThere) : ['avatar', 'video', 'cover']
}

export const allFilesExpired = ({ files }: WorksItem, now?: number) =>
  files.length > 0 && !files.some(file => isFileUsable(file, now))

/** The ids of the files on this machine. */
type Saved = Pick<ReadonlySet<string>, 'has'>

/** How much of a work is saved on this machine. */
export function workDownloadState(work: WorksItem, saved: Saved): 'none' | 'partial' | 'downloaded' {
  const files = preferredFiles(work)
  const count = files.filter(({ id }) => saved.has(id)).length
  if (count === 0) return 'none'
  return count === files.length ? 'downloaded' : 'partial'
}

export const isWorkDownloaded = (work: WorksItem, saved: Saved) => workDownloadState(work, saved) === 'downloaded'

/** The same for two works that look the same on a card. */
export const workFingerprint = (work: WorksItem): string =>
  JSON.stringify([
    work.updated_at,
    work.status ?? 'completed',
    work.job_id ?? null,
    work.cover_asset_id ?? null,
    work.files.map(({ id, kind, created_at, available }) => [id, kind, created_at, available]),
  ])
