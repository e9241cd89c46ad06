/*
 * Finds stock phrases in articles and replaces them with plain words, both from the same table.
 * `plainBlocks` rewrites a tree of blocks, while `checkOf` changes nothing and lists the phrases
 * of a document as issues with their sentences. Both pass over quotations by splitting at a
 * pattern with a capturing group, which puts the quoted parts at odd places.
 */
import { type ArticleBlock, isText } from '#common/articles/blocks.ts'
import { isRecord, type PlainRecord } from '#common/checks.ts'

type Phrase = { words: string; rule: string; severity: string; plain: string; reason: string; suggestion: string }

const phrase = (
  words: string,
  plain: string,
  rule: string,
  severity: string,
  reason: string,
  suggestion: string,
): Phrase => ({
  words,
  rule,
  severity,
  plain,
  reason,
  suggestion,
})

/** Stock phrases with their plain replacements. Where that is empty, the comma behind the phrase is removed, too. */
const phrases: readonly Phrase[] = [
  phrase(
    '在当今快节奏的时代',
    '现在',
    'stock_opening',
    'strong',
    '铺垫了时代背景，和后面要讲的事没有关系',
    '直接从要讲的事开始',
  ),
  phrase(
    '随着社会的不断发展',
    '这几年',
    'stock_opening',
    'strong',
    '放在任何文章前面都成立，读者得不到信息',
    '说清楚是什么时候、什么变了',
  ),
  phrase('赋能', '帮助', 'abstract_claim', 'moderate', '没有说清楚具体帮了什么忙', '换成具体的动作'),
  phrase('全方位', '', 'abstract_claim', 'mild', '听着很大，没有说到哪一样', '留下真正做到的那一样'),
  phrase('革命性的', '新的', 'inflated_claim', 'moderate', '形容得很满，却没有说新在哪里', '去掉形容，保留事实'),
  phrase('值得一提的是', '', 'empty_bridge', 'mild', '只是预告下一句，没有内容', '删去，直接说那件事'),
  phrase('众所周知', '', 'vague_authority', 'mild', '大家都知道就不用写，不知道又没有依据', '删去'),
  phrase('总而言之', '', 'stock_closing', 'moderate', '后面只是把前文再说一遍', '删去，停在最后一件有用的事上'),
  phrase('让我们一起', '可以', 'stock_closing', 'moderate', '口号式的号召，没有说怎么做', '改成读者能做的一步'),
  phrase('未来可期', '慢慢来', 'stock_closing', 'moderate', '泛泛的祝愿，没有推进内容', '去掉祝愿'),
  phrase(
    '希望能帮到你',
    '供你参考',
    'chat_wrapper',
    'strong',
    '像聊天里的客套话，不像文章的结尾',
    '用最后一条建议收尾',
  ),
]

/** Quotations, which aren't changed. */
const quoted = /([“「『][^”」』\r\n]+[”」』])/

/** Replaces the stock phrases in a text. */
const plainWords = (text: string): string =>
  text
    .split(quoted)
    .map((part, at) =>
      at % 2
        ? part
        : phrases.reduce(
            (rest, { words, plain }) => rest.replaceAll(plain ? words : new RegExp(`${words}[，,：:]?`, 'g'), plain),
            part,
          ),
    )
    .join('')

/**
 * Returns new blocks and leaves the given ones as they are. “众所周知，我们赋能小店” becomes “我们帮助小店”, with
 * the comma gone, too, but “「赋能」” stays.
 */
export const plainBlocks = (blocks: readonly ArticleBlock[]): ArticleBlock[] =>
  blocks.map(block => {
    // Each text is handled alone, so a phrase divided between plain and bold text isn't
    // recognised.
    if (isText(block)) return { text: plainWords(block.text) }
    return block.children ? { ...block, children: plainBlocks(block.children) } : block
  })

/** Finds stock phrases with their sentences; `occurrence` counts earlier equal sentences. */
function* found(text: string) {
  const seen = new Map<string, number>()
  for (const [sentence] of text.matchAll(/[^。！？!?\n]+/g)) {
    // Equal sentences are recognised by this trimmed text of at most 200 characters: the first
    // gets occurrence 0, the next 1.
    const quote = sentence.trim().slice(0, 200)
    const occurrence = seen.get(quote) ?? 0
    seen.set(quote, occurrence + 1)
    // The search leaves quotations out, while `quote` keeps the sentence with them, so that it can
    // be found in the document.
    const open = sentence
      .split(quoted)
      .filter((_, at) => at % 2 === 0)
      .join('')
    // A sentence yields one issue for each different phrase in it, however often that phrase is
    // repeated.
    for (const each of phrases) if (open.includes(each.words)) yield { ...each, quote, occurrence }
  }
}

/** The result of a style check: every stock phrase with its sentence. */
export function checkOf(document: unknown): PlainRecord {
  // Anything that isn't a document with blocks counts as empty and gets the summary without
  // issues.
  const blocks = isRecord(document) && Array.isArray(document.blocks) ? document.blocks.filter(isRecord) : []
  // `found` starts anew for each block, so occurrences are counted within a block, not across the
  // document.
  const issues = blocks.flatMap(({ blockId, text }) =>
    [...found(String(text))].map(({ rule, quote, occurrence, severity, reason, suggestion }) => ({
      ruleId: rule,
      blockId,
      quote,
      severity,
      reason,
      suggestion,
      ...(occurrence > 0 && { occurrence }),
    })),
  )
  // The list stops at 40 issues, but the summary names their full number, such as 45.
  return {
    issues: issues.slice(0, 40),
    summary: issues.length
      ? `有 ${issues.length} 处套话或空话，去掉以后意思不变，读起来更直接。`
      : '读起来自然，没有需要修改的地方。',
  }
}
