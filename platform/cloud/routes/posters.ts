/*
 * Plans posters from a brief, paints them as paid jobs and gives the list of works access to them.
 * A plan is an unpaid job whose result holds the panels. A poster job names its panel by `plan_id`
 * and `index`, and the plan is looked up again for painting, repairing and naming, so it has to
 * stay available as long as its posters. Painted files are recorded in the job's result. A layout
 * repair leaves that result alone and writes a `poster-settings` row under the job's id, which
 * goes first wherever the two are read together.
 */
import { isFilledText, isRecord, isWhole, type PlainRecord } from '#common/checks.ts'
import type {
  PosterBrief,
  PosterCapabilities,
  PosterJob,
  PosterPlan,
  PosterQuality,
  ReceiptLayer,
} from '#common/posters/orders.ts'
import { hasSecondPicture, posterFormats, posterRatios } from '../catalog/posters.ts'
import type { Core } from '../core/core.ts'
import type { Job } from '../core/jobs.ts'
import { type Routes, refusal, route } from '../core/route.ts'
import type { Store } from '../core/store.ts'
import { webpOf } from '../studio/painter.ts'
import { paintPosterPicture, paintPosterText } from '../studio/painter-poster.ts'
import { type PlannedPanel, typesetActivity } from '../writers/poster-layout.ts'
import { wordsOf, writePosterPlan } from '../writers/posters.ts'

const POSTER = 'poster'

/** The texts and picture of a poster after its layout was repaired. */
type PosterSetting = { id: string; artifact_id: string; layers: ReceiptLayer[] }
const posterSettings = (store: Store) => store.table<PosterSetting>('poster-settings')

/**
 * The prefix of the keys under which articles order their pictures. It alone tells them from posters, whose briefs may
 * be the same.
 */
const ARTICLE_KEY = 'wg-image-'

/**
 * Running and failed jobs count as works too, and so does a job without a key.
 */
const isPosterWork = ({ kind, key, end }: Pick<Job, 'kind' | 'key' | 'end'>) =>
  kind === POSTER && end?.status !== 'cancelled' && !key?.startsWith(ARTICLE_KEY)

/** The user's posters among the works, one per job. */
export function createPosterWorks({ jobs, assets, store }: Pick<Core, 'jobs' | 'assets' | 'store'>) {
  const repaired = posterSettings(store)

  /** The ids of all files of a poster. The first is the picture with its texts. */
  const filesOf = ({ id, end }: Job): string[] => {
    const { whole, artifact_id, background } = end?.result ?? {}
    // The order decides which picture the list shows. For an activity, `artifact_id` has the texts
    // and `whole` is missing; for other scenes `artifact_id` is bare, so `whole` must come before
    // it. A repaired picture goes before both. Missing entries are dropped.
    const files = [repaired.get(id)?.artifact_id, whole, artifact_id, background]
    return files.flatMap(file => (typeof file === 'string' ? file : []))
  }

  /** The poster's subject, with its number in a set. */
  function titleOf({ owner, request }: Job): string {
    const planned = jobs.get(owner, String(request.plan_id)).end?.result as unknown as PosterPlan | undefined
    const { name, headline } = planned?.brief.facts ?? {}
    const panels = planned?.plan.items ?? []
    // The panel's own headline serves when the brief's facts give neither a name nor a headline.
    const subject = name || headline || panels[Number(request.index)]?.headline
    // In a set of three, index 1 gives `海报2`. A poster that is alone in its plan gets no number.
    const place = panels.length > 1 ? Number(request.index) + 1 : ''
    return [subject, `海报${place}`].filter(Boolean).join(' · ')
  }

  return {
    /** Newest first. */
    list: (owner: string) => jobs.list(owner).filter(isPosterWork).reverse(),
    // Answers undefined instead of refusing when the id is unknown, is not a poster or was
    // cancelled.
    find: (owner: string, id: string) => jobs.list(owner).find(job => job.id === id && isPosterWork(job)),
    titleOf,
    filesOf,

    /** The poster's picture; `available` is false once its file is gone. */
    pictureOf(job: Job) {
      // A job without files, such as one still running, has no picture.
      const [id] = filesOf(job)
      const known = { kind: 'photo', name: '海报', size: 0, duration: 0, format: 'webp' }
      return id === undefined ? undefined : assets.recall({ id, created_at: Math.floor(job.at / 1000), ...known })
    },
  }
}

