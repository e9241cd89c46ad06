/*
 * Turns the JSON files beside this module into the template list and the presets for the wizard.
 * Everything runs at load, and the order matters: the shared flows must be decoded before a text
 * is resolved, and the saved wordings must be gathered from all scenes before a field is built.
 * Both exports come from the same decoded files, so a template and its preset are linked by name.
 */
import { DEFAULT_REPLY_RULES } from '#common/staff/records.ts'
import type { StaffSkills } from '#common/staff/skills.ts'
import type { IndustryTemplate, IndustryTemplateScene, TemplateField, TemplatePreset } from './index.ts'

/** Decoded once when this chunk loads. The exported data must not be changed. */

/** A long text as a list of lines, or a reference to shared-flows.json. */
type Text = string | string[] | { shared: string }
type SkillFile = Record<'role' | 'style' | 'scripts' | 'flow' | 'target', Text>
/**
 * The shape of a preset file before its texts are joined; the scene's fields come from another
 * file, and picked refers to them by key.
 */
type TemplateFile = Pick<IndustryTemplate, 'name' | 'description' | 'tags'> &
  Pick<TemplatePreset, 'aggregation_seconds' | 'reply_delay_seconds'> &
  Record<'opening' | 'answer_rules' | 'company' | 'product' | 'terminology', Text> & {
    /** The keys of the preselected fields. */
    picked: string[]
    /**
     * Style and scripts may be absent, and then the finished filter lacks these properties too.
     */
    filter: { target: string; conditions: string[]; style?: Text; scripts?: Text }
    lead: SkillFile
    service: SkillFile
  }
/** `saved`: several scenes have this key, and this wording is used for a new customer field. */
type FieldFile = Pick<TemplateField, 'key' | 'name' | 'type' | 'rule'> & { saved?: true }

/**
 * The eager glob puts the files into this chunk as raw strings, so that decoding needs no request
 * and can stay synchronous.
 */
const files = import.meta.glob<string>('./**/*.json', { eager: true, query: '?raw', import: 'default' })
/**
 * Each call parses anew and returns its own objects. The type is asserted, not checked, and a name
 * without a file gives null.
 */
const decoded = <T>(name: string): T => JSON.parse(files[`./${name}.json`] ?? 'null')

/** The industries with their scenes, in display order. */
export const INDUSTRY_SCENES: Record<string, string[]> = {
  教育培训: ['语言培训', 'K12教培', '留学移民', '考研培训', '职业技能', '职业资格'],
  摄影写真: ['摄影写真'],
  医疗健康: ['医美整形'],
  母婴家政养老: ['母婴护理'],
  企业服务: ['SaaS软件'],
  法律服务: ['法律服务'],
  家装家居: ['家装家居'],
}

/** The files with the fields and the templates of each scene. */
const scenes: { industry: string; scene: string; fields: string; templates: string[] }[] = [
  { industry: '教育培训', scene: '语言培训', fields: 'language', templates: ['language'] },
  { industry: '教育培训', scene: 'K12教培', fields: 'k12', templates: ['k12'] },
  { industry: '教育培训', scene: '留学移民', fields: 'abroad', templates: ['abroad'] },
  { industry: '教育培训', scene: '考研培训', fields: 'postgraduate', templates: ['postgraduate'] },
  { industry: '教育培训', scene: '职业技能', fields: 'vocational', templates: ['vocational'] },
  { industry: '教育培训', scene: '职业资格', fields: 'certificate', templates: ['certificate'] },
  { industry: '摄影写真', scene: '摄影写真', fields: 'photography', templates: ['wedding', 'newborn', 'travel'] },
  { industry: '医疗健康', scene: '医美整形', fields: 'beauty', templates: ['beauty'] },
  { industry: '母婴家政养老', scene: '母婴护理', fields: 'maternity', templates: ['maternity'] },
  { industry: '法律服务', scene: '法律服务', fields: 'legal', templates: ['civil', 'consulting'] },
  { industry: '家装家居', scene: '家装家居', fields: 'decoration', templates: ['decoration'] },
  { industry: '企业服务', scene: 'SaaS软件', fields: 'saas', templates: ['custom-saas', 'standard-saas'] },
]

const shared = decoded<Record<string, string[]>>('shared-flows')
/**
 * A string is kept as it is and a list becomes lines, so ['a', 'b'] gives 'a', a line break and
 * 'b'. A reference to an unknown shared flow gives an empty text.
 */
const textOf = (text: Text): string => {
  if (typeof text === 'string') return text
  return (Array.isArray(text) ? text : (shared[text.shared] ?? [])).join('\n')
}
const textsOf = <T extends Record<string, Text>>(texts: T) =>
  Object.fromEntries(Object.entries(texts).map(([name, text]) => [name, textOf(text)])) as Record<keyof T, string>

/**
 * Target and conditions are taken out first because conditions must stay a list and not be joined
 * into one text. The rest goes through textsOf, which visits just the keys that exist. The
 * switches and the filter's numbers are the same for all templates.
 */
const skillsOf = ({ filter: { target, conditions, ...texts }, lead, service }: TemplateFile): StaffSkills => ({
  filter: { enabled: false, target, conditions, mode: 'any', exclude_ads: true, turn_count: 6, ...textsOf(texts) },
  lead: { enabled: true, ...textsOf(lead) },
  service: { enabled: true, ...textsOf(service) },
  extract: { enabled: true },
  silence: { enabled: false },
})

/**
 * Replaces the file names of each scene by the decoded contents, keeping the order of scenes,
 * which becomes the order of the templates.
 */
const read = scenes.map(({ fields, templates, ...scene }) => ({
  ...scene,
  fields: decoded<FieldFile[]>(`fields/${fields}`),
  files: templates.map(name => decoded<TemplateFile>(`presets/${name}`)),
}))

/**
 * The wording for each key, across all scenes. The first one found stands until one marked saved
 * replaces it, and later unmarked ones change nothing: unmarked A, saved B, unmarked C gives B.
 * With two marked ones the later would win.
 */
const wordings = new Map<string, FieldFile>()
for (const field of read.flatMap(({ fields }) => fields))
  if (field.saved || !wordings.has(field.key)) wordings.set(field.key, field)

/**
 * Drops the saved mark and keeps the scene's own name and rule for display, next to the shared
 * wording for saving.
 */
const fieldOf = ({ saved, ...field }: FieldFile, picked: string[]): TemplateField => {
  const wording = wordings.get(field.key) ?? field
  return { ...field, selected: picked.includes(field.key), savedName: wording.name, savedRule: wording.rule }
}

/**
 * Fields are built per template, not per scene, because the preselection differs: the three
 * photography templates share one field file but each has its own picked keys.
 */
export const INDUSTRY_TEMPLATES: IndustryTemplateScene[] = read.map(({ industry, scene, fields, files }) => ({
  industry,
  scene,
  templates: files.map(({ name, description, tags, picked }) => ({
    name,
    description,
    tags,
    fields: fields.map(field => fieldOf(field, picked)),
  })),
}))

/** By the template's name. */
export const TEMPLATE_PRESETS: Record<string, TemplatePreset> = Object.fromEntries(
  read
    .flatMap(({ files }) => files)
    .map(file => [
      file.name,
      {
        ...textsOf({
          opening: file.opening,
          answer_rules: file.answer_rules,
          company: file.company,
          product: file.product,
          terminology: file.terminology,
        }),
        reply_rules: DEFAULT_REPLY_RULES,
        aggregation_seconds: file.aggregation_seconds,
        reply_delay_seconds: file.reply_delay_seconds,
        skills: skillsOf(file),
      },
    ]),
)
