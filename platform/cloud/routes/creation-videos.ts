import { isFilledText, isRecord, type PlainRecord } from '#common/checks.ts'
import type { ModelCatalog } from '#common/creation/models.ts'
import { isCommerceMode } from '#common/creation/modes.ts'
import { CATALOG_REVISION, models, scenes } from '../catalog/models.ts'
import { lookId, people, readyMade } from '../catalog/people.ts'
import type { Core } from '../core/core.ts'
import type { Job } from '../core/jobs.ts'
import { type Routes, recordsIn, refusal, route } from '../core/route.ts'
import { BIG_TEXT, PLAIN_SUBTITLES } from '../studio/captions.ts'
import { type Cut, cutFilm, type Shot } from '../studio/film.ts'
import { loadPicture } from '../studio/painter.ts'
import type { Segment } from '../studio/speech.ts'
import { CATALOG_VERSION, checkOrder } from './jobs.ts'
import { isAuthorised } from './portraits.ts'

const PROMPT_LETTERS = 22

/** A frame size for a ratio like "9:16"; null for "auto". */
function sizeOf(ratio: unknown) {
  const [width = 0, height = 0] = String(ratio).split(':').map(Number)
  return width > 0 && height > 0 ? { width: width * 100, height: height * 100 } : null
}

/** The path of a ready-made person's picture. */
function lookFile({ assets }: Core, id: unknown): string | undefined {
  const own = people.flatMap(person =>
    person.looks.map(([picture], place) => [lookId(person, place), picture] as const),
  )
  const known = new Map([...own, ...readyMade.map(({ id, url }) => [id, url] as const)])
  const picture = known.get(String(id))
  return picture && assets.shipped(`photo-edit/${picture}.webp`)
}

/** Stands in for a video model: shows the order's own pictures one after another. */
async function orderedVideo(core: Core, { owner, request }: Job): Promise<Cut> {
  const { assets } = core
  const params = isRecord(request.params) ? request.params : {}
  const materials = recordsIn(request.materials).map(({ asset_id, role }) => ({ id: String(asset_id), role }))
  const reference = materials.find(({ role }) => role === 'reference_video')
  const pictures = materials.filter(each => each !== reference)
  const fileOf = ({ id }: { id: string }) => assets.file(owner, id)

  const seconds = Number(params.duration) || (reference && assets.get(owner, reference.id).duration) || 5
  const leading = reference ?? pictures[0]
  const { width = 900, height = 1600 } = leading ? assets.get(owner, leading.id) : {}
  const size = sizeOf(params.ratio) ?? { width, height }
  const isSilent = params.audio === false || request.provider_audio === 'off' || request.voice_mode === 'mute'
  const tune = isSilent ? undefined : { file: assets.sample('music.mp3').file, volume: 0.3 }
  /** The dubbing that replaces the video's own sound, which may stay in the background. */
  const dubbing = request.audio_id ? fileOf({ id: String(request.audio_id) }) : undefined
  const behind = { volume: request.preserve_ambient === false ? 0 : Number(request.ambient_volume ?? 0.2) }

  if (isCommerceMode(request.mode)) {
    const { director, presetId } = isRecord(request.commerce) ? request.commerce : {}
    const script = isRecord(director) && isRecord(director.script) ? director.script : {}
    const person = pictures.find(({ role }) => role === 'person')
    const subjects = pictures.filter(each => each !== person)
    const each = seconds / Math.max(1, subjects.length)
    const inTurn = subjects.map(({ id }, at) => ({ start: at * each, end: (at + 1) * each, asset_ids: [id] }))
    const scripted = recordsIn(script.shots)
    const planned: PlainRecord[] = scripted.length > 0 ? scripted : inTurn
    const shots = planned.map(({ start, end, asset_ids }, index): Shot => {
      const wanted = subjects.find(({ id }) => Array.isArray(asset_ids) && asset_ids.includes(id))
      const shown = wanted ?? subjects[index % subjects.length]
      const file = shown ? fileOf(shown) : assets.sample('shop.jpg').file
      return { file, moves: false, seconds: Number(end) - Number(start) }
    })
    const subtitles = planned.map(({ start, end, dialogue, voice }): Segment => {
      return { start: Number(start), end: Number(end), text: voice === 'silent' ? '' : String(dialogue ?? '') }
    })
    const isSpoken = subtitles.some(({ text }) => text !== '')
    const face = person ? fileOf(person) : lookFile(core, presetId)
    return {
      seconds,
      picture: { ...size, shots },
      captions: { look: PLAIN_SUBTITLES, subtitles, corner: face && isSpoken ? await loadPicture(face) : undefined },
      ...(isSpoken && !isSilent ? { speech: assets.sample('voice.wav').file } : { music: tune }),
    }
  }

  if (reference) {
    const file = fileOf(reference)
    const [first] = pictures
    const face = first ? fileOf(first) : lookFile(core, request.platform_portrait_id)
    const own = isSilent || !assets.get(owner, reference.id).has_audio ? undefined : file
    return {
      seconds,
      picture: { ...size, shots: [{ file, moves: true, seconds }] },
      captions: { look: PLAIN_SUBTITLES, subtitles: [], corner: face ? await loadPicture(face) : undefined },
      speech: dubbing ?? own,
      music: dubbing && own ? { file: own, ...behind } : undefined,
    }
  }

  const frames = pictures.length > 0 ? pictures.slice(0, 2).map(fileOf) : [assets.sample('shop.jpg').file]
  const text = Array.from(String(request.prompt).replace(/\s+/g, ' ')).slice(0, PROMPT_LETTERS).join('')
  return {
    seconds,
    picture: { ...size, shots: frames.map(file => ({ file, moves: false, seconds: seconds / frames.length })) },
    captions: { look: BIG_TEXT, subtitles: [{ start: 0, end: seconds, text }] },
    speech: dubbing,
    music: dubbing && tune ? { ...tune, ...behind } : tune,
  }
}

