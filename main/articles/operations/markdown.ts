/*
 * Turns article blocks into Markdown by recursion: `renderMarkdown` validates the input,
 * `blockMarkdown` renders one block, and `markdownOf` joins the results for its children. Lists
 * and tables leave this path, as they need a nesting depth or a common column count. Block
 * elements bring their own line breaks, and the outer ones are trimmed once at the end.
 */
import { type ArticleBlock, type ArticleElement, isText, plainText } from '#common/articles/blocks.ts'
import { untitled } from '#common/articles/records.ts'
import { validateBlocks } from '#common/articles/validate.ts'

const childrenOf = (block: ArticleBlock) => (isText(block) ? [] : (block.children ?? []))
const isList = (block: ArticleBlock): block is ArticleElement =>
  !isText(block) && (block.tag === 'ul' || block.tag === 'ol')
const markdownOf = (blocks: readonly ArticleBlock[]) => blocks.map(blockMarkdown).join('')

/**
 * Nested lists are left out of the item's own content and follow it one level deeper, so text that
 * stood after a nested list ends up before it.
 */
function listMarkdown(list: ArticleElement, depth = 0): string {
  const items = childrenOf(list).map((item, position) => {
    const inside = childrenOf(item)
    const content = markdownOf(inside.filter(child => !isList(child))).trim()
    const mark = list.tag === 'ol' ? `${position + 1}. ` : '- '
    // Further lines of an item are indented one level more than its mark, to stay inside the item:
    // at depth 1, two spaces before the mark and four before each further line.
    const line = '  '.repeat(depth) + mark + content.replaceAll('\n', `\n${'  '.repeat(depth + 1)}`)
    return [line, ...inside.filter(isList).map(nested => listMarkdown(nested, depth + 1))].join('\n')
  })
  return items.join('\n')
}

/**
 * Looks through wrappers such as `tbody` and stops at the first `tr`, so rows of a table nested in
 * a cell aren't taken for rows of the outer one.
 */
const rowsOf = (block: ArticleBlock): ArticleBlock[] =>
  !isText(block) && block.tag === 'tr' ? [block] : childrenOf(block).flatMap(rowsOf)

function tableMarkdown(table: ArticleElement): string {
  const rows = childrenOf(table)
    .flatMap(rowsOf)
    .map(row => childrenOf(row).map(cell => markdownOf(childrenOf(cell)).replaceAll('|', '\\|').replace(/\n+/g, ' ')))
  // The widest row sets the column count; the 0 avoids -Infinity when there are no rows.
  const width = Math.max(0, ...rows.map(row => row.length))
  const line = (cells: string[]) => `| ${Array.from({ length: width }, (_, at) => cells[at] ?? '').join(' | ')} |`
  const [head, ...rest] = rows
  if (!head) return ''
  return `\n${[line(head), line(Array.from({ length: width }, () => '---')), ...rest.map(line)].join('\n')}\n\n`
}

function blockMarkdown(block: ArticleBlock): string {
  if (isText(block)) return block.text.replace(/[\\`*_[\]<>]/g, '\\$&')
  const { tag, href = '', src = '', alt = '', children = [] } = block
  const inside = () => markdownOf(children)
  switch (tag) {
    case 'h1':
    case 'h2':
    case 'h3':
      return `\n${'#'.repeat(Number(tag[1]))} ${inside()}\n\n`
    case 'strong':
    case 'b':
      return `**${inside()}**`
    case 'em':
    case 'i':
      return `*${inside()}*`
    case 's':
      return `~~${inside()}~~`
    case 'a':
      return `[${inside()}](${href.replaceAll(')', '%29')})`
    case 'img':
      return `\n![${alt.replaceAll(']', '\\]')}](${src})\n`
    case 'hr':
      return '\n---\n'
    case 'br':
      return '  \n'
    case 'ul':
    case 'ol':
      return `\n${listMarkdown(block)}\n\n`
    case 'li':
      return `- ${inside()}\n`
    case 'pre':
      // Takes the plain text, because backslash escapes would show up literally inside a code
      // fence.
      return `\n\`\`\`\n${plainText(children)}\n\`\`\`\n`
    case 'table':
      return tableMarkdown(block)
    case 'blockquote':
      // Without the trim, the blank lines after the last paragraph would become empty quote lines.
      return `\n> ${inside().trim().replaceAll('\n', '\n> ')}\n\n`
    case 'p':
    case 'section':
      return `${inside()}\n\n`
    default:
      return inside()
  }
}

/** The article as a Markdown document, with its pictures in it. */
export function renderMarkdown({ title, blocks }: { title?: string; blocks: unknown }): string {
  const heading = (title || untitled).replace(/[\r\n]/g, ' ')
  return `# ${heading}\n\n${markdownOf(validateBlocks(blocks)).trim()}\n`
}
