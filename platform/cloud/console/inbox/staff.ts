import type { PlainRecord } from '#common/checks.ts'
import type { ConversationMessage } from '#common/console/conversations.ts'

function pairsOf(text: string): Set<string> {
  const letters = [...text.replace(/[\s\p{P}]/gu, '').toLowerCase()]
  return new Set(letters.slice(1).map((letter, index) => `${letters[index]}${letter}`))
}

const UNKNOWN = '这个我得先问一下店里，问到了马上回复您。'
/** Words that nearly every line has say nothing of what is asked. */
const LEAST = 0.15

/** The line that has most in common with a question; rare words count for more. */
function bestLine(text: string, question: string): string | undefined {
  const lines = text.split('\n').map(line => ({ line: line.replace(/^[\s*#-]+/, ''), pairs: pairsOf(line) }))
  const weights = [...pairsOf(question)].map(pair => {
    const count = lines.filter(({ pairs }) => pairs.has(pair)).length
    return { pair, weight: count && 1 / count }
  })
  const [best] = lines
    .map(({ line, pairs }) => ({
      line,
      fit: weights.reduce((sum, { pair, weight }) => sum + (pairs.has(pair) ? weight : 0), 0),
    }))
    .sort((one, other) => other.fit - one.fit)
  return best && best.fit >= LEAST ? best.line : undefined
}

type Asked = Pick<ConversationMessage, 'content' | 'data'> & {
  /** The message tells how the customer can be reached. */
  hasContact: boolean
}

/** What an AI staff member answers to a message. */
export function answerOf({ opening, product }: PlainRecord, { content, data, hasContact }: Asked): string {
  if (hasContact) return '好的，已经记下了，店里会尽快跟您联系。'
  if (data.asset_id) return data.message_type === 'image' ? '图片收到了，我看一下。' : '文件收到了，我看一下。'
  if (/^(?:你好|您好|在吗|hi|hello)[\p{P}\s]*$/iu.test(content)) return String(opening || '您好，请问有什么可以帮您？')
  if (/^(?:好的?|好嘞|嗯+|收到|谢谢|多谢|辛苦)/.test(content) && content.length < 10) return '不客气，有需要随时说。'
  return bestLine(String(product ?? ''), content) ?? UNKNOWN
}
