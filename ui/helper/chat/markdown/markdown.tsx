import { Copy } from 'lucide-react'
import { type ComponentProps, createContext, memo, useContext, useMemo, useRef } from 'react'
import Markdown, { type Components } from 'react-markdown'
import remarkCjkFriendly from 'remark-cjk-friendly'
import remarkGfm from 'remark-gfm'
import { fileAddress, localPath, nameOf } from '../file-addresses.ts'
import { copyText, LazyPicture, Tool, toast, toastFailure, usePage, useSessionId } from '../primitives.ts'
import { blocksOf, settled } from './blocks.ts'

type Node = { type: string; value?: string; children?: Node[] }

const broken = (text: string): Node[] =>
  text
    .split('\n')
    .flatMap((value, at) => [...(at ? [{ type: 'break' }] : []), ...(value ? [{ type: 'text', value }] : [])])

/** Remark plugin: keeps single line breaks, and renders `<br>`, which models write into tables. */
function lineBreaks() {
  const visit = (node: Node) => {
    if (!node.children) return
    node.children = node.children.flatMap(child => {
      visit(child)
      if (child.type === 'text' && child.value?.includes('\n')) return broken(child.value)
      return child.type === 'html' && /^<br\s*\/?>$/i.test(child.value ?? '') ? { type: 'break' } : child
    })
  }
  return visit
}

// A single "~" usually means a range of numbers, not strikethrough.
const plugins: ComponentProps<typeof Markdown>['remarkPlugins'] = [
  [remarkGfm, { singleTilde: false }],
  remarkCjkFriendly,
  lineBreaks,
]

function CodeBlock({ children }: ComponentProps<'pre'>) {
  const code = useRef<HTMLPreElement>(null)
  const copy = () =>
    copyText(code.current?.textContent?.trimEnd() ?? '').then(() => void toast.success('已复制'), toastFailure)
  return (
    <div className="code">
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a long line is scrolled with the arrow keys */}
      <pre ref={code} tabIndex={0}>
        {children}
      </pre>
      <Tool label="复制" onClick={copy}>
        <Copy className="icon" />
      </Tool>
    </div>
  )
}

function Link({ href = '', children }: Pick<ComponentProps<'a'>, 'href' | 'children'>) {
  const page = usePage()
  const sessionId = useSessionId()
  const path = localPath(href)
  if (!path) {
    return (
      <a href={href} target="_blank" rel="noreferrer noopener">
        {children}
      </a>
    )
  }
  return (
    <button type="button" className="file-link" onClick={() => page.openFile(sessionId, path, nameOf(path))}>
      {children}
    </button>
  )
}

/** What tells this text's pictures from earlier ones of the same path, which the browser would show again. */
const Version = createContext('')

/** External pictures become links: loading them would reveal to a third party that the answer was read. */
function Picture({ src = '', alt = '' }: ComponentProps<'img'>) {
  const page = usePage()
  const sessionId = useSessionId()
  const version = useContext(Version)
  const path = localPath(String(src))
  if (!path) return <Link href={String(src)}>{alt || '查看图片'}</Link>
  return (
    <button type="button" className="answer-picture" onClick={() => page.openFile(sessionId, path, nameOf(path))}>
      <LazyPicture src={`${fileAddress(sessionId, path)}?${encodeURIComponent(version)}`} alt={alt || nameOf(path)} />
    </button>
  )
}

const components: Components = {
  a: Link,
  img: Picture,
  pre: CodeBlock,
  input: ({ checked }) => (
    <input type="checkbox" checked={checked} readOnly disabled aria-label={checked ? '已完成' : '未完成'} />
  ),
  table: ({ children }) => (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: a wide table is scrolled with the arrow keys
    <section className="wide" aria-label="表格" tabIndex={0}>
      <table className="table">{children}</table>
    </section>
  ),
}

/** Allows only web, mail, telephone and local file links. */
const safeAddress = (address: string) =>
  /^(?:https?|mailto|tel):/i.test(address) || localPath(address) !== undefined ? address : ''

const Block = memo(({ text }: { text: string }) => (
  <Markdown remarkPlugins={plugins} components={components} urlTransform={safeAddress}>
    {text}
  </Markdown>
))

type Props = {
  text: string
  /** Changes whenever the text's pictures may have changed. */
  version: string
  growing?: boolean
}

/** Renders Markdown in memoised blocks, so that only the last one renders while the text grows. */
export function DrawnMarkdown({ text, version, growing = false }: Props) {
  const blocks = useMemo(() => blocksOf(text), [text])
  return (
    <Version value={version}>
      <div className="markdown">
        {blocks.map((block, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: blocks are only added at the end
          <Block key={at} text={growing && at === blocks.length - 1 ? settled(block) : block} />
        ))}
      </div>
    </Version>
  )
}
