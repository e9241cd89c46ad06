import { blockHtml } from '#common/articles/markup.ts'
import { articleType, blocksFromDom, type CommandValue, pastedMarkup } from './document/index.ts'
import { rangeIn } from './document/nodes.ts'
import { tellFailure } from './failure.ts'
import { pictureTypes, readPicture } from './pictures.ts'

type Run = (command: string, value?: CommandValue) => void

/** The selection as the article holds it: the browser's own copy would carry the theme's colours along. */
function giveSelection(body: HTMLElement, data: DataTransfer): boolean {
  const range = rangeIn(body)
  if (!range || range.collapsed) return false
  const part = body.ownerDocument.createElement('div')
  part.append(range.cloneContents())
  data.setData('text/html', blocksFromDom(part).map(blockHtml).join(''))
  data.setData('text/plain', body.ownerDocument.getSelection()?.toString() ?? '')
  data.setData(articleType, 'true')
  return true
}

/** True when the data held something that the article takes in its own way. */
function take(data: DataTransfer, run: Run): boolean {
  const html = data.getData('text/html')
  const picture = [...data.files].find(file => pictureTypes.includes(file.type))
  if (html) {
    try {
      run('insertHTML', pastedMarkup(html, data.types.includes(articleType)))
    } catch (error) {
      tellFailure(error)
    }
  } else if (picture) {
    readPicture(picture)
      .then(src => run('insertHTML', blockHtml({ tag: 'img', src, alt: '' })))
      .catch(tellFailure)
  }
  return Boolean(html || picture)
}

/** Copying, cutting, pasting and dropping in the body. */
export function takeClipboard(body: HTMLElement, run: Run, signal: AbortSignal): void {
  const give = (event: ClipboardEvent) => {
    if (!event.clipboardData || !giveSelection(body, event.clipboardData)) return
    event.preventDefault()
    if (event.type === 'cut') run('delete')
  }
  body.addEventListener('copy', give, { signal })
  body.addEventListener('cut', give, { signal })
  body.addEventListener(
    'paste',
    event => {
      if (event.clipboardData && take(event.clipboardData, run)) event.preventDefault()
    },
    { signal },
  )
  // A file that is dropped would replace the editor's page by itself.
  const keepFrame = (event: DragEvent) => {
    if (event.dataTransfer?.types.includes('Files')) event.preventDefault()
  }
  body.ownerDocument.addEventListener('dragover', keepFrame, { signal })
  body.ownerDocument.addEventListener('drop', keepFrame, { signal })
}
