/*
 * Builds the cover templates and the edited workflow state that the cover tests start from.
 */
import type { StaticCoverTemplate } from '#common/creation/templates.ts'
import { fullState } from '#ui/creation/model/workflow/fixture.ts'
import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'

/**
 * A valid template with one required headline. `more` is spread last, so a test can replace any
 * field, such as the hash to get another revision.
 */
export const template = (id: string, more: Partial<StaticCoverTemplate> = {}): StaticCoverTemplate => ({
  id,
  name: '封面',
  kind: 'static',
  source_mode: 'original-pixels',
  requires_foreground: false,
  definition_sha256: 'a'.repeat(64),
  text_slots: [{ key: 'headline', label: '主标题', max_length: 20, multiline: false }],
  ...more,
})

/**
 * Has neither image slots nor categories, which makes it the ordinary case.
 */
export const plain = template('purchased-cover-68-s03-v1')

/** A video with a cover of this template, whose text the user has edited. */
export const editedCover = (of = plain, more: Partial<WorkflowState> = {}) =>
  fullState({ coverRecipe: of.id, coverInputSchema: of, coverAutomatic: false, ...more })
