/*
 * Builds a fixed sample article as a tree of plain block objects. Small constructors wrap strings
 * and nest blocks, sampleBlocks puts them in reading order and adds extra blocks for themes 13, 14
 * and 17, and themeSample joins the result with a title. For theme 20 it also turns the variant
 * sections into ordinary paragraphs. Each call builds a new tree.
 */
import type { ArticleBlock, ArticleTag } from '../blocks.ts'
import type { BlockVariant } from './records.ts'

/**
 * Strings become text leaves, while blocks are passed on as they are, so both can be mixed in one
 * call. The bare br and hr literals bypass this and carry no children list.
 */
const element = (tag: ArticleTag, ...children: (ArticleBlock | string)[]): ArticleBlock => ({
  tag,
  children: children.map(child => (typeof child === 'string' ? { text: child } : child)),
})

const p = (text: string) => element('p', text)

/**
 * Children must be blocks, so text comes wrapped in p. The function plain relies on this depth: it
 * drops the section and gathers the contents of its children into one paragraph.
 */
const variant = (name: BlockVariant, ...children: ArticleBlock[]): ArticleBlock => ({
  tag: 'section',
  variant: name,
  children,
})

const HEADINGS = ['记下顾客的原话', '把答案讲清楚', '发之前再核对']

const step = (name: string, text: string) => element('li', element('p', element('strong', name), { tag: 'br' }, text))

/**
 * The labels count from one, PART 01 to PART 03, and the cards repeat the article's own headings.
 */
const navigation = () =>
  variant('navigation', ...HEADINGS.map((heading, card) => element('section', p(`PART 0${card + 1}`), p(heading))))

const prompt = () => [
  variant('formula', p('顾客原话 + 实际答案 + 下一步行动')),
  element(
    'pre',
    element('code', '把这些顾客问题整理成一篇公众号短文，\n保留我的回答，语气自然一点，\n没有提供的信息不要补写。'),
  ),
]

const row = (cell: ArticleTag, ...texts: string[]) => element('tr', ...texts.map(text => element(cell, text)))

const productCard = () => [
  variant(
    'product',
    element('h3', '介绍产品时，把判断依据摆出来'),
    p('用途、适合谁、用之前要准备什么，放进同一张卡片，读者一眼就能对上自己的情况。'),
  ),
  element(
    'table',
    element('thead', row('th', '读者关心', '文章回答')),
    element('tbody', row('td', '适不适合我', '写清楚适用场景'), row('td', '怎么开始用', '给出第一步操作')),
  ),
]

function sampleBlocks(theme: number): ArticleBlock[] {
  // The defaults keep the three names strings; element would pass an undefined child straight into
  // the tree.
  const [first = '', second = '', third = ''] = HEADINGS
  return [
    variant('lead', p('不知道写什么的时候，别对着空白页发愁。翻一翻顾客最近常问的问题，文章就从那里开始。')),
    ...(theme === 17 ? [navigation()] : []),
    p('顾客问“怎么选”“适不适合我”，说的其实是心里的顾虑。先把顾虑答清楚，再介绍产品，读者才听得进去。'),
    element('h2', first),
    p('顾客怎么问，就怎么记，不急着换成行业里的说法。原话里有真实的场景，别的读者看到，会觉得问的正是自己。'),
    element('blockquote', p('先把一个问题回答清楚，再考虑如何把文章写得漂亮。')),
    element('h2', second),
    p('一个答案拆成几小步，一步只讲一件事。拿得出依据的就写明白，拿不准的先放下，不用为了好看凑内容。'),
    element(
      'ol',
      step('说清适用场景', '让读者先判断自己的情况是否符合。'),
      step('给出判断方法', '把选择依据写明白，而不是只说产品很好。'),
      step('留下一步行动', '告诉读者今天可以先做哪一件小事。'),
    ),
    ...(theme === 14 ? prompt() : []),
    ...(theme === 13 ? productCard() : []),
    variant('callout', p('一篇文章只解决一个主要问题：背景交代够，结论有依据，下一步说得清。')),
    { tag: 'hr' },
    element('h2', third),
    p('标题和正文说的是不是同一件事？人名、日期、链接和每一个说法，都对着原始资料再看一遍，然后发布。'),
    ...(theme === 17 ? [variant('metrics', element('section', p('3 步'), p('记录 · 整理 · 核对')))] : []),
    variant('outro', p('今天就记下一位顾客的原话，下一篇文章，从这个问题写起。')),
    ...(theme === 13 ? [variant('cta', p('把今天被问到的问题记下来'))] : []),
  ]
}

/** A variant block with one paragraph. */
const plain = (block: ArticleBlock): ArticleBlock =>
  'variant' in block && block.variant
    ? {
        tag: 'p',
        children: block.children?.flatMap(child => ('children' in child ? (child.children ?? []) : [])) ?? [],
      }
    : block

/** A sample article that previews a theme while the user's own article is still empty. It is never saved. */
export const themeSample = (theme: number) => ({
  theme,
  title: '把顾客的问题，变成一篇有用的文章',
  blocks: theme === 20 ? sampleBlocks(theme).map(plain) : sampleBlocks(theme),
})
