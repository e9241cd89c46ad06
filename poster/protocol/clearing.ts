import type { Result } from '../state/records.ts'
import { ownWorkOn } from '../state/unsaved.ts'
import type { Page } from './page.ts'

/** Asks before posters are cleared whose own texts or pictures are in no file yet. Resolves to whether they may be. */
export const mayClear = async (
  { ask }: Pick<Page, 'ask'>,
  results: readonly (Result | undefined)[],
): Promise<boolean> =>
  ownWorkOn(results).length === 0 ||
  ask({
    title: '海报还没有下载',
    text: '您在海报上添加或修改的内容还没有下载，继续后会被清除。',
    agree: '继续',
  })
