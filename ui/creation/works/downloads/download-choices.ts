/*
 * Builds the rows of a download picker: one for everything, then one for each downloadable kind of
 * the work, each with the files it would fetch. A row without files is kept, and its note says why
 * it is empty.
 */
import type { WorksFile, WorksFileKind, WorksItem } from '#common/creation/works.ts'
import { downloadKindsOf, preferredFile, preferredFiles, worksKindLabel } from '../../model/works/files.ts'
import { isAvailable, type Shelf } from '../card/card.ts'

export type DownloadChoice = {
  value: WorksFileKind | 'all'
  label: string
  /** How many files there are, or why there is none. */
  note: string
  files: readonly WorksFile[]
}

/** What can be downloaded of a work. */
export function downloadChoices(work: WorksItem, shelf: Shelf): DownloadChoice[] {
  // Narrowed to what the shelf reports as available, so a row's count matches what it can
  // download.
  const filesOf = (kind: DownloadChoice['value']) => preferredFiles(work, kind, isAvailable(shelf))
  const all = filesOf('all')
  return [
    { value: 'all', label: '全部下载', note: `${all.length} 个文件`, files: all },
    ...downloadKindsOf(work).map(kind => {
      const files = filesOf(kind)
      // Looked up without the availability test: a file found here but filtered out above has
      // expired, and one not found at all was never generated.
      const missing = preferredFile(work, kind) ? '已过期' : '未生成'
      return { value: kind, label: worksKindLabel(kind), note: files.length > 0 ? '' : missing, files }
    }),
  ]
}