const PLAN = 'poster_plan'
const MODEL = 'qwen-poster'
/** The code of an ordered failure that gives a poster with its texts over the subject. */
const COMPOSE_FIX = 'compose_fix'

const capabilities: PosterCapabilities = {
  enabled: true,
  open_scene: true,
  modular_references: true,
  native_typography: false,
  ratios: [...posterRatios],
}

/** Failures after which the picture may exist, with its state and the message. */
const failures = new Map([
  ['PROVIDER_SUBMISSION_UNKNOWN', { picture: 'unknown', text: '生成结果暂时无法确认，请稍后查询' }],
  ['IMAGE_DOWNLOAD_FAILED', { picture: 'succeeded', text: '图片已生成，尚未取回，不需要重新生成' }],
])

/**
 * An empty list passes, which lets the defaults in `checkBrief` through.
 */
const isTexts = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every(text => isFilledText(text, 80))

/** Checks the brief of a poster. */
function checkBrief(core: Core, owner: string, { brief }: PlainRecord): PosterBrief['brief'] {
  if (!isRecord(brief) || !isRecord(brief.facts) || !Object.values(brief.facts).every(fact => typeof fact === 'string'))
    throw refusal(422, '海报需求不完整，请补充后重试')
  // The defaults stand in for fields that are left out. A null is not replaced, and fails the
  // checks below.
  const { ratio, count, angles = [], modules = [], materials = [], mode = 'main', scene } = brief
  if (!posterRatios.some(known => known === ratio)) throw refusal(422, '暂不支持这个海报比例')
  if (!isWhole(count, 1, 10) || !isTexts(angles) || !isTexts(modules) || !isFilledText(scene, 200))
    throw refusal(422, '海报需求不完整，请补充后重试')
  if (!Array.isArray(materials)) throw refusal(422, '海报素材无效，请重新选择')
  // An entry that is not a record turns into the id `false`, so it goes through the same lookup as
  // any other id.
  for (const material of materials) core.assets.get(owner, String(isRecord(material) && material.asset_id))
  // Of the defaults, `mode` alone is written back. Angles, modules and materials that were left
  // out stay left out in the plan's request.
  return { ...(brief as PosterBrief['brief']), mode: mode as PosterBrief['brief']['mode'] }
}

/**
 * Undefined while the job runs, and also when it ended without a result.
 */
const planIn = ({ end }: Job) => end?.result as PosterPlan | undefined

