/*
 * Paints covers as jobs of the kind 'cover' and serves the templates they start from. A job
 * settles which sample person it shows, if any, paints and encodes the picture, stores it as an
 * asset and, for a recipe, returns a snapshot that holds the editor's state and a request for the
 * same cover. That request names the job whose person was used, and personOf reads this name back
 * in a later order, so a customised person lasts from job to job. People are stored in the
 * 'cover-people' table under the id of the job that introduced them.
 */
import { readFileSync } from 'node:fs'
import { isNumberWithin, isRecord, isWhole, type PlainRecord } from '#common/checks.ts'
import { deepEqual } from '#common/deep-equal.ts'
import { PERSON_RECIPE_ID } from '../catalog/cover-looks/themed.ts'
import { covers, lookOf, numberedCovers, textSlotsOf } from '../catalog/covers.ts'
import type { Core } from '../core/core.ts'
import { invalidMedia, type Job } from '../core/jobs.ts'
import { originOf, type Routes, refusal, route } from '../core/route.ts'
import { sha256 } from '../core/secrets.ts'
import { COVER } from '../studio/cover-layers.ts'
import { frameOf } from '../studio/cutter.ts'
import { loadPicture, pngOf } from '../studio/painter.ts'
import { coverFonts, paintCover } from '../studio/painter-cover.ts'
import { splitTitle, writeCoverTexts } from '../writers/texts.ts'
import { ranged } from './assets.ts'

/** A customised person: the sample person that a job has used, and the user's wishes. */
type Person = { id: string; owner: string; number: number; wishes: PlainRecord }

/**
 * The numbers run from 1 to this value and become part of a sample's file name, so a higher value
 * needs further pictures.
 */
const SAMPLE_PEOPLE = 3
const PERSON_PREVIEW = 'cover-person-preview.webp'
/** The styles for further candidates, without the one that the first has. */
const candidateStyles = [1, 3, 4, 5]

/**
 * Anything that isn't a record counts as an empty one, so nested fields of a request can be
 * destructured without a check at each level.
 */
const recordOf = (value: unknown) => (isRecord(value) ? value : {})
/**
 * A value outside the range is replaced, not clamped: with the limits 1 and 3 and the usual value
 * 1, a zoom of 5 becomes 1.
 */
const numberOf = (value: unknown, least: number, most: number, usual: number) =>
  isNumberWithin(value, least, most) ? value : usual

/** A preview in the cover editor. It is made at once, costs nothing and belongs to no work. */
export const isCoverPreview = ({ kind, cover_preview }: PlainRecord) => kind === 'cover' && cover_preview === true

/**
 * Only the known fields of the document are kept, and a style that isn't a whole number from 0 to
 * 5 becomes 0.
 */
function documentOf({ cover_document }: PlainRecord) {
  const { style, edits, photo } = recordOf(cover_document)
  return { version: 1, style: isWhole(style, 0, 5) ? style : 0, edits: recordOf(edits), photo: recordOf(photo) }
}

/**
 * Without a recipe, the title is split. With one, the texts are either written for the look's
 * slots or taken from the user's content; there, a slot without a text gets an empty string, and
 * keys that aren't slots of the look are dropped.
 */
function contentOf({ cover_recipe, cover_automatic, cover_content, text = '' }: PlainRecord): Record<string, string> {
  if (cover_recipe === undefined) return splitTitle(String(text))
  const slots = textSlotsOf(lookOf(cover_recipe))
  if (cover_automatic === true) return writeCoverTexts(String(text), slots)
  return Object.fromEntries(slots.map(({ key }) => [key, String(recordOf(cover_content)[key] ?? '')]))
}

/**
 * The file is read again on each call, so the hash, and with it the preview's URL, follows the
 * picture itself.
 */
const previewHash = ({ assets }: Core) => sha256(readFileSync(assets.sample(PERSON_PREVIEW).file))

/** The cover templates, with the URL of the one preview that isn't shipped with the program. */
export function listCovers(core: Core, origin: string) {
  const preview_sha256 = previewHash(core)
  const preview_url = `${origin}/media/cover-templates/${preview_sha256}.webp`
  return covers.map(cover => (cover.id === PERSON_RECIPE_ID ? { ...cover, preview_url, preview_sha256 } : cover))
}

