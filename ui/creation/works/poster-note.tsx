import type { WorksItem } from '#common/creation/works.ts'

/**
 * Below a poster and its download: the cloud keeps it as it was made. The texts, codes and logos that the user puts on it
 * are only in the files that he saves in "海报获客".
 */
export const PosterNote = ({ work }: { work: WorksItem }) =>
  work.job_kind === 'poster' && <p className="quiet">这是生成的原图，不含您之后添加或修改的内容。</p>
