/** A text input of a packaging template. `max_length` counts code points. */
type TextField = { type: 'text'; max_length: number }
type LinesField = {
  type: 'text_lines'
  /** The limit for each line. */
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
  /** The key of a field that becomes required once this one is filled in. */
  depends_on?: string
} & (TextField | LinesField | ChoiceField)

/** The inputs of a packaging template. */
export type PackagingInputSchema = { schema_version: 1; fields: readonly PackagingInputField[] }

/** The entered values: a text or a choice, or several lines. */
export type PackagingInputs = Readonly<Record<string, string | readonly string[]>>

export type TemplatePreview = { poster_url: string; video_url?: string }

/** Identifies a template's package by its content hash. Every request for the template repeats the hash. */
export type TemplateStandard = { schema_version: 1; content_sha256: string; download_path: string }

/** A template with titles, captions and emphasis, for videos of a speaker. */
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
  /** Whether this version of the program supports the template's inputs. */
  client_supported: boolean
  preview?: TemplatePreview
  /** Present if the template is a package with fixed settings. */
  standard?: TemplateStandard
}

/** A style that was generated from the user's name and description. */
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

/** The preview of a cover. The hash identifies the picture even if its URL changes. */
export type CoverListing = {
  featured?: boolean
  categories?: readonly string[]
  template_id?: string
  preview_sha256?: string
  preview_expires_at?: number
  preview_url?: string
  /** The current URL, while the picture is still shown from an older one. */
  preview_refresh_url?: string
}

/** A cover with texts, and possibly pictures, over one frame of the video. */
export type StaticCoverTemplate = CoverListing & {
  id: string
  name: string
  kind: 'static'
  source_mode: 'original-pixels'
  /** Identifies this revision. Every request includes it. */
  definition_sha256: string
  text_slots: readonly CoverTextSlot[]
  image_slots?: readonly CoverImageSlot[]
  requires_foreground: boolean
  source_defaults?: { crop_focus: { x: number; y: number }; crop_zoom: number }
  validation?: string
}

/** A numbered cover style, older than the templates. */
export type LegacyCoverTemplate = CoverListing & { id: number; name: string }

/** The frame for the cover, and how it is cropped. */
export type CoverSource = {
  frame_time_s: number
  /** The centre of the crop as fractions of width and height. */
  crop_focus: { x: number; y: number }
  crop_zoom?: number
  crop_intent?: 'automatic' | 'manual'
}
