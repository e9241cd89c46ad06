/*
 * Cuts the user's own material to a speech, giving several videos for one order. The remix job
 * itself just prepares the sound and plans the shots. Its `finish` then orders a film job for each
 * plan and stores a row in `remixes` under its own job id. That job has therefore ended while its
 * videos are still being cut, and `view` folds their states back into one answer. Adjusting and
 * retrying order further film jobs and rewrite the row's candidates. Smaller jobs describe
 * materials, transcribe a sound and keep a written script.
 */
import { isFilledText, isId, isRecord, type PlainRecord } from '#common/checks.ts'
import type { GenerationJob } from '#common/creation/jobs.ts'
import type {
  RemixCandidate,
  RemixJob,
  RemixJobBody,
  RemixShot,
  RemixVideo,
  SoundSpan,
} from '#common/creation/remix.ts'
import type { Asset } from '../core/assets.ts'
import { canRetry, invalidMedia, type Job, type JobKind, type Stage } from '../core/jobs.ts'
import { type Routes, refusal, route } from '../core/route.ts'
import { newId } from '../core/secrets.ts'
import { filmSeconds } from '../studio/film.ts'
import { cutRemix, type Plan, planRemixes, remixSizes, soundSpans } from '../studio/remix.ts'
import { REMIX, segmentsOf, speechOf } from '../studio/speech.ts'
import { writeCopy } from '../writers/texts.ts'
import { deliver } from './copies.ts'
import { nameOf } from './my-context.ts'

export const REMIX_SCRIPT = 'remix_script'

/**
 * Also the number of film kinds registered below. A sixth plan would be ordered under a kind that
 * does not exist.
 */
const MAX_VIDEOS = 5
const NOTHING_SAID = '未检测到可用口播，请选择有人声的音频或口播视频'

/** `film` is the id of the job that renders it. `derived`: it was adjusted or retried after the remix. */
type Candidate = { id: string; name: string; plan: Plan; film: string; derived: boolean }

/** A remix and its videos. Each video has its own job, so that one alone can be held or fail. */
type Remix = {
  /** The id of the job that it was ordered as. */
  id: string
  owner: string
  text: string
  sound: { id: string; spans: SoundSpan[] }
  candidates: Candidate[]
}

const planning: readonly Stage[] = [
  { stage: 'queued', label: '正在排队', ms: 400 },
  { stage: 'recognizing', label: '正在识别声音', ms: 900 },
  { stage: 'planning', label: '正在安排镜头', ms: 900 },
]
const looking: readonly Stage[] = [
  { stage: 'queued', label: '正在排队', ms: 300 },
  { stage: 'reading', label: '正在查看素材', ms: 1500 },
]
const cutting: Stage = { stage: 'cutting', label: '正在剪辑视频', ms: 900 }

/** A file's name without its extension. */
const titleOf = (name: string) => name.replace(/\.\w{2,4}$/, '')
/**
 * Anything but a list counts as an empty one.
 */
const idsIn = (list: unknown): string[] => (Array.isArray(list) ? list.map(String) : [])