/** The cover templates, and the job that paints a cover. It is ordered through /v1/jobs. */
export const coverRoutes: Routes = core => {
  const { jobs, assets, projects, store } = core
  const people = store.table<Person>('cover-people')

  /** The person for a cover: that of an earlier job until the wishes change; without wishes, the video's own. */
  function personOf({ id, owner, request }: Job): Person | undefined {
    const { background, prompt, expression, source_asset_id } = documentOf(request).photo
    // Empty wishes are left out, so a field that the user has cleared doesn't count as a change
    // when the wishes are compared.
    const wishes = Object.fromEntries(
      Object.entries({ background, prompt, expression, source_asset_id }).filter(([, wish]) => wish),
    )
    const named = people.get(String(request.cover_photo_job_id))
    // The id comes from the request, so the person found under it counts only if it belongs to the
    // job's owner.
    const earlier = named?.owner === owner ? named : undefined
    if (Object.keys(wishes).length === 0 || deepEqual(wishes, earlier?.wishes)) return earlier
    // Changed wishes move on to the next sample: 1 gives 2, 2 gives 3, and 3 gives 3 % 3 + 1 = 1.
    // Without an earlier person it is 0 + 1 = 1. The id is that of this job, by which finish
    // recognises a new person.
    return { id, owner, wishes, number: ((earlier?.number ?? 0) % SAMPLE_PEOPLE) + 1 }
  }

  async function paint({ owner, request }: Job, person: Person | undefined, signal: AbortSignal) {
    const { frame_time_s, crop_focus, crop_zoom } = recordOf(request.cover_source)
    const { x, y } = recordOf(crop_focus)
    // Each coordinate falls back on its own: a focus with only x = 0.2 becomes (0.2, 0.35).
    const focus = { x: numberOf(x, 0, 1, 0.5), y: numberOf(y, 0, 1, 0.35) }
    // A person takes the place of the video's frame, so the video isn't opened at all in that
    // case.
    const frame = person
      ? assets.sample(`cover-person-${person.number}.webp`).file
      : await frameOf(assets.file(owner, request.reference_id), numberOf(frame_time_s, 0, 86_400, 0), { signal })
    // A picture that can't be loaded is reported as invalid media; an error from looking up its
    // file passes through unchanged.
    const pictures = Object.entries(recordOf(request.cover_image_assets)).map(async ([slot, id]) => {
      const picture = await loadPicture(assets.file(owner, id)).catch(() => Promise.reject(invalidMedia()))
      return [slot, picture] as const
    })
    // The pictures load side by side, and the first failure rejects the whole job, so no cover is
    // painted with a slot's picture missing.
    const images = new Map(await Promise.all(pictures))
    const { style, edits, photo } = documentOf(request)
    return paintCover({
      look: lookOf(request.cover_recipe ?? request.template),
      frame: await loadPicture(frame),
      crop: { focus, zoom: numberOf(crop_zoom, 1, 3, 1) },
      content: contentOf(request),
      images,
      style,
      edits,
      blur: photo.blur === true,
      darken: photo.darken === true,
    })
  }

  /** Orders three candidates in other styles. They are paid for with the first. */
  function orderCandidates({ owner, request: { cover_candidate_count: _, ...order } }: Job, bound: PlainRecord) {
    const document = documentOf(order)
    // For a first cover in style 3 this leaves 1, 4 and 5. Style 0 isn't in the list, so all four
    // remain and the cut makes it 1, 3 and 4.
    const styles = candidateStyles.filter(style => style !== document.style).slice(0, 3)
    return styles.map(style => {
      // The bound person goes after the order's own fields, so the candidates show the person of
      // this job and not the one that the order named. The candidate count has been taken out
      // above; otherwise each candidate would order candidates of its own.
      const request = { ...order, ...bound, cover_document: { ...document, style } }
      return { job_id: jobs.create({ owner, kind: 'cover', key: null, request, paid: false, atOnce: true }).id }
    })
  }

  jobs.kind('cover', {
    async finish(job, signal) {
      const { owner, request } = job
      const person = personOf(job)
      const { pen, texts } = await paint(job, person, signal)
      const bytes = await pngOf(pen)
      // A job aborted during painting must stop here, before an asset is stored or a project
      // changed.
      signal.throwIfAborted()

      const details = { owner, listed: false, kind: 'cover', name: '封面图' }
      const asset = assets.fromBytes(bytes, details, { ...COVER, duration: 0, format: 'png' })
      if (!isCoverPreview(request)) projects.addResult(job, 'cover', asset)
      // A cover without a recipe ends here: it gets no snapshot for the editor and no candidates.
      if (request.cover_recipe === undefined) return { artifact_id: asset.id }

      // The ids match only if personOf has made a new person. It is stored after painting, so a
      // failure there leaves no person behind, and before the candidates are ordered, because
      // their jobs look it up by this id.
      if (person?.id === job.id) people.put(person)
      const bound = person ? { cover_photo_job_id: person.id } : {}
      // The texts are derived a second time here, after paint has done so. contentOf must
      // therefore give equal texts for equal requests, or the snapshot would differ from the
      // picture.
      const content = contentOf(request)
      const fonts = coverFonts.map(({ id, name }) => ({ id, name }))
      // Without the automatic flag and the text, the repeated request uses the written texts as
      // fixed content. Without the count, it orders no further candidates.
      const { cover_automatic, cover_candidate_count, text: _, ...rest } = request
      const snapshot = {
        cover_editor: { version: 1, canvas: COVER, layers: texts, content, fonts, document: documentOf(request) },
        // A request that gives the same cover again.
        cover_result_request: { ...rest, ...bound, cover_content: content },
        ...(cover_automatic === true && { cover_smart: true }),
        ...(person && { cover_photo_binding: { job_id: person.id } }),
        ...(cover_candidate_count === 4 &&
          !isCoverPreview(request) && { cover_candidate_jobs: orderCandidates(job, bound) }),
      }
      return { artifact_id: asset.id, snapshot }
    },
  })

  return [
    route({
      method: 'GET',
      path: '/v1/cover-templates/static',
      handle: call => ({
        schema_version: 1,
        templates: listCovers(core, originOf(call)),
        legacy_templates: numberedCovers,
      }),
    }),
    route({
      method: 'GET',
      path: '/media/cover-templates/<sha>.webp',
      open: true,
      handle({ params, headers }) {
        // Only the hash of the present picture is answered, so a URL made before the picture
        // changed gives 404 instead of other bytes under the old hash.
        if (params.sha !== previewHash(core)) throw refusal(404, '模板预览不存在')
        return ranged(assets.sample(PERSON_PREVIEW), headers.range)
      },
    }),
  ]
}
