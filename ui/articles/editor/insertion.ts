import { blockHtml } from '#common/articles/markup.ts'
import { safeUrl } from '#common/articles/validate.ts'
import { leavePicture } from '#ui/kit/selected-picture.ts'
import { requestWechatGrowth } from '../request.ts'
import type { EditorControls } from './article-editor.ts'
import { around, rangeIn } from './document/nodes.ts'

export type InsertKind = 'link' | 'image'

/** The state with which the dialog for a link or a picture opens. */
export type Insertion = {
  kind: InsertKind
  /** Where to insert; null if no article was open. */
  target: { articleId: string; range: Range } | null
  address: string
  text: string
  /** An existing link is being edited. */
  editing: boolean
}

/** The end of the text: the default position if the caret was never in the editor. */
function endOf(body: HTMLElement): Range {
  const end = body.ownerDocument.createRange()
  end.selectNodeContents(body.lastElementChild ?? body)
  end.collapse(false)
  return end
}

/** Null while the editor is locked. If the caret is in a link, the whole link is selected. */
export function beginInsertion(controls: EditorControls, kind: InsertKind): Insertion | null {
  const body = controls.body()
  if (!body || controls.isLocked()) return null
  const range = rangeIn(body)?.cloneRange() ?? endOf(body)
  leavePicture(range)
  const link = kind === 'link' ? around(body, range.startContainer, 'a') : null
  if (link) range.selectNodeContents(link)
  const articleId = controls.saving.store.read().article?.articleId
  return {
    kind,
    target: articleId ? { articleId, range } : null,
    address: link?.getAttribute('href') ?? '',
    text: link?.textContent || (kind === 'link' ? range.toString() : ''),
    editing: link !== null,
  }
}

/** Inserts the link or the picture, unless `isWanted` says after a wait that the dialog has been closed. */
export async function insert(
  controls: EditorControls,
  { kind, target }: Insertion,
  { address, text }: { address: string; text: string },
  isWanted: () => boolean,
): Promise<void> {
  const image = kind === 'image'
  const url = safeUrl(address, image)
  if (!url) throw new Error('请输入有效的 HTTPS 地址或选择图片')
  const src = image && url.startsWith('https:') ? (await requestWechatGrowth('imageImport', { url })).src : url
  if (!isWanted()) return
  const body = controls.body()
  const range = target?.range
  if (
    !body ||
    !range ||
    controls.isLocked() ||
    controls.saving.store.read().article?.articleId !== target.articleId ||
    !body.contains(range.commonAncestorContainer)
  )
    throw new Error('文章已更新，请重新选择插入位置')
  controls.selectAgain(range)
  if (image) controls.runEditorAction('insertHTML', blockHtml({ tag: 'img', src, alt: text.trim() }))
  else controls.runEditorAction('insertLink', { address: url, text: text.trim() || address })
}

export function removeLink(controls: EditorControls, { target }: Insertion): void {
  if (target?.range) controls.selectAgain(target.range)
  controls.runEditorAction('unlink')
}