/** Posters: a plan with pictures and texts, then a paid job for each picture. They belong to no project. */
export const posterRoutes: Routes = core => {
  const { jobs, assets, store } = core
  const repaired = posterSettings(store)

  jobs.kind(PLAN, {
    stages: [
      { stage: 'reading', label: '正在理解需求', ms: 1200 },
      { stage: 'writing', label: '正在规划画面', ms: 2300 },
    ],
    // The plan takes the id of its job, because `planOf` searches the jobs by that id.
    finish: ({ id, request }) => ({ id, model: MODEL, ...writePosterPlan(request as PosterBrief['brief']) }),
  })

  // A plan still being written counts as missing, as does the id of a job of another kind.
  function planOf(owner: string, id: unknown): PosterPlan {
    const job = jobs.list(owner).find(job => job.id === id && job.kind === PLAN)
    const plan = job && planIn(job)
    if (!plan) throw refusal(404, '海报方案不存在，请重新生成')
    return plan
  }
  // Takes just the owner and the request, so that an order can be checked before its job exists. A
  // missing index becomes NaN, which finds no panel and is refused.
  const panelOf = ({ owner, request }: Pick<Job, 'owner' | 'request'>) => {
    const panel = planOf(owner, request.plan_id).plan.items[Number(request.index)]
    if (!panel) throw refusal(422, '海报方案中没有这张图片')
    return panel as PlannedPanel
  }

  /** The picture of the catalogue for a panel. Each panel of a set, and each repeated order, gets another variant. */
  function pictureOf(job: Job, { ratio, subject, view, isSecond }: PlannedPanel) {
    const { plan_id, index } = job.request
    // All orders for this panel, oldest first. Later orders come after this job, so its place
    // stays the same and a repair finds the same picture again.
    const same = jobs.list(job.owner).filter(({ request }) => request.plan_id === plan_id && request.index === index)
    // For index 0 and no second panel, the first three orders get turns 0, 3 and 6. Where the
    // ratio has a second picture, turn 0 is the plain file, turn 3 is the `-b` file mirrored, and
    // turn 6 is the plain file mirrored at 0.94 of the zoom.
    const turn = Number(isSecond) + Number(index) + 3 * same.findIndex(({ id }) => id === job.id)
    const arrangement = turn % 2 === 1 && hasSecondPicture(ratio) ? '-b' : ''
    // Without a second picture the mirroring changes with every turn, otherwise with every two, so
    // that both files are used before the mirrored round starts.
    return {
      file: assets.shipped(`posters/${subject}-${posterFormats[ratio].file}${arrangement}.webp`),
      mirrored: Math.floor(turn / (hasSecondPicture(ratio) ? 2 : 1)) % 2 === 1,
      lift: view.lift,
      zoom: view.zoom * (Math.floor(turn / 4) % 2 === 1 ? 0.94 : 1),
    }
  }

  /** Paints the picture with these texts, and stores it as the user's asset. */
  async function paint(job: Job, panel: PlannedPanel, layers: readonly ReceiptLayer[], signal?: AbortSignal) {
    const pen = await paintPosterPicture(pictureOf(job, panel))
    paintPosterText(pen, layers)
    const bytes = await webpOf(pen, 86)
    // Checked after the slow steps and before storing, so that an aborted job leaves no asset
    // behind.
    signal?.throwIfAborted()
    const { width, height } = pen.canvas
    const details = { owner: job.owner, listed: false, kind: 'photo', name: '海报' }
    return assets.fromBytes(bytes, details, { width, height, duration: 0, format: 'webp' }).id
  }

  jobs.kind(POSTER, {
    stages: [
      { stage: 'queued', label: '正在排队', ms: 600 },
      { stage: 'preparing', label: '正在整理素材', ms: 900 },
      { stage: 'generating', label: '正在绘制画面', ms: 5000 },
      { stage: 'saving', label: '正在保存海报', ms: 500 },
    ],
    flaws: [COMPOSE_FIX],
    async finish(job, signal) {
      const panel = panelOf(job)
      const { brief } = planOf(job.owner, job.request.plan_id)
      // This flaw does not stop the job. The texts are set with the fault, and `viewOf` reports
      // the finished poster as a hard failure that a repair can mend.
      const isFaulty = job.doom?.code === COMPOSE_FIX
      // For other scenes the texts are not typeset here, and `layers` stays null.
      const layers = brief.scene === 'activity' ? typesetActivity(brief, panel, isFaulty) : null
      // The bare picture is needed in both branches: as the result itself, or as the background to
      // the text layers.
      const background = await paint(job, panel, [], signal)
      if (!layers) {
        // The poster page draws these texts itself, over the bare picture. The list of works needs a picture with them.
        const words = isPosterWork(job) ? wordsOf(panel, brief) : []
        return {
          artifact_id: background,
          isFaulty,
          ...(words.length > 0 && { whole: await paint(job, panel, words, signal) }),
        }
      }
      // Here the picture with its texts is the result, the other way round from the branch above.
      return { artifact_id: await paint(job, panel, layers, signal), background, layers, isFaulty }
    },
  })

  /** The job as the poster service reads it. */
  function viewOf(job: Job): PosterJob & { model: string } {
    const { id, status, error } = jobs.view(job)
    const { artifact_id, background, layers, isFaulty } = job.end?.result ?? {}
    const setting = repaired.get(id)
    // A repair settles the quality for good: with a setting present, the job's own `isFaulty` no
    // longer counts.
    const quality: PosterQuality =
      isFaulty && !setting
        ? {
            status: 'hard_fail',
            hard_failures: ['文字压住了画面主体，请核对。'],
            user_note: '排版需要调整',
            repair_operation: COMPOSE_FIX,
          }
        : { status: 'pass', hard_failures: [], user_note: '', repair_operation: null }
    // Jobs without layers report their quality alone. After a repair, the repaired layers replace
    // those in the job's result.
    const made = {
      ...(layers !== undefined && {
        text_layers: setting?.layers ?? (layers as ReceiptLayer[]),
        background_asset_id: String(background),
      }),
      quality,
    }
    // For these codes `status` stays failed while `receipt.status` carries the state of the
    // picture, so the two can differ on purpose.
    const failure = failures.get(error ?? '')
    return {
      id,
      status,
      model: MODEL,
      artifact_id: setting?.artifact_id ?? (artifact_id as string | undefined) ?? null,
      error: status === 'failed' ? (failure?.text ?? '图片生成失败，请重试') : null,
      receipt: { status: failure?.picture ?? status, model: MODEL, ...(status === 'succeeded' && made) },
    } as PosterJob & { model: string }
  }

  /** Repairs the layout over the existing picture, without generating or charging anything. */
  async function recompose(job: Job): Promise<void> {
    const panel = panelOf(job)
    const { brief } = planOf(job.owner, job.request.plan_id)
    // The last argument is false whatever the job's flaw was, so the texts are set without the
    // fault this time.
    const layers = brief.scene === 'activity' ? typesetActivity(brief, panel, false) : []
    // The painting is awaited before the row is written. If it fails, the picture shown so far
    // stays in force.
    repaired.put({ id: job.id, layers, artifact_id: await paint(job, panel, layers) })
  }

  // The kind is compared as well, so the key of a plan does not answer as a poster, nor the other
  // way round.
  function known(owner: string, kind: string, key: string): Job {
    const job = jobs.byKey(owner, key)
    if (job?.kind !== kind) throw refusal(404, '没有这次海报请求的记录')
    return job
  }
  const own = (owner: string, id: string) => {
    const job = jobs.get(owner, id)
    if (job.kind !== POSTER) throw refusal(404, '任务不存在')
    return job
  }

  return [
    route({ method: 'GET', path: '/v1/posters/capabilities', handle: () => capabilities }),
    route({
      method: 'POST',
      path: '/v1/posters/plans',
      create: true,
      async handle({ user, body, key }) {
        const request = checkBrief(core, user.id, body)
        // A repeated key joins the plan already ordered instead of starting another. Without a
        // key, every call makes a new plan.
        const earlier = key === null ? undefined : jobs.byKey(user.id, key)
        // The call stays open until the job ends, so the answer is the plan itself. A client that
        // lost the connection can ask by key.
        const job = await jobs.whenEnded(
          earlier ?? jobs.create({ owner: user.id, kind: PLAN, key, request, paid: false }),
        )
        const plan = planIn(job)
        if (!plan) throw refusal(422, '海报方案未能生成，请调整需求后重试')
        return plan
      },
    }),
    route({
      method: 'GET',
      path: '/v1/posters/plans/by-key/<key>',
      handle({ user, params }) {
        const job = known(user.id, PLAN, params.key)
        return { status: job.end?.status ?? 'running', result: planIn(job) ?? null }
      },
    }),
    route({
      method: 'POST',
      path: '/v1/posters/jobs',
      create: true,
      handle({ user, body, key }) {
        // Called for its refusals: an unknown plan or panel must be caught before a paid job is
        // created.
        panelOf({ owner: user.id, request: body })
        return viewOf(jobs.create({ owner: user.id, kind: POSTER, key, request: body, paid: true }))
      },
    }),
    route({
      method: 'GET',
      path: '/v1/posters/jobs/<id>',
      handle: ({ user, params }) => viewOf(own(user.id, params.id)),
    }),
    route({
      method: 'GET',
      path: '/v1/posters/jobs/by-key/<key>',
      handle: ({ user, params }) => viewOf(known(user.id, POSTER, params.key)),
    }),
    route({
      method: 'POST',
      path: '/v1/posters/jobs/<id>/recover',
      async handle({ user, params, body }) {
        const job = own(user.id, params.id)
        if (body.recompose !== true) return viewOf(jobs.recover(job))
        // The repair paints over a finished picture, so a job that is running or failed has
        // nothing to repair.
        if (job.end?.status !== 'succeeded') throw refusal(409, '海报尚未完成，暂不能修复排版')
        await recompose(job)
        // The same job is read again, now with its new `poster-settings` row.
        return viewOf(job)
      },
    }),
  ]
}
