/*
 * Answers requests about speech profiles and a user's voices. Expressions, pronunciations and the
 * draft are versioned rows, where a save names the version it replaces. A new voice starts as a
 * job, from a recording or a description; the job's finish hook makes an unlisted asset, and a
 * later save request turns that into a listed voice. The operations route reads the ledger by
 * request key, so a client that lost an answer can still learn the outcome.
 */
import { readFileSync } from 'node:fs'
import { isFilledText, type PlainRecord } from '#common/checks.ts'
import {
  DEFAULT_SPEECH_PROFILE,
  offeredSpeechProfiles,
  type SpeechCapabilities,
  type SpeechItem,
} from '#common/creation/speech.ts'
import type { Pronunciation, SavedExpression, VoiceDraft } from '#common/creation/voice.ts'
import type { Asset } from '../core/assets.ts'
import type { Job } from '../core/jobs.ts'
import { type Call, checkVersion, type Routes, refusal, route } from '../core/route.ts'
import { newId } from '../core/secrets.ts'
import type { Store } from '../core/store.ts'
import { SAMPLE_SPEECH as transcript } from '../studio/speech.ts'

/** Languages that aren't fully available. */
const speechStates = new Map<string, SpeechItem['status']>([
  ['zh-CN-sichuan', 'trial'],
  ['wuu-CN', 'pending_validation'],
  ['it', 'engine_unavailable'],
])

const speechItems = Object.entries(offeredSpeechProfiles).map(([id, label]): SpeechItem => {
  // The id zh-CN-sichuan gives language zh, locale zh-CN and dialect sichuan; wuu-CN has no
  // dialect, and it has neither region nor dialect, so its locale is null.
  const [language = id, region, dialect = null] = id.split('-')
  // A profile missing from speechStates counts as enabled. One on trial can be used too; the other
  // two states keep the item in the list but mark it unavailable.
  const status = speechStates.get(id) ?? 'enabled'
  const available = status === 'enabled' || status === 'trial'
  return {
    id,
    label,
    language,
    locale: region ? `${language}-${region}` : null,
    dialect,
    provider: null,
    status,
    available,
  }
})

export const speechRoutes: Routes = () => [
  route({
    method: 'GET',
    path: '/v1/speech/capabilities',
    handle: (): SpeechCapabilities => ({ default_profile: DEFAULT_SPEECH_PROFILE, items: speechItems }),
  }),
]

type Versioned = { id: string; version: number }

/** Small records of an account with an optimistic lock, because several devices edit them. */
function createVersioned<Value extends Versioned>(store: Store, name: string) {
  const rows = store.table<{ id: string; owner: string; value: Value }>(name)
  // The owner is part of the key, so two accounts can use the same id without meeting; the voice
  // draft relies on this, since its id is the same for each account.
  const place = (owner: string, id: string) => `${owner}:${id}`
  const get = (owner: string, id: string) => rows.get(place(owner, id))?.value
  return {
    get,
    // flatMap filters here: a row of another owner gives an empty array, which vanishes from the
    // result.
    list: (owner: string) => ({ items: rows.all().flatMap(row => (row.owner === owner ? row.value : [])) }),
    // Replaces the whole value instead of merging into it, so a member left out of the body is
    // lost. expected_version is split off and not stored, and id and version come after the
    // spread, so the body can't set them.
    save(owner: string, id: string, { expected_version: expected, ...members }: PlainRecord) {
      // A missing row counts as version 0, so a first save is checked against 0 and stored as
      // version 1. Nothing is awaited between this read and the put, so no other save in the
      // process can slip in between.
      const version = get(owner, id)?.version ?? 0
      checkVersion(expected, version)
      const value = { ...members, id, version: version + 1 } as Value
      return rows.put({ id: place(owner, id), owner, value }).value
    },
    // Takes no version. A later save under the same id starts again from 0.
    remove: (owner: string, id: string) => rows.remove(place(owner, id)),
  }
}

/** The part of a recording that was asked for. */
type ClipRequest = { source_duration: number; start?: number; end?: number }
/**
 * Ties the name and prompt of a described voice to the job that makes its sound; id and job_id are
 * different ids.
 */
type Candidate = { id: string; owner: string; job_id: string; name: string; prompt: string }

const REFERENCE = 'voice_reference'
const CANDIDATE = 'voice_candidate'

/** Characters with several readings. */
const readings = new Map([
  ['重', ['zhòng', 'chóng']],
  ['长', ['cháng', 'zhǎng']],
  ['行', ['xíng', 'háng']],
  ['乐', ['lè', 'yuè']],
  ['好', ['hǎo', 'hào']],
  ['还', ['hái', 'huán']],
  ['得', ['dé', 'děi', 'de']],
])

