import { isId, isNumberWithin, isRecord, type PlainRecord } from '#common/checks.ts'
import { isMediaTransport } from '#common/cloud/origins.ts'
import type { ThumbnailCandidate, WorksItem } from '#common/creation/works.ts'
import { parseStoredDraft } from '../projects/drafts.ts'
import { type KeyValueStore, storageKeys } from '../projects/storage.ts'
import { newestFilm, preferredFile } from './works.ts'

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
  Object.entries(recordOf(otherVideos)).map(([id, packaging]) => ({
    source: { id },
    ...recordOf(recordOf(packaging).artifacts),
  }))

/** The project's films and clips with these results: a cover is made from one of them, depending on the mode. */
const filmsIn = ({ source, avatar, video }: PlainRecord) => [source, avatar, video].map(film => recordOf(film).id)

/** The work's file that is the cover among these results, unless it was made for another film. */
function coverAmong(artifacts: PlainRecord, { id, files }: WorksItem): string | undefined {
  const { cover } = artifacts
  if (!isRecord(cover) || cover.kind !== 'cover' || cover.demo === true || cover.downloadable !== true) return undefined
  const { project_id: project = id, reference_id: subject } = recordOf(cover.snapshot)
  const fits = project === id && (subject === undefined || filmsIn(artifacts).includes(subject))
  return fits ? files.find(file => file.kind === 'cover' && file.id === cover.id)?.id : undefined
}

/** The original films of these results, by the results' ids. */
function originalsIn(all: readonly PlainRecord[]): Record<string, string> {
  const pairs = all.flatMap(results => {
    const { source, avatar, video, cover } = results
    // `switchSound` adds the sound to the id.
    const original = String(recordOf(source).id ?? recordOf(avatar).id).slice(0, 32)
    const subject = recordOf(recordOf(cover).snapshot).reference_id
    const isOfOther = subject !== undefined && !filmsIn(results).includes(subject)
    return [
      [recordOf(video).id, original],
      [recordOf(cover).id, isOfOther ? subject : original],
    ]
  })
  return Object.fromEntries(pairs.filter(ids => ids.every(isId)))
}

/**
 * The work with what the project's local draft knows and the cloud doesn't: which film its results were made from, and
 * the cover. It is that of the film that the work plays and downloads; null if that film has none. Where the draft lacks
 * the film, it is the present one's.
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
  const known = { ...work, madeFrom: originalsIn(all) }
  const film = newestFilm(work)
  const ofFilm = all.filter(each => film && filmsIn(each).includes(film.id))
  const cover = (ofFilm.length > 0 ? ofFilm : [present]).map(each => coverAmong(each, work)).find(isId)
  if (cover) return { ...known, cover_asset_id: cover }
  const hasOthers = ofFilm.length > 0 && preferredFile(work, 'cover') !== undefined
  return hasOthers ? { ...known, cover_asset_id: null } : known
}
