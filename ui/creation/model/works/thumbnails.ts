import { isId, isNumberWithin, isRecord, type PlainRecord } from '#common/checks.ts'
import { isMediaTransport } from '#common/cloud/origins.ts'
import type { ThumbnailCandidate, WorksItem } from '#common/creation/works.ts'
import { parseStoredDraft } from '../projects/drafts.ts'
import { type KeyValueStore, storageKeys } from '../projects/storage.ts'

const isCandidate = (candidate: unknown, developmentOrigin: string | null): candidate is ThumbnailCandidate =>
  isRecord(candidate) &&
  isId(candidate.asset_id) &&
  (candidate.source === 'image' || candidate.source === 'video') &&
  typeof candidate.url === 'string' &&
  URL.canParse(candidate.url) &&
  isMediaTransport(new URL(candidate.url), developmentOrigin) &&
  isNumberWithin(candidate.ticket_expires_at, 0, Number.POSITIVE_INFINITY)

/** The pictures that can stand for a work, the best first. A development run's own cloud may send them, too. */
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

/** The cover that the user has chosen in the project's draft, where the cloud doesn't know of it yet. */
export function localCoverOverride(
  work: WorksItem,
  userId: string,
  storage: Pick<KeyValueStore, 'getItem'>,
): WorksItem {
  const text = storage.getItem(storageKeys.projectDraft(userId, work.id))
  const stored = parseStoredDraft(text && text.length <= LONGEST_DRAFT ? text : null)
  const workflow = recordOf(stored.state === 'read' && stored.draft.workflow)
  const artifacts = recordOf(workflow.artifacts)
  const { cover } = artifacts
  if (!isRecord(cover)) return work
  const { project_id: project, reference_id: subject } = recordOf(cover.snapshot)
  // A digital human is its project's source, and a heartfelt video has its cover made from the finished one.
  const videos = [artifacts.source, artifacts.avatar, artifacts.video].map(video => recordOf(video).id)
  const isOtherSource = subject !== undefined && !videos.includes(subject)
  const isShown = cover.kind === 'cover' && cover.demo !== true && cover.downloadable === true
  const file = work.files.find(({ kind, id }) => kind === 'cover' && id === cover.id)
  const fits = isShown && !isOtherSource && (project === undefined || project === work.id)
  return fits && file ? { ...work, cover_asset_id: file.id } : work
}
