import { blockHtml } from '#common/articles/markup.ts'
import { articleType, blocksFromDom, type CommandValue, pastedMarkup } from './document/index.ts'
import { isBlock, isElement, rangeIn } from './document/nodes.ts'
import { tellFailure } from './failure.ts'
import { pictureTypes, readPicture, wrongKind } from './pictures.ts'

type Run = (command: string, value?: CommandValue) => void

/** What is selected, with the list and the emphasis that it stands in. */
function selectedPart(body: HTMLElement, range: Range): HTMLElement {
  const whole = body.ownerDocument.createElement('div')
  let part: Node = range.cloneContents()
  const common = range.commonAncestorContainer
  for (
    let around = isElement(common) ? common : common.parentElement;
    around && around !== body && (!isBlock(around) || around.matches('ul,ol'));
    around = around.parentElement
  ) {
    const frame = around.cloneNode(false)
    frame.appendChild(part)
    part = frame
  }
  whole.append(part)
  return whole
}

/** The selection as the article holds it: the browser's own copy would carry the theme's colours along. */
function giveSelection(body: HTMLElement, data: DataTransfer): boolean {
  const range = rangeIn(body)
  if (!range || range.collapsed) return false
  data.setData('text/html', blocksFromDom(selectedPart(body, range)).map(blockHtml).join(''))
  data.setData('text/plain', body.ownerDocument.getSelection()?.toString() ?? '')
  data.setData(articleType, 'true')
  return true
}

const isEmpty = (markup: string) => !/<(?:img|hr)\b/.test(markup) && !markup.replace(/<[^>]*>/g, '').trim()

/** True when the data held something that the article takes in its own way. */
function take(data: DataTransfer, run: Run): boolean {
  const html = data.getData('text/html')
  const pictures = [...data.files].filter(file => pictureTypes.includes(file.type))
  const hasPictures = pictures.length > 0
  try {
    const markup = pastedMarkup(html, data.types.includes(articleType))
    // Many programs copy a picture along with markup that only names a file of theirs.
    if (html && !(hasPictures && isEmpty(markup))) run('insertHTML', markup)
    else if (hasPictures)
      Promise.all(pictures.map(readPicture))
        .then(all => run('insertHTML', all.map(src => blockHtml({ tag: 'img', src, alt: '' })).join('')))
        .catch(tellFailure)
    else if (data.files.length > 0 && !data.getData('text/plain')) throw new Error(wrongKind)
  } catch (error) {
    tellFailure(error)
  }
  return html !== '' || hasPictures
}

/** Copying, cutting, pasting and dropping in the body. */
export function takeClipboard(body: HTMLElement, run: Run, signal: AbortSignal): void {
  const page = body.ownerDocument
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

  /** Text that is dragged within the article is moved by the browser. */
  let own = false
  const drag = ({ type }: DragEvent) => {
    own = type === 'dragstart'
  }
  page.addEventListener('dragstart', drag, { signal })
  page.addEventListener('dragend', drag, { signal })
  // A file that is dropped would replace the editor's page by itself.
  const isFile = ({ dataTransfer }: DragEvent) => dataTransfer?.types.includes('Files') === true
  page.addEventListener('dragover', event => isFile(event) && event.preventDefault(), { signal })
  page.addEventListener(
    'drop',
    event => {
      if (own || !event.dataTransfer) return
      const place = page.caretRangeFromPoint(event.clientX, event.clientY)
      if (place) page.getSelection()?.collapse(place.startContainer, place.startOffset)
      if (take(event.dataTransfer, run) || isFile(event)) event.preventDefault()
    },
    { signal },
  )
}