/** Videos generated from prompts, pictures and other videos. */
export const creationVideoRoutes: Routes = core => {
  const { jobs, assets, projects } = core

  /** One model requires the authorisation of the people who are shown. */
  function checkPeople({ owner, request: { model_id, materials } }: Job) {
    const shown = model_id === 'seedance' && Array.isArray(materials) ? materials : []
    if (shown.every(({ role, asset_id }) => role !== 'person' || isAuthorised(core, owner, asset_id))) return
    throw refusal(422, '请先完成本人形象授权', 'PORTRAIT_AUTHORIZATION_REQUIRED')
  }

  jobs.kind('video_generate', {
    async finish(job, signal) {
      checkPeople(job)
      const { owner, request } = job
      const { bytes, facts } = await cutFilm(await orderedVideo(core, job), signal)
      signal.throwIfAborted()
      const asset = assets.fromBytes(bytes, { owner, listed: false, kind: 'video', name: '生成视频' }, facts)
      projects.addResult(job, 'source', asset)
      const model_name = models.find(({ id }) => id === request.model_id)?.name
      return { artifact_id: asset.id, snapshot: { model_name } }
    },
  })

  function checkVideo(owner: string, order: PlainRecord) {
    const scene = scenes.find(({ id }) => id === order.mode)
    if (!scene?.allowed.includes(String(order.model_id))) throw refusal(422, '此场景暂不支持所选模型')
    projects.get(owner, order.project_id)
    checkOrder(core, owner, order)
  }

  return [
    route({
      method: 'GET',
      path: '/v1/creation/models',
      handle: (): ModelCatalog => ({ revision: CATALOG_REVISION, models, scenes }),
    }),
    route({
      method: 'POST',
      path: '/v1/creation/quote',
      handle({ user, body }) {
        checkVideo(user.id, body)
        return { catalog_version: CATALOG_VERSION }
      },
    }),
    route({
      method: 'POST',
      path: '/v1/creation/jobs',
      create: true,
      handle({ user, body, key }) {
        if (!isFilledText(body.prompt, 10_000)) throw refusal(422, '请填写提示词')
        checkVideo(user.id, body)
        return jobs.view(jobs.create({ owner: user.id, kind: 'video_generate', key, request: body, paid: true }))
      },
    }),
  ]
}
