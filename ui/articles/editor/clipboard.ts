import { blockHtml } from '#common/articles/markup.ts'
import { pastedFiles } from '#ui/kit/pasted-files.ts'
import { articleType, blocksFromDom, type CommandValue, pastedMarkup, rows } from './document/index.ts'
import { isBlock, isElement, rangeIn, showsSomething } from './document/nodes.ts'
import { tellFailure } from './failure.ts'
import { pictureTypes, readPicture, wrongKind } from './pictures.ts'

type Run = (command: string, value?: CommandValue) => void

/** A copy of the selected nodes, wrapped in the lists, tables and inline formats around them. */
function selectedPart(body: HTMLElement, range: Range): HTMLElement {
  const whole = body.ownerDocument.createElement('div')
  const copy = range.cloneContents()
  const common = range.commonAncestorContainer
  const holder = isElement(common) ? common : common.parentElement
  if (holder?.matches('table,thead,tbody,tfoot,tr')) {
    // A drag over a single cell often begins or ends at the edge of the next one.
    const [cell, ...others] = [...copy.querySelectorAll<HTMLElement>('td,th')].filter(showsSomething)
    if (cell && others.length === 0) {
      whole.append(...cell.childNodes)
      return whole
    }
  }
  let part: Node = copy
  for (
    let around = holder;
    around && around !== body && (!isBlock(around) || around.matches(rows));
    around = around.parentElement
  ) {
    const frame = around.cloneNode(false)
    frame.appendChild(part)
    part = frame
  }
  whole.append(part)
  return whole
}

/** Copies the selection as article markup: the browser's own copy would include the theme's inline styles. */
function giveSelection(body: HTMLElement, data: DataTransfer): boolean {
  const range = rangeIn(body)
  if (!range || range.collapsed) return false
  data.setData('text/html', blocksFromDom(selectedPart(body, range)).map(blockHtml).join(''))
  data.setData('text/plain', body.ownerDocument.getSelection()?.toString() ?? '')
  data.setData(articleType, 'true')
  return true
}

const isEmpty = (markup: string) => !/<(?:img|hr)\b/.test(markup) && !markup.replace(/<[^>]*>/g, '').trim()

/** Word processors copy pictures as HTML that only names their files, which no page may read. */
const namesFiles = /<img\b[^<>]*\ssrc=["']?file:/i

/** Inserts HTML or pictures; returns false for plain text, which is left to the browser. */
function take(data: DataTransfer, run: Run, isDrop: boolean): boolean {
  const html = data.getData('text/html')
  // Text decides only where nothing else does: a dropped picture comes with its address.
  const pictures = (html || isDrop ? [...data.files] : pastedFiles(data)).filter(file =>
    pictureTypes.includes(file.type),
  )
  const hasPictures = pictures.length > 0
  try {
    const markup = pastedMarkup(html, data.types.includes(articleType))
    // Many programs copy a picture together with HTML that only links to a local file.
    if (html && !(hasPictures && isEmpty(markup))) {
      // Told first: a failure of the insertion replaces it.
      if (namesFiles.test(html)) tellFailure(new Error('图片未能读取，请用“插入图片”添加'))
      run('insertHTML', markup)
    } else if (hasPictures)
      Promise.all(pictures.map(readPicture))
        .then(all => run('insertHTML', all.map(src => blockHtml({ tag: 'img', src, alt: '' })).join('')))
        .catch(tellFailure)
    else if (data.files.length > 0 && (isDrop || !data.getData('text/plain'))) throw new Error(wrongKind)
  } catch (error) {
    tellFailure(error)
  }
  return html !== '' || hasPictures
}

/** Handles copy, cut, paste and drop in the editor's body. */
export function handleClipboard(body: HTMLElement, run: Run, signal: AbortSignal): void {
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
      if (event.clipboardData && take(event.clipboardData, run, false)) event.preventDefault()
    },
    { signal },
  )

  /** A drag that began inside the article is left to the browser. */
  let own = false
  const drag = ({ type }: DragEvent) => {
    own = type === 'dragstart'
  }
  page.addEventListener('dragstart', drag, { signal })
  page.addEventListener('dragend', drag, { signal })
  // By default the browser would navigate the iframe to a dropped file.
  const isFile = ({ dataTransfer }: DragEvent) => dataTransfer?.types.includes('Files') === true
  page.addEventListener('dragover', event => isFile(event) && event.preventDefault(), { signal })
  page.addEventListener(
    'drop',
    event => {
      if (own || !event.dataTransfer) return
      const place = page.caretRangeFromPoint(event.clientX, event.clientY)
      if (place) page.getSelection()?.collapse(place.startContainer, place.startOffset)
      if (take(event.dataTransfer, run, true) || isFile(event)) event.preventDefault()
    },
    { signal },
  )
}
