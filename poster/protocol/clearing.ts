import type { Result } from '../state/records.ts'
import { hasUncopiedCaption, ownWorkOn } from '../state/unsaved.ts'
import type { Page } from './page.ts'

/**
 * Asks before posters are cleared whose own texts or pictures are in no file yet, and before a new creation also clears
 * the user's own caption. Resolves to whether they may be.
 */
export async function mayClear(
  { ask }: Pick<Page, 'ask'>,
  results: readonly (Result | undefined)[],
  withCaption = false,
): Promise<boolean> {
  const agree = '继续'
  const posters = { title: '海报还没有下载', text: '您在海报上添加或修改的内容还没有下载，继续后会被清除。', agree }
  if (ownWorkOn(results).length > 0 && !(await ask(posters))) return false
  const caption = { title: '朋友圈配文还没有复制', text: '您修改的朋友圈配文还没有复制，继续后会被清除。', agree }
  return !withCaption || !hasUncopiedCaption() || ask(caption)
}
