import { isId, isNumberWithin, isRecord, type PlainRecord } from '#common/checks.ts'
import { isMediaTransport } from '#common/cloud/origins.ts'
import type { CreationProject } from '#common/creation/projects.ts'
import type { ThumbnailCandidate, WorksItem } from '#common/creation/works.ts'
import { videoIntentOf } from '../form/intents.ts'
import { parseStoredDraft } from '../projects/drafts.ts'
import { type KeyValueStore, storageKeys } from '../projects/storage.ts'
import { sourceOfKey } from '../workflow/other-videos.ts'
import { laterOriginals, partOf } from './works.ts'

const isCandidate = (candidate: unknown, developmentOrigin: string | null): candidate is ThumbnailCandidate =>
  isRecord(candidate) &&
  isId(candidate.asset_id) &&
  (candidate.source === 'image' || candidate.source === 'video') &&
  typeof candidate.url === 'string' &&
  URL.canParse(candidate.url) &&
  isMediaTransport(new URL(candidate.url), developmentOrigin) &&
  isNumberWithin(candidate.ticket_expires_at, 0, Number.POSITIVE_INFINITY)

/** Parses the candidates for a work's thumbnail, best first. In development they may come from a local cloud. */
export function parseThumbnailCandidates(answer: unknown, developmentOrigin: string | null): ThumbnailCandidate[] {
  const candidates = isRecord(answer) ? answer.candidates : undefined
  const fits =
    Array.isArray(candidates) &&
    candidates.length <= 6 &&
    [...candidates].every(candidate => isCandidate(candidate, developmentOrigin))
  if (!fits) throw new Error('作品封面响应异常')
  return candidates
}

const recordOf = (value: unknown): PlainRecord => (isRecord(value) ? value : {})

const LONGEST_DRAFT = 10_000_000

/** The results that were made from the other sources of a project. */
const otherArtifacts = ({ otherVideos }: PlainRecord): PlainRecord[] =>
  Object.entries(recordOf(otherVideos)).map(([key, packaging]) => ({
    source: { id: sourceOfKey(key) },
    ...recordOf(recordOf(packaging).artifacts),
  }))

/** The cover among these results, unless it can't be one of this work. */
function coverAmong({ cover }: PlainRecord, work: WorksItem): unknown {
  if (!isRecord(cover) || cover.kind !== 'cover' || cover.demo === true || cover.downloadable !== true) return undefined
  const { project_id: project = work.id } = recordOf(cover.snapshot)
  return project === work.id ? cover.id : undefined
}

/** The films that these results were made from, by the results' ids. */
function originalsIn({ source, avatar, video, cover }: PlainRecord): (readonly [unknown, unknown])[] {
  const original = recordOf(source).id ?? recordOf(avatar).id
  const { reference_id: subject = original } = recordOf(recordOf(cover).snapshot)
  return [
    [recordOf(video).id, original],
    [recordOf(cover).id, subject],
  ]
}

/**
 * Adds films that were finished since the project was left, and aren't in its draft yet: of the last source, unless
 * another original was made before them.
 */
function withLatest(work: WorksItem, madeFrom: Record<string, string>, source: string): Record<string, string> {
  const known = work.files.filter(({ id }) => id === source || madeFrom[id]).map(file => file.created_at)
  const [from, to] = [Math.max(...known), laterOriginals(work)[0]?.created_at ?? Number.POSITIVE_INFINITY]
  const latest = work.files.filter(({ kind, created_at: at }) => kind === 'video' && at > from && at <= to)
  return { ...madeFrom, ...Object.fromEntries(latest.map(({ id }) => [id, source])) }
}

/**
 * For the project's draft, at each step with the chosen original: which one is the newest. That of an order which is
 * still awaited hasn't been shown to the user yet.
 */
export function noteOriginals(project: CreationProject): PlainRecord {
  const { jobId } = videoIntentOf(project) ?? {}
  const originals = project.outputs.filter(({ role, job_id }) => role === 'source' && (!jobId || job_id !== jobId))
  const [newest] = originals.map(({ asset }) => asset).sort((a, b) => b.created_at - a.created_at)
  return newest ? { newestOriginal: newest.id } : {}
}

/**
 * The work with what the project's local draft knows and the cloud doesn't: which original the user has gone on with,
 * which was the newest then, what was made from which, and the chosen cover of the film that stands for the work.
 */
export function localCoverOverride(
  work: WorksItem,
  userId: string,
  storage: Pick<KeyValueStore, 'getItem'>,
): WorksItem {
  const text = storage.getItem(storageKeys.projectDraft(userId, work.id))
  const stored = parseStoredDraft(text && text.length <= LONGEST_DRAFT ? text : null)
  if (stored.state !== 'read') return work
  const workflow = recordOf(stored.draft.workflow)
  const present = recordOf(workflow.artifacts)
  const all = [present, ...otherArtifacts(workflow)]
  const madeFrom = Object.fromEntries(all.flatMap(originalsIn).filter(ids => ids.every(isId)))
  const { id: source } = recordOf(present.source)
  const { newestOriginal } = stored.draft
  const noted = isId(newestOriginal) ? { ...work, newestOriginal } : work
  const known = isId(source)
    ? { ...noted, source, madeFrom: withLatest(noted, madeFrom, source) }
    : { ...noted, madeFrom }
  const { files } = partOf(known)
  const cover = all
    .map(each => coverAmong(each, work))
    .filter(isId)
    .find(id => files.some(file => file.kind === 'cover' && file.id === id))
  return cover ? { ...known, cover_asset_id: cover } : known
}
