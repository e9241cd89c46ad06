/*
 * Lists the cloud requests for creation projects, video jobs, portraits and remixes, with larger
 * size limits for some paths. Most answers go through a `read…` function; the quote and the prompt
 * have only a type. Bodies that create portraits and portrait groups are described member by
 * member, as is the query of the platform portraits, while project, job and remix bodies have only
 * a type. Remix rows are assembled from the shared pieces `keyed` and `remixJob`, so a change to
 * either reaches several requests.
 */
import { isId, type PlainRecord } from '../../../checks.ts'
import type { CreationMode } from '../../../creation/modes.ts'
import type { RemixJobBody, RemixShot } from '../../../creation/remix.ts'
import {
  type Quote,
  readModels,
  readPlatformLook,
  readPlatformPage,
  readPortrait,
  readPortraitGroup,
  readPortraits,
  readProject,
  readProjects,
  readRemixCapability,
  readRemixJob,
  readRemixScript,
} from '../../answers/creation.ts'
import { trusted } from '../../answers/shapes.ts'
import type { TextResult } from '../../answers/texts.ts'
import { readJob } from '../../answers/works.ts'
import { exactly, like, only, text, unchecked } from '../../request-checks.ts'
import { bare, type Family } from '../../request-rows.ts'

/** The other members depend on mode and model. The cloud validates them. */
type VideoOrder = {
  /**
   * The same type serves the quote and the job itself, so a member that becomes required here is
   * required in both requests.
   */
  project_id: string
  mode: CreationMode
  model_id: string
  prompt: string
  /**
   * Because of this signature, a misspelled optional member still compiles: an order with an extra
   * `modelId` is accepted as long as `model_id` is there, too. The compiler reports only problems
   * with the four named members.
   */
  [member: string]: unknown
}

/** `analysis_job_id`: the analysis of the materials that the script is based on. */
type ScriptOrder = { project_id: string; material_ids: readonly string[]; brief: string; analysis_job_id?: string }

/**
 * `as const` keeps the literal "required"; without it, the type would widen to string. The script
 * request uses this piece directly, because its answer is a script and not a job.
 */
const keyed = { key: 'required' } as const
/**
 * Starting, adjusting, retrying, analyzing and transcribing all answer with a remix job, so these
 * five rows share the key rule and the reader. Each row adds its own body after the spread. The
 * two rows that read a job, by id or by key, use the same reader, so a job has one shape however
 * it was obtained.
 */
const remixJob = { ...keyed, answer: readRemixJob } as const

/** Creation projects, the portraits for product videos, and remixes of finished videos. */
export const creation = {
  rows: {
    'GET /v1/creation/models': { ...bare, answer: readModels },
    'GET /v1/creation/projects': { ...bare, answer: readProjects },
    'GET /v1/creation/projects/<id>': { ...bare, answer: readProject },
    'POST /v1/creation/projects': {
      body: unchecked<{ id: string; mode: CreationMode; name?: string }>(),
      answer: readProject,
    },
    'PUT /v1/creation/projects/<id>': {
      body: unchecked<{ expected_version: number; name?: string; draft?: PlainRecord }>(),
      answer: readProject,
    },
    'POST /v1/creation/projects/<id>/source': {
      body: unchecked<{ expected_version: number; asset_id: string }>(),
      answer: readProject,
    },
    'POST /v1/creation/projects/<id>/complete': bare,
    'POST /v1/creation/jobs': { body: unchecked<VideoOrder>(), answer: readJob },
    'POST /v1/creation/jobs/<id>/retry': { key: 'required', body: 'none', answer: readJob },
    'POST /v1/creation/quote': { body: unchecked<VideoOrder>(), answer: trusted<Quote>() },
    'POST /v1/creation/prompt': {
      body: unchecked<{ project_id: string; text: string; model_id: string; context: string }>(),
      answer: trusted<TextResult>(),
    },

    'GET /v1/commerce/platform-portraits/platform_<[A-Za-z0-9_-]{1,91}>': { ...bare, answer: readPlatformLook },
    'GET /v1/commerce/platform-portraits': {
      ...bare,
      query: only({
        page: like(/^(?:[1-9][0-9]{0,4}|100000)$/),
        search: text(0, 200),
        gender: text(0, 20),
        country: text(0, 60),
        age: like(/^(?:[0-9]{1,3}-[0-9]{1,3})?$/),
      }),
      answer: readPlatformPage,
    },
    'GET /v1/commerce/portraits': { ...bare, answer: readPortraits },
    'GET /v1/commerce/portraits/<id>': { ...bare, answer: readPortrait },
    'GET /v1/commerce/portrait-groups/<id>': { ...bare, answer: readPortraitGroup },
    'POST /v1/commerce/portrait-groups': {
      key: 'none',
      body: exactly({ id: isId, name: text(1, 100) }),
      answer: readPortraitGroup,
    },
    'POST /v1/commerce/portraits': {
      key: 'none',
      body: exactly({ id: isId, group_id: isId, asset_id: isId, name: text(1, 160) }),
      answer: readPortrait,
    },

    'GET /v1/remix/capabilities': { ...bare, answer: readRemixCapability },
    'GET /v1/remix/jobs/<id>': { ...bare, answer: readRemixJob },
    'GET /v1/remix/jobs/by-key/<key>': { ...bare, answer: readRemixJob },
    'POST /v1/remix/jobs': { ...remixJob, body: unchecked<RemixJobBody>() },
    'POST /v1/remix/jobs/<id>/adjust': {
      ...remixJob,
      body: unchecked<{ candidate_id: string; shots: readonly RemixShot[] }>(),
    },
    'POST /v1/remix/jobs/<id>/retry': { ...remixJob, body: unchecked<{ candidate_id: string }>() },
    'POST /v1/remix/analyze': {
      ...remixJob,
      body: unchecked<{ project_id: string; material_ids: readonly string[] }>(),
    },
    'POST /v1/remix/transcribe': { ...remixJob, body: unchecked<{ project_id: string; source_id: string }>() },
    'POST /v1/remix/script': { ...keyed, body: unchecked<ScriptOrder>(), answer: readRemixScript },
  },
  limits: {
    '/v1/creation/projects*': { size: 300_000 },
    '/v1/creation/jobs': { size: 100_000 },
    '/v1/remix/*': { size: 100_000 },
  },
} as const satisfies Family
