import { Fragment, type ReactNode } from 'react'
import { richTree } from '../shared/rich-text.ts'
import './rich-text.css'

type PictureFormat = { alt?: string; width?: number; height?: number }

type RichTextViewProps = {
  html: string
  /** Renders a picture that the message refers to. */
  image(assetId: string, format: PictureFormat): ReactNode
}

/** A message with formatted text. It is rendered as new React elements: stored markup never reaches the page. */
export const RichTextView = ({ html, image }: RichTextViewProps) => (
  <div className="rich-text">{childrenOf(richTree(html), image)}</div>
)

const childrenOf = (element: Element, image: RichTextViewProps['image']): ReactNode =>
  // biome-ignore lint/suspicious/noArrayIndexKey: the tree is always rendered as a whole
  [...element.childNodes].map((child, place) => <Fragment key={place}>{draw(child, image)}</Fragment>)

function draw(node: Node, image: RichTextViewProps['image']): ReactNode {
  if (node.nodeType === Node.TEXT_NODE) return node.textContent
  if (node.nodeType !== Node.ELEMENT_NODE) return null
  const element = node as HTMLElement
  const children = childrenOf(element, image)
  switch (element.tagName) {
    case 'P':
      return <p>{children}</p>
    case 'BR':
      return <br />
    case 'STRONG':
      return <strong>{children}</strong>
    case 'EM':
      return <em>{children}</em>
    case 'SPAN':
      return <span style={{ color: element.style.color || undefined }}>{children}</span>
    case 'IMG':
      return <span className="rich-picture">{image(element.dataset.assetId ?? '', formatOf(element))}</span>
    default:
      return null
  }
}

function formatOf(image: Element): PictureFormat {
  const alt = image.getAttribute('alt')
  const [width, height] = ['width', 'height'].map(name => Number(image.getAttribute(name)) || undefined)
  return { ...(alt !== null && { alt }), ...(width && { width }), ...(height && { height }) }
}
