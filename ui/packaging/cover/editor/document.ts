import { isRecord, type PlainRecord } from '#common/checks.ts'
import type { StaticCoverTemplate } from '#common/creation/templates.ts'
import { withoutPreviewUrl } from '#ui/creation/model/templates/cover-catalog.ts'
import { type CoverContent, sanitizeCoverImageAssets } from '#ui/creation/model/templates/cover-requests.ts'
import {
  type CoverEditorDocument,
  coverDocumentForRequest,
  coverOrderFields,
} from '#ui/creation/model/workflow/cover-document.ts'
import type { CoverDocument, WorkflowArtifact, WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { plainDocument, sourceOfShown } from '../rules.ts'

/** One step of the editor's history: how the cover looks, and what it says. */
export type CoverEntry = { document: CoverDocument; content: CoverContent }

/** The edits of one text; absent fields keep the template's values. `x` and `y` are offsets in pixels of the canvas. */
export type SlotEdit = Partial<
  Record<'x' | 'y' | 'rotation' | 'scale' | 'stroke_width', number> &
    Record<'font' | 'fill' | 'stroke' | 'highlight_color' | 'highlight', string>
>

export const COVER_EXPRESSIONS = ['开心', '狂喜', '惊讶', '生气', '悲伤', '怀疑'] as const

const COVER_FONT_NAMES: ReadonlyMap<string, string> = new Map([
  ['noto-sans-sc', '思源黑体'],
  ['youshe-biaotihei', '优设标题黑'],
  ['noto-serif-sc', '思源宋体'],
  ['source-han-serif-sc-heavy', '思源宋体·特粗'],
  ['source-han-serif-sc-bold', '思源宋体·粗'],
  ['alibaba-puhuiti-3-black', '阿里普惠体·黑'],
  ['alibaba-puhuiti-3-thin', '阿里普惠体·细'],
  ['pangmen-cushu', '庞门正道粗书'],
  ['kn-bobohei', '可爱波波黑'],
  ['xiaolai', '小赖字体'],
  ['long-cang', '龙藏体'],
  ['smiley-sans', '得意黑'],
  ['zcool-kuaile', '站酷快乐体'],
])

/** The fonts for the cover's texts, with the names that users know. */
export const fontsOf = ({ fonts }: CoverEditorDocument) =>
  (Array.isArray(fonts) ? fonts : [])
    .filter(isRecord)
    .map(({ id, name = id }) => ({ id: String(id), name: COVER_FONT_NAMES.get(String(id)) ?? String(name) }))

/** The box of each text on the canvas before any edit, with the first slot of its layer. */
export const textBoxesOf = ({ layers }: CoverEditorDocument) =>
  layers.filter(isRecord).flatMap(({ id, slots, box }) => {
    const [slot] = Array.isArray(slots) ? slots : []
    if (typeof slot !== 'string' || !Array.isArray(box)) return []
    const [x = 0, y = 0, width = 0, height = 0] = box.map(Number)
    return [{ id: String(id), slot, x, y, width, height }]
  })

/** The unedited cover, with which the history begins. */
export const firstEntry = (editor: CoverEditorDocument): CoverEntry => ({
  document: coverDocumentForRequest(editor) ?? plainDocument,
  content: { ...editor.content },
})

export function editOf({ document: { edits } }: CoverEntry, slot: string): SlotEdit {
  const edit = edits[slot]
  return isRecord(edit) ? edit : {}
}

export const withEdit = (entry: CoverEntry, slot: string, change: SlotEdit): CoverEntry => ({
  ...entry,
  document: { ...entry.document, edits: { ...entry.document.edits, [slot]: { ...editOf(entry, slot), ...change } } },
})

export const withText = (entry: CoverEntry, slot: string, text: string): CoverEntry => ({
  ...entry,
  content: { ...entry.content, [slot]: text },
})

/** Changes the photo's settings; undefined removes a field. */
export function withPhoto(entry: CoverEntry, change: PlainRecord): CoverEntry {
  const fields = Object.entries({ ...entry.document.photo, ...change }).filter(([, value]) => value !== undefined)
  return { ...entry, document: { ...entry.document, photo: Object.fromEntries(fields) } }
}

/** The entry after a text was dragged by these fractions of the canvas; undefined when it hasn't moved. */
export function dragged(
  entry: CoverEntry,
  slot: string,
  by: { x: number; y: number },
  canvas: CoverEditorDocument['canvas'],
): CoverEntry | undefined {
  const { x = 0, y = 0 } = editOf(entry, slot)
  const moved = { x: Math.round(x + by.x * canvas.width), y: Math.round(y + by.y * canvas.height) }
  return moved.x === x && moved.y === y ? undefined : withEdit(entry, slot, moved)
}

const BLURRED_STYLE = 2

/** The same cover in another of its five styles; `lot` is a random whole number. */
export function inRandomStyle(entry: CoverEntry, lot: number): CoverEntry {
  const others = [1, 2, 3, 4, 5].filter(style => style !== entry.document.style)
  const style = others[lot % others.length] ?? 1
  return withPhoto({ ...entry, document: { ...entry.document, style } }, { blur: style === BLURRED_STYLE })
}

/** The job that generated the person on a finished cover. */
export function photoJobOf({ cover_photo_binding: binding }: PlainRecord): string | undefined {
  return isRecord(binding) && typeof binding.job_id === 'string' ? binding.job_id : undefined
}

/** Restores the shown cover's template and crop where another was picked since: its texts fit no other. */
export function ownTemplateFields(
  state: WorkflowState,
  templates: readonly StaticCoverTemplate[],
): Partial<WorkflowState> {
  const { snapshot = {} } = state.artifacts.cover ?? {}
  const { cover_recipe: recipe, cover_image_assets: images } = snapshot
  if (typeof recipe !== 'string' || recipe === state.coverRecipe) return {}
  const template = templates.find(({ id }) => id === recipe)
  return {
    coverRecipe: recipe,
    coverInputSchema: template && withoutPreviewUrl(template),
    coverImageAssets: sanitizeCoverImageAssets(images),
    coverSource: sourceOfShown(state, snapshot),
  }
}

/** The workflow fields that order the cover of an entry. */
export const entryFields = ({ document, content }: CoverEntry, photoJob: string | undefined) =>
  ({
    coverAutomatic: false,
    coverContent: content,
    coverDocument: document,
    coverPhotoJobId: photoJob,
  }) satisfies Partial<WorkflowState>

/**
 * Makes a candidate the project's cover, and restores the settings that it was ordered with. `first` is the first cover
 * of its order.
 */
export function chooseCandidate(
  state: WorkflowState,
  chosen: WorkflowArtifact,
  first: WorkflowArtifact,
  templates: readonly StaticCoverTemplate[],
): Partial<WorkflowState> {
  const { snapshot } = chosen
  return {
    // The cover's text, for a template the description of the video, must not replace a title for publishing.
    title: state.title || String(snapshot.text ?? ''),
    // An edited cover was ordered without a description.
    coverBrief: first.snapshot.text === undefined ? state.coverBrief : String(first.snapshot.text),
    ...coverOrderFields(snapshot, templates),
    artifacts: { ...state.artifacts, cover: chosen },
  }
}
