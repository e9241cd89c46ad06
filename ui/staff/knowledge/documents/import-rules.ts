/** The files that can be imported into a knowledge space. */

export type ImportMode = 'table' | 'text'

const MiB = 1_048_576

/** The size limit in bytes by file extension. */
export const DOCUMENT_SIZE_LIMITS: Readonly<Record<ImportMode, Readonly<Record<string, number>>>> = {
  table: { xls: 20 * MiB, xlsx: 20 * MiB, csv: 20 * MiB },
  text: { md: 5 * MiB, txt: 5 * MiB, doc: 10 * MiB, docx: 10 * MiB, pdf: 20 * MiB },
}

const TABLE_IMPORT_TIPS = [
  '建议使用规范的表格格式：第一行为表头，数据从第二行开始',
  '确保数据列的一致性，避免合并单元格',
  '保持数据的完整性和准确性，避免空行或不完整的数据',
  '表格的索引列是第1列，请确保要搜索的信息放在第1列（举例：使用问答对需注意问题在第1列），学习效果最优',
  '避免使用复杂的格式设置（如：条件格式、公式等）',
  '不要包含图片、图表等非文本内容',
] as const

const TEXT_IMPORT_TIPS = [
  '文件内容需要清晰可读，避免使用扫描件',
  '建议上传原始文档，而不是图片格式的文件',
  '系统会自动提取文档中的文本内容',
] as const

/**
 * The display texts by mode. `accept` repeats the extensions in DOCUMENT_SIZE_LIMITS and the text
 * mode's `limits` repeat its sizes, so a change to one needs the same change in the other.
 */
export const IMPORT_WORDS = {
  table: {
    title: '导入表格文件',
    entry: '支持 xls/xlsx 等格式表格式',
    about: '支持xlsx/csv格式文件',
    accept: '.xls,.xlsx,.csv',
    limits: ['支持.xlsx/.csv格式文件,单个文件最大不超过两千行'],
    guide: '表格上传指南',
    tips: TABLE_IMPORT_TIPS,
  },
  text: {
    title: '导入文本文件',
    entry: '支持 md/txt 等纯文本格式',
    about: '支持 txt/pdf/doc/docx 等格式文件',
    accept: '.md,.pdf,.txt,.doc,.docx',
    limits: [
      '支持 .md, .pdf, .txt, .doc, .docx 格式',
      '单个文件大小限制：.md,txt - 5M; .doc, .docx - 10 M; .pdf - 20M',
    ],
    guide: '文本文件上传指南',
    tips: TEXT_IMPORT_TIPS,
  },
} as const satisfies Record<ImportMode, object>

export function isImportable({ name, size }: Pick<File, 'name' | 'size'>, mode: ImportMode): boolean {
  // Takes what follows the last dot, so '价目.v2.xlsx' gives 'xlsx'. Without a dot lastIndexOf
  // returns -1 and the slice starts at 0, so 'README' gives 'readme', which neither mode lists.
  const extension = name.slice(name.lastIndexOf('.') + 1).toLowerCase()
  const limits = DOCUMENT_SIZE_LIMITS[mode]
  // hasOwn keeps out names such as 'constructor', which a plain lookup would find on
  // Object.prototype. A size equal to the limit still fits; zero bytes don't.
  return Object.hasOwn(limits, extension) && size > 0 && size <= (limits[extension] ?? 0)
}
