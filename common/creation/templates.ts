/** A text that a packaging template asks for; `max_length` counts code points. */
type TextField = { type: 'text'; max_length: number }
type LinesField = {
  type: 'text_lines'
  /** For each line. */
  max_length: number
  line_count: number
  line_labels?: readonly string[]
}
export type PackagingChoiceOption = { value: string; label: string; color?: string }
type ChoiceField = {
  type: 'choice'
  options: readonly PackagingChoiceOption[]
  default?: string
}
export type PackagingInputField = {
  key: string
  label: string
  required: boolean
  /** The field that must be filled in whenever this one is. */
  depends_on?: string
} & (TextField | LinesField | ChoiceField)

/** The form of a packaging template. */
export type PackagingInputSchema = { schema_version: 1; fields: readonly PackagingInputField[] }

/** What was filled in: a text or a choice, or the lines of a field that has several. */
export type PackagingInputs = Readonly<Record<string, string | readonly string[]>>

export type TemplatePreview = { poster_url: string; video_url?: string }

/** Names a template's package by its content; every request for the template repeats the hash. */
export type TemplateStandard = { schema_version: 1; content_sha256: string; download_path: string }

/** Titles, captions and emphasis designed as one set, for a video of somebody speaking. */
export type PackagingTemplate = {
  id: string
  version: number
  name: string
  available: boolean
  supported_aspects: readonly string[]
  requires_speech: boolean
  summary: string
  supported_inputs?: readonly string[]
  input_schema?: PackagingInputSchema
  /** Whether this program can fill in the template's form. */
  client_supported: boolean
  preview?: TemplatePreview
  /** Present when the template is a package that decides everything itself. */
  standard?: TemplateStandard
}

/** A style that a user has had made of a name and a description. */
export type CustomStyle = { id: string; display_name: string; description?: string; cover_asset_id?: string | null }

/** `max_length` counts code points. */
export type CoverTextSlot = {
  key: string
  label: string
  max_length: number
  multiline: boolean
  default?: string
  example?: string
}
export type CoverImageSlot = { key: string; label: string; optional: boolean }

/** How a cover is listed; the hash names the preview picture whatever its address is. */
export type CoverListing = {
  featured?: boolean
  categories?: readonly string[]
  template_id?: string
  preview_sha256?: string
  preview_expires_at?: number
  preview_url?: string
  /** The newest address, while a picture that was loaded before is still shown. */
  preview_refresh_url?: string
}

/** A cover that sets texts, and pictures where it has room for them, over one frame of the video. */
export type StaticCoverTemplate = CoverListing & {
  id: string
  name: string
  kind: 'static'
  source_mode: 'original-pixels'
  /** Names this revision; every request carries it. */
  definition_sha256: string
  text_slots: readonly CoverTextSlot[]
  image_slots?: readonly CoverImageSlot[]
  requires_foreground: boolean
  source_defaults?: { crop_focus: { x: number; y: number }; crop_zoom: number }
  validation?: string
}

/** A numbered cover style from before the templates. */
export type LegacyCoverTemplate = CoverListing & { id: number; name: string }

/** Which frame of the video becomes the cover, and which part of it. */
export type CoverSource = {
  frame_time_s: number
  /** The centre of the cut, as fractions of width and height. */
  crop_focus: { x: number; y: number }
  crop_zoom?: number
  crop_intent?: 'automatic' | 'manual'
}