const tones = [1.1, 0.85, 1.25, 0.95]

/** The sample voice at another pitch, by changing the sample rate in the file's header. */
function inventedVoice(sample: Buffer, count: number) {
  // Bytes 24 to 27 of the header hold the sample rate. Counts 0 to 3 pick the four tones and 4
  // starts over; a count of -1 finds no tone and keeps the rate. With count 0, 24000 becomes
  // 26400.
  const rate = Math.round(sample.readUInt32LE(24) * (tones[count % tones.length] ?? 1))
  // A copy, so the header writes below leave the caller's sample as it was.
  const bytes = Buffer.from(sample)
  bytes.writeUInt32LE(rate, 24)
  // The byte rate must follow the sample rate: one channel with two bytes per sample.
  bytes.writeUInt32LE(rate * 2, 28)
  // Takes off the 44 bytes of header, counts two bytes per sample and rounds to milliseconds.
  // 480044 bytes at a rate of 26400 are 240000 samples, or 9.091 seconds.
  return { bytes, format: 'wav', duration: Math.round((bytes.length - 44) / 2 / (rate / 1000)) / 1000 }
}

/** The routes whose results `/v1/voice/operations/<key>` looks up. */
const CREATE = 'POST /v1/voice/candidates'
/**
 * CREATE and these two repeat the method and path of routes below, placeholders included. A path
 * changed there has to change here too, or the operations route looks in the wrong place.
 */
const saves = ['POST /v1/voice/references/<id>/save', 'POST /v1/voice/candidates/<id>/save']