/** Remixes: the user's own material, cut to a speech. */
export const remixRoutes: Routes = core => {
  const { jobs, assets, projects, store } = core
  const remixes = store.table<Remix>('remixes')

  /** A description of a material from its name and metadata. */
  function described(owner: string, id: string) {
    const { name, width = 0, height = 0, duration } = assets.get(owner, id)
    // A square material, or one of unknown size, counts as upright.
    const shape = width > height ? '横屏' : '竖屏'
    // The script route gets the title back by splitting at the first `：`, so the title has to stay
    // in front of it. A duration of 0 marks a still picture.
    return {
      asset_id: id,
      description: `${titleOf(name)}：${shape}${duration ? `视频，${duration.toFixed(1)} 秒` : '图片'}`,
    }
  }
  function checkMedia(owner: string, ids: readonly unknown[]) {
    if (!ids.every(id => assets.has(owner, String(id)))) throw invalidMedia()
  }
  const materialOf = (owner: string, id: string) => {
    const { name, duration } = assets.get(owner, id)
    return { id, name: titleOf(name), duration }
  }

  const film: JobKind = {
    stages: [cutting],
    // Works from its request alone and does not read the `remixes` row, which for a first film is
    // stored after the film was ordered.
    async finish({ owner, request }, signal) {
      const { sound, shots, aspect, name } = request as PlainRecord & { sound: Remix['sound']; shots: RemixShot[] }
      const cut = {
        size: remixSizes[aspect === '16:9' ? aspect : '9:16'],
        shots: shots.map(shot => ({
          ...shot,
          file: assets.file(owner, shot.asset_id),
          moves: assets.isFilm(owner, shot.asset_id),
        })),
        sound: { file: assets.file(owner, sound.id), spans: sound.spans },
      }
      const { bytes, facts } = await cutRemix(cut, signal)
      // Nothing is stored for a film that was aborted during the cut.
      signal.throwIfAborted()
      const asset = assets.fromBytes(bytes, { owner, listed: false, kind: 'video', name: String(name) }, facts)
      // The asset is kept beside its id, because `videoOf` must still describe the video after its
      // file is gone.
      return { artifact_id: asset.id, asset }
    },
  }
  // The videos become ready one after another, so that the first can be watched early.
  for (let place = 1; place <= MAX_VIDEOS; place++) {
    // The first video waits 0 ms and the third 1400 ms.
    const waiting = { stage: 'waiting', label: '等待剪辑', ms: 700 * (place - 1) }
    jobs.kind(`${REMIX}_${place}`, { ...film, stages: [waiting, cutting] })
  }
  // These are ordered one at a time, so they go without the waiting stage.
  jobs.kind('remix_adjust', film)
  jobs.kind('remix_retry', film)

  type FilmOrder = { kind: string; key: string | null; paid: boolean; name: string; shots: readonly RemixShot[] }
  function orderFilm(
    { owner, text, sound }: Remix,
    { request }: Job,
    { kind, key, paid, name, shots }: FilmOrder,
  ): string {
    // Project and aspect are copied from the remix's own order, so a later version keeps both,
    // whatever the new request says.
    const { project_id, aspect } = request
    return jobs.create({ owner, kind, key, paid, request: { project_id, aspect, text, sound, name, shots } }).id
  }

  jobs.kind(REMIX, {
    stages: planning,
    async finish(job, signal) {
      const { id, owner, request } = job
      const { mode, source_id, voice_id, material_ids, count, trim_pauses } = request
      // In text mode the sound is the chosen voice, in other modes the source that the user
      // supplied.
      const soundId = String(mode === 'text' ? voice_id : source_id)
      const file = assets.file(owner, soundId)
      const heard = filmSeconds(assets.get(owner, soundId).duration)
      const spans = await soundSpans(file, heard, trim_pauses === true, signal)
      // The last point at which an abort is noticed. No await follows, so the films are ordered
      // and the row is stored without a break.
      signal.throwIfAborted()
      const text = mode === 'text' ? String(request.text) : speechOf(core, owner, soundId)
      // The text is spread up to the end of the last span. If there are no spans, the length of
      // the whole sound is used.
      const seconds = spans.at(-1)?.end ?? heard
      const materials = idsIn(material_ids).map(id => materialOf(owner, id))
      // In oral mode the source can be shown as well as heard, so the planner gets it beside the
      // materials.
      const talking = mode === 'oral' ? materialOf(owner, soundId) : undefined
      const plans = planRemixes({ segments: segmentsOf(text, seconds), spans, materials, talking }, Number(count))
      // Without a plan there would be a remix with no videos, so the job fails before a row
      // exists.
      if (plans.length === 0) throw invalidMedia()
      const remix: Remix = { id, owner, text, sound: { id: soundId, spans }, candidates: [] }
      const candidates = plans.map((plan, index) => {
        const name = `混剪视频 ${index + 1}`
        // Index 0 goes to the kind ending in `_1`. The films are unpaid, because the remix was
        // paid for as a whole.
        const order = { kind: `${REMIX}_${index + 1}`, key: null, paid: false, name, shots: plan.shots }
        return { id: newId(), name, plan, film: orderFilm(remix, job, order), derived: false }
      })
      remixes.put({ ...remix, candidates })
      // Nothing to return: `view` finds the videos through the row stored under this job's id.
      return {}
    },
  })

  jobs.kind('remix_analysis', {
    stages: looking,
    finish: ({ owner, request }) => ({ materials: idsIn(request.material_ids).map(id => described(owner, id)) }),
  })
  jobs.kind('remix_transcript', {
    stages: looking,
    finish({ owner, request }) {
      const text = speechOf(core, owner, request.source_id)
      if (!text) throw refusal(422, NOTHING_SAID, NOTHING_SAID)
      return { text }
    },
  })
  // The script route writes the text before it places the order, so the job hands back its request
  // as the result and needs no queued stage.
  jobs.kind(REMIX_SCRIPT, { stages: looking.slice(1), finish: ({ request }) => request })

  function videoOf(made: Asset): RemixVideo {
    const { available, expires_at, width = 0, height = 0, ...asset } = assets.recall(made)
    // A deleted video counts as expired.
    return { ...asset, width, height, expires_at: available ? (expires_at ?? undefined) : made.created_at }
  }

  function candidateOf(owner: string, { id, name, plan, film, derived }: Candidate): RemixCandidate {
    const { end } = jobs.get(owner, film)
    // Present once the film has succeeded. While it runs or after a failure, the candidate has no
    // `asset`.
    const made = end?.result?.asset as Asset | undefined
    return {
      id,
      name,
      plan,
      error: end?.error,
      ...(derived && { job_id: film }),
      status: end ? (end.status === 'succeeded' ? 'ready' : 'failed') : 'pending',
      ...(made && { asset: videoOf(made) }),
    }
  }

  /** The job as the editor reads it: a remix with its videos, or the one video that was adjusted or retried. */
  function view(job: Job): RemixJob {
    const { owner, request } = job
    const { mode, count = 0 } = request as Partial<RemixJobBody>
    const { id, status, error, progress, text = '', materials } = jobs.view(job) as GenerationJob & Partial<RemixJob>
    const answer = { id, status, error, progress, text, materials, mode, requested_count: count }
    // The id may be that of a remix or of one of its films. For a film, the remix that holds it is
    // searched for.
    const remix = remixes.get(id) ?? remixes.all().find(({ candidates }) => candidates.some(({ film }) => film === id))
    // This covers a remix still being planned, one whose planning failed, the smaller jobs, and a
    // film that a retry has replaced.
    if (!remix) return { ...answer, candidates: [] }
    const { sound } = remix
    const whole = remix.id === id
    const own = whole ? remix.candidates : remix.candidates.filter(({ film }) => film === id)
    const candidates = own.map(each => candidateOf(owner, each))
    const shared = { ...answer, text: remix.text, candidates }
    if (!whole) return { ...shared, requested_count: 1 }
    // `job_id` is given to derived videos alone, so this leaves the first round. Of three videos
    // with one retried, two are counted, and an adjustment does not set the remix back to running.
    const first = candidates.filter(({ job_id }) => job_id === undefined)
    // Failed videos are counted as well, since nothing more is to be expected of them.
    const ready = first.filter(({ status }) => status !== 'pending').length
    const label = `正在剪辑视频，已完成 ${ready} / ${first.length} 条`
    // The remix job has already ended here, so its own status must be overridden. With one of
    // three films done it reads running, and it reads failed when every video failed. Materials
    // deleted since are left out, where describing them would fail the whole view.
    return {
      ...shared,
      ...(ready < first.length && { status: 'running', progress: { ...progress, label } }),
      ...(candidates.every(({ status }) => status === 'failed') && { status: 'failed', error: 'GENERATION_FAILED' }),
      materials: idsIn(request.material_ids).flatMap(id => (assets.has(owner, id) ? described(owner, id) : [])),
      ...(mode === 'oral' && { sound_mapping: sound.spans }),
    }
  }

  /** A remix, its job and one of its videos. */
  function found(owner: string, id: string, candidateId: unknown) {
    // The row is fetched by its id alone, so it is this lookup that ties the remix to the user.
    const order = jobs.get(owner, id)
    const remix = remixes.get(id)
    const candidate = remix?.candidates.find(({ id }) => id === candidateId)
    if (!remix || !candidate) throw refusal(404, '这条混剪视频已不存在')
    return { order, remix, candidate }
  }

  function shotsOf({ owner, sound }: Remix, { request }: Job, shots: unknown): RemixShot[] {
    // Shots may use the materials of the original order and, in oral mode, the source itself.
    const offered = [...idsIn(request.material_ids), ...(request.mode === 'oral' ? [sound.id] : [])]
    const isSound = (shot: unknown): shot is RemixShot => {
      if (!isRecord(shot) || !offered.includes(String(shot.asset_id))) return false
      const { start, end, source_start: from, source_end: to } = shot as RemixShot
      // A shot must last as long on the film as in its source, within 0.02 s. From 2 to 5 on the
      // film fits 10 to 13 in the source, but not 10 to 14. The test is negated as a whole, so
      // that a missing number, which makes a comparison false, is refused too.
      if (!(start >= 0 && end > start && from >= 0 && Math.abs(to - from - end + start) < 0.02)) return false
      const { duration } = assets.get(owner, String(shot.asset_id))
      // A still picture has duration 0 and no end to run past. A video may be overrun by the same
      // small tolerance.
      return duration === 0 || to <= duration + 0.02
    }
    if (!Array.isArray(shots) || shots.length === 0 || !shots.every(isSound))
      throw refusal(422, '镜头安排无效，请检查后重试')
    return shots
  }

  // Builds the handler shared by the orders that differ just in kind, price and the media they
  // name. The project and the media are looked at before the job is created, so a refusal leaves
  // no job behind.
  const look =
    (kind: string, paid: boolean, mediaOf: (body: PlainRecord) => unknown[]) =>
    ({ user, body, key }: { user: { id: string }; body: PlainRecord; key: string | null }) => {
      projects.get(user.id, body.project_id)
      checkMedia(user.id, mediaOf(body))
      return view(jobs.create({ owner: user.id, kind, key, request: body, paid }))
    }

  return [
    route({ method: 'GET', path: '/v1/remix/capabilities', handle: () => ({ available: true }) }),
    route({
      method: 'POST',
      path: '/v1/remix/jobs',
      create: true,
      handle: look(REMIX, true, ({ mode, source_id, voice_id, material_ids }) => [
        mode === 'text' ? voice_id : source_id,
        ...idsIn(material_ids),
      ]),
    }),
    route({
      method: 'GET',
      path: '/v1/remix/jobs/by-key/<key>',
      handle({ user, params }) {
        const job = jobs.byKey(user.id, params.key)
        if (!job?.kind.startsWith(REMIX)) throw refusal(404, '没有这次混剪请求的记录')
        return view(job)
      },
    }),
    route({
      method: 'GET',
      path: '/v1/remix/jobs/<id>',
      handle: ({ user, params }) => view(jobs.get(user.id, params.id)),
    }),
    route({
      method: 'POST',
      path: '/v1/remix/jobs/<id>/adjust',
      create: true,
      handle({ user, params, body, key }) {
        const { order, remix, candidate } = found(user.id, params.id, body.candidate_id)
        const shots = shotsOf(remix, order, body.shots)
        // The name up to `（` is common to a video and its versions, the original included.
        const versions = remix.candidates.filter(({ name }) => name.startsWith(candidate.name.split('（')[0] ?? ''))
        // The first adjustment of `混剪视频 1` finds one name and becomes `混剪视频 1（新版 1）`, the next one
        // `（新版 2）`. Adjusting a version cuts its suffix off first, so suffixes do not pile up.
        const name = `${candidate.name.split('（')[0]}（新版 ${versions.length}）`
        const film = orderFilm(remix, order, { kind: 'remix_adjust', key, paid: true, name, shots })
        const plan = { summary: `${shots.length} 个镜头，由你调整`, shots }
        // The new version is added at the end and the video it came from stays, whereas a retry
        // takes the place of the failed one.
        remixes.put({ ...remix, candidates: [...remix.candidates, { id: newId(), name, plan, film, derived: true }] })
        // Answers with the one new video, not with the whole remix.
        return view(jobs.get(user.id, film))
      },
    }),
    route({
      method: 'POST',
      path: '/v1/remix/jobs/<id>/retry',
      create: true,
      handle({ user, params, body, key }) {
        const { order, remix, candidate } = found(user.id, params.id, body.candidate_id)
        if (!canRetry(jobs.get(user.id, candidate.film))) throw refusal(409, '该视频暂不能重试，请核对原任务')
        const { name, plan } = candidate
        const film = orderFilm(remix, order, { kind: 'remix_retry', key, paid: true, name, shots: plan.shots })
        // The candidate keeps its id, name and plan. `derived` makes `candidateOf` give out the
        // new job's id.
        const again = { ...candidate, film, derived: true }
        // Comparing by identity works because `found` took the candidate out of this same `remix`
        // object.
        remixes.put({ ...remix, candidates: remix.candidates.map(each => (each === candidate ? again : each)) })
        return view(jobs.get(user.id, film))
      },
    }),
    route({
      method: 'POST',
      path: '/v1/remix/analyze',
      create: true,
      handle: look('remix_analysis', false, ({ material_ids }) => idsIn(material_ids)),
    }),
    route({
      method: 'POST',
      path: '/v1/remix/transcribe',
      create: true,
      handle: look('remix_transcript', true, ({ source_id }) => [source_id]),
    }),
    route({
      method: 'POST',
      path: '/v1/remix/script',
      create: true,
      handle({ user, body, key }) {
        const { brief, analysis_job_id } = body
        // Undefined while the analysis is running, after it failed, and for jobs of other kinds
        // without materials, all of which are refused below.
        const seen = isId(analysis_job_id) ? jobs.get(user.id, analysis_job_id).end?.result?.materials : undefined
        if (!Array.isArray(seen)) throw refusal(422, '请先理解画面素材')
        // Takes the titles back out of the descriptions made by `described`.
        const names = seen.map(({ description }: PlainRecord) => String(description).split('：')[0]).join('、')
        // A brief that is missing or longer than 1000 characters is not refused: a sentence naming
        // the materials takes its place.
        const words = isFilledText(brief, 1000) ? brief : `今天带大家看看${names}`
        const text = writeCopy(words, '', { name: nameOf(store, user.id), round: seen.length })
        return deliver(core, user.id, REMIX_SCRIPT, key, { text })
      },
    }),
  ]
}
