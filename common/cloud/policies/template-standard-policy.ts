/*
 * Decides whether a request to apply a packaging template is well formed. `isApplication` checks
 * the body for the table's one row, and `validRequest` searches the rows through a finder.
 */
import { isHash, isId } from '../../checks.ts'
import { isNormalizedPortraitConfig } from '../../creation/portrait.ts'
import { readJob } from '../answers/works.ts'
import { exactly, flag, number, type Passed, whole } from '../request-checks.ts'
import { type Family, rowFinder, rowsOf } from '../request-rows.ts'

/**
 * The reference and its expected hash are required, the rest optional. `isApplication` adds the
 * rule that links the two portrait members.
 */
const application = exactly(
  { reference_id: isId, expected_sha256: isHash },
  {
    project_id: isId,
    source_revision: whole(),
    bgm_id: isId,
    bgm_volume: number(0, 1),
    music_enabled: flag,
    portrait_config: isNormalizedPortraitConfig,
    portrait_asset_id: isId,
  },
)

/** A beautified portrait needs the settings that it was made with. */
const isApplication = (body: unknown): body is Passed<typeof application> =>
  application(body) && (body.portrait_asset_id === undefined || body.portrait_config !== undefined)

/** Applies a standard packaging template to a recording. */
export const templateStandard = {
  rows: {
    'POST /v1/templates/<slug>/apply': { key: 'required', body: isApplication, answer: readJob },
  },
} as const satisfies Family

/**
 * Built once when the module loads and reused by each call.
 */
const findRow = rowFinder(rowsOf(templateStandard))

export const validRequest = (input: unknown): boolean => findRow(input) !== undefined
