import { annotationLabel } from '#ui/creation/model/voice/annotations.ts'
import { type Piece, piecesOf, type Script } from '../model/script.ts'

/** A node that the field should have: `look` is everything about it but its text. */
type Wanted = { look: string; text: string; make(): Node }

/** How each element was drawn. What the browser has added or split has none and is drawn anew. */
const looks = new WeakMap<Node, string>()

function element(name: string, text: string, attributes: Record<string, string>): Wanted {
  const look = JSON.stringify([name, attributes])
  return {
    look,
    text,
    make() {
      const node = document.createElement(name)
      for (const [key, value] of Object.entries(attributes)) node.setAttribute(key, value)
      if (text) node.append(text)
      looks.set(node, look)
      return node
    },
  }
}

function wantedOf(piece: Piece): Wanted {
  if (piece.kind === 'point') {
    const label = annotationLabel(piece.mark)
    return element('button', label, {
      type: 'button',
      contenteditable: 'false',
      tabindex: '-1',
      'data-mark': piece.mark.id,
      'aria-label': `修改${label}`,
    })
  }
  const { text, marks, owner, reading } = piece
  if (!owner) return { look: '', text, make: () => document.createTextNode(text) }
  const label = annotationLabel(owner)
  return element('mark', text, {
    class: marks.map(({ type }) => type).join(' '),
    title: label,
    'data-mark': owner.id,
    ...(reading !== undefined && { 'data-reading': reading }),
  })
}

function fits(node: Node | undefined, { look, text }: Wanted) {
  if (node instanceof Text) return look === '' && node.data === text
  return node !== undefined && looks.get(node) === look && node.textContent === text && node.childNodes.length < 2
}

/** Makes the field show the script. Only what differs is touched, so the caret mostly stays; answers whether anything was. */
export function drawScript(field: HTMLElement, script: Script): boolean {
  const pieces = piecesOf(script)
  const wanted = pieces.map(wantedOf)
  // A line that has just begun needs something in it to be seen.
  if (pieces.at(-1)?.kind === 'text' && script.text.endsWith('\n')) wanted.push(element('br', '', {}))
  const nodes = [...field.childNodes]
  const fewer = Math.min(nodes.length, wanted.length)
  const fitsAt = (place: number) => {
    const want = wanted.at(place)
    return want !== undefined && fits(nodes.at(place), want)
  }
  let start = 0
  while (start < fewer && fitsAt(start)) start++
  let same = 0
  while (same < fewer - start && fitsAt(-1 - same)) same++
  const old = nodes.slice(start, nodes.length - same)
  const fresh = wanted.slice(start, wanted.length - same)
  for (const node of old) node.remove()
  const next = field.childNodes[start] ?? null
  for (const { make } of fresh) field.insertBefore(make(), next)
  return old.length + fresh.length > 0
}
