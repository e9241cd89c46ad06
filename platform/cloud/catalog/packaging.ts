import type { PackagingTemplate } from '#common/creation/templates.ts'
import { sha256 } from '../core/secrets.ts'

type Entry = Omit<PackagingTemplate, 'client_supported' | 'preview'>

const usual = { available: true, supported_aspects: ['9:16'], requires_speech: true }
const noInputs = { supported_inputs: [], input_schema: { schema_version: 1, fields: [] } } as const

/** The packaging templates. Those of `standard` are packages that decide everything themselves. */
export const packagingTemplates: readonly Entry[] = [
  {
    ...{ id: 'morvia-rodovavav-20261005-r1', version: 1, name: '利落红', ...usual },
    summary: '红底标题与重点词，适合讲解和带货口播。',
  },
  {
    ...{ id: 'morvia-jianyue-title-20261006-r3', version: 3, name: '简约标题', ...usual, ...noInputs },
    summary: '干净的白字标题与字幕，适合门店日常。',
  },
  {
    ...{ id: 'morvia-qingxin-naihuang-20261006-r2', version: 2, name: '清新奶黄', ...usual },
    summary: '柔和的奶黄色字幕，可以显示人物姓名。',
    supported_inputs: ['speaker_name'],
    input_schema: {
      schema_version: 1,
      fields: [{ key: 'speaker_name', type: 'text', label: '人物姓名', required: false, max_length: 24 }],
    },
  },
  {
    ...{ id: 'morvia-chenwen-molan-20261006-r2', version: 2, name: '沉稳墨蓝', ...usual, ...noInputs },
    summary: '墨蓝底标题，配乐与短音效一并完成。',
    standard: {
      schema_version: 1,
      content_sha256: sha256('morvia-chenwen-molan-20261006-r2'),
      download_path: '/v1/templates/morvia-chenwen-molan-20261006-r2/download',
    },
  },
  {
    ...{ id: 'morvia-xinnian-zhufu-20261006-r2', version: 2, name: '新年祝福', ...usual, ...noInputs },
    ...{ available: false, summary: '节日限定，春节前开放。' },
  },
]

/** The samples that show how a template looks. */
export const packagingPosters: ReadonlyMap<string, string> = new Map([
  ['morvia-rodovavav-20261005-r1', 'look-red.jpg'],
  ['morvia-jianyue-title-20261006-r3', 'look-plain.jpg'],
  ['morvia-qingxin-naihuang-20261006-r2', 'look-cream.jpg'],
  ['morvia-chenwen-molan-20261006-r2', 'look-ink.jpg'],
])