/** Voices: expressions and pronunciations, and new voices from a recording or a description. */
export const voiceRoutes: Routes = core => {
  const { store, jobs, assets, ledger } = core
  const drafts = createVersioned<VoiceDraft & { id: string }>(store, 'voice-drafts')
  const expressions = createVersioned<SavedExpression>(store, 'voice-expressions')
  const pronunciations = createVersioned<Pronunciation>(store, 'voice-pronunciations')
  const candidates = store.table<Candidate>('voice-candidates')

  jobs.kind(REFERENCE, {
    // The id returned here is what referenceOf and save later read from the job's result. The
    // asset is unlisted because the user hasn't saved it as a voice yet.
    finish({ owner, request }) {
      const clip = { owner, listed: false, kind: 'voice_prepared', name: '参考片段' }
      return { artifact_id: assets.fromSound(String(request.source_id), clip).id }
    },
  })
  jobs.kind(CANDIDATE, {
    finish({ id, owner }) {
      // The candidate's place in the table, across all owners, chooses the tone, so neighbouring
      // candidates differ in pitch. The row is found by job id because the job is created before
      // the row.
      const count = candidates.all().findIndex(({ job_id }) => job_id === id)
      const { bytes, ...facts } = inventedVoice(readFileSync(assets.sample('voice.wav').file), count)
      const candidate = { owner, listed: false, kind: 'voice_candidate', name: '候选声音' }
      return { artifact_id: assets.fromBytes(bytes, candidate, facts).id }
    },
  })

  /** The clip that was cut from a recording, once it is ready. */
  function referenceOf({ request, end }: Job) {
    // A job that still runs, or ended without a result, has no clip to describe yet.
    if (!end?.result) return undefined
    // Without start and end the clip is the first 30 seconds, or the whole of a shorter recording:
    // a source of 12.5 seconds ends at 12.5, one of 75 at 30.
    const { source_duration, start = 0, end: until = Math.min(source_duration, 30) } = request as ClipRequest
    const spoken = { transcript, language: 'zh', warnings: [] }
    return { asset_id: String(end.result.artifact_id), start, end: until, source_duration, ...spoken }
  }

  /** Adds a finished voice to the library. */
  function save({ user, body }: Call, job: Job) {
    // This transcript comes from the body and hides the imported sample text of the same name.
    const { name, transcript, language } = body
    // A running job has no end and is refused here as well, so the result below is read only after
    // success.
    if (job.end?.status !== 'succeeded') throw refusal(409, '声音尚未准备完成')
    if (!isFilledText(name, 160)) throw refusal(422, '请填写声音名称')
    const details = { owner: user.id, listed: true, kind: 'voice', name, more: { transcript, language } }
    // Makes a listed voice from the job's unlisted asset, under the name the user chose.
    return assets.fromSound(String(job.end.result?.artifact_id), details)
  }

  return [
    route({ method: 'GET', path: '/v1/voice/capabilities', handle: () => ({ voice_creation: true }) }),
    route({ method: 'GET', path: '/v1/voice/expressions', handle: ({ user }) => expressions.list(user.id) }),
    route({
      method: 'PUT',
      path: '/v1/voice/expressions/<id>',
      handle: ({ user, params, body }) => expressions.save(user.id, params.id, body),
    }),
    route({
      method: 'DELETE',
      path: '/v1/voice/expressions/<id>',
      handle: ({ user, params }) => expressions.remove(user.id, params.id),
    }),
    route({ method: 'GET', path: '/v1/voice/pronunciations', handle: ({ user }) => pronunciations.list(user.id) }),
    route({
      method: 'PUT',
      path: '/v1/voice/pronunciations/<id>',
      handle: ({ user, params, body }) => pronunciations.save(user.id, params.id, body),
    }),
    route({
      method: 'DELETE',
      path: '/v1/voice/pronunciations/<id>',
      handle: ({ user, params }) => pronunciations.remove(user.id, params.id),
    }),
    route({
      method: 'POST',
      path: '/v1/voice/readings',
      // A word that isn't in the table gets an empty list, not an error; 得 gets three items.
      handle: ({ body: { word } }) => ({
        items: (readings.get(String(word)) ?? []).map(reading => ({ reading, reading_mode: 'pinyin' })),
      }),
    }),
    route({
      method: 'GET',
      path: '/v1/voice/draft',
      // Version 0 matches what save assumes for a missing row, so a client can send it back with
      // its first draft.
      handle: ({ user }) => drafts.get(user.id, 'draft') ?? { version: 0 },
    }),
    route({
      method: 'PUT',
      path: '/v1/voice/draft',
      handle: ({ user, body }) => ({ version: drafts.save(user.id, 'draft', body).version }),
    }),

    route({
      method: 'GET',
      path: '/v1/voice/assets/<id>',
      handle: ({ user, params }) => assets.get(user.id, params.id),
    }),
    route({
      method: 'POST',
      path: '/v1/voice/references',
      create: true,
      handle({ user, body, key }) {
        const { duration: source_duration } = assets.get(user.id, String(body.source_id))
        // The duration found in the asset stands after the body, so it replaces any
        // source_duration the client sent.
        const request = { ...body, source_duration }
        return jobs.view(jobs.create({ owner: user.id, kind: REFERENCE, key, request, paid: false }))
      },
    }),
    route({
      method: 'GET',
      path: '/v1/voice/references/<id>',
      handle({ user, params }) {
        const job = jobs.get(user.id, params.id)
        return { job: jobs.view(job), reference: referenceOf(job) }
      },
    }),
    route({
      method: 'POST',
      path: '/v1/voice/references/<id>/save',
      create: true,
      handle: call => save(call, jobs.get(call.user.id, call.params.id)),
    }),
    route({
      method: 'POST',
      path: '/v1/voice/candidates',
      create: true,
      handle({ user, body, key }) {
        const { name, prompt } = body
        // Checked before the paid job is created, so a refused request starts nothing.
        if (!isFilledText(name, 160) || !isFilledText(prompt, 1000)) throw refusal(422, '声音名称或描述无效')
        const job = jobs.create({ owner: user.id, kind: CANDIDATE, key, request: body, paid: true })
        // The owner is dropped from the answer; the rest of the row goes to the client.
        const { owner: _, ...candidate } = candidates.put({ id: newId(), owner: user.id, job_id: job.id, name, prompt })
        // The job has only just been created, so the answer carries no asset id. The operations
        // route adds it once the job has a result.
        return { status: 'succeeded', ...candidate, transcript }
      },
    }),
    route({
      method: 'POST',
      path: '/v1/voice/candidates/<id>/save',
      create: true,
      handle(call) {
        const candidate = candidates.get(call.params.id)
        // The table is read by id alone, so ownership is checked here. A missing candidate and one
        // of another user get the same answer.
        if (candidate?.owner !== call.user.id) throw refusal(404, '候选声音不存在')
        return save(call, jobs.get(call.user.id, candidate.job_id))
      },
    }),
    route({
      method: 'GET',
      path: '/v1/voice/operations/<key>',
      handle({ user, params: { key } }) {
        const created = ledger.find(user.id, key, CREATE)
        if (created.state === 'unclear') return { status: 'running' }
        if (created.state === 'found') {
          const candidate = created.value as Candidate & { status: string }
          // The ledger holds the answer as it was given at creation, so the asset id is read from
          // the job each time; it is undefined until there is a result.
          return { ...candidate, asset_id: jobs.get(user.id, candidate.job_id).end?.result?.artifact_id }
        }
        // The key may belong to either way of saving a voice, so both paths are tried and the
        // first one found counts.
        const saved = saves.map(path => ledger.find(user.id, key, path)).find(({ state }) => state === 'found')
        if (saved?.state !== 'found') return { status: 'unknown' }
        const asset = saved.value as Asset
        const { name, transcript } = asset
        return { status: 'succeeded', name, transcript, asset }
      },
    }),
  ]
}
