import { isAmong } from '../checks.ts'
import type { CloudPath } from '../cloud/contract.ts'

/**
 * The catalogue sections that the agent can read before it plans a flow. Sections without a `route` are built in.
 * `keep`: the members that the agent receives. `of`: the possible names of the list in the answer; the first that
 * exists is used.
 */
export type SectionRow = { route?: CloudPath<'GET'>; keep?: readonly string[]; of?: readonly string[] }

export const sectionTable = {
  overview: {},
  industries: { route: '/v1/library/industries' },
  structures: { route: '/v1/copy/structures' },
  personas: { route: '/v1/personas' },
  copy_history: { route: '/v1/copy/history' },
  merchant: { route: '/v1/my-context' },
  assets: { route: '/v1/assets' },
  speech: { route: '/v1/speech/capabilities' },
  voice: {
    route: '/v1/voice/capabilities',
    keep: ['schema_version', 'reference_upload', 'annotations', 'reference_style', 'voice_creation'],
  },
  avatar: {
    route: '/v1/avatar/image/capabilities',
    keep: [
      ...['available', 'enabled', 'reason', 'message'],
      ...['resolutions', 'min_duration', 'max_duration', 'prompt_limit'],
    ],
  },
  remix: { route: '/v1/remix/capabilities', keep: ['available', 'reason'] },
  packaging: {
    route: '/v1/packaging-templates',
    of: ['items', 'templates'],
    keep: [
      ...['id', 'name', 'title', 'enabled', 'available', 'input_schema', 'description', 'summary'],
      ...['supported_aspects', 'requires_speech', 'supported_inputs', 'selector', 'version'],
    ],
  },
  styles: {
    route: '/v1/custom-styles',
    of: ['items'],
    keep: ['id', 'display_name', 'description', 'cover_asset_id', 'visual', 'motion'],
  },
  cover: {},
  grade: {},
  expressions: { route: '/v1/voice/expressions' },
  pronunciations: { route: '/v1/voice/pronunciations' },
} as const satisfies Record<string, SectionRow>

export type Section = keyof typeof sectionTable
export const sections = Object.keys(sectionTable) as readonly Section[]
export const isSection = isAmong(sections)
