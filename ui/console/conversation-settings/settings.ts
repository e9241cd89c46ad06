const MOST_PHRASES = 20_000
const LONGEST_PHRASE = 1000

/** A whole number of seconds within the limits; nothing readable is the least. */
export const seconds = (typed: number): number => Math.min(600, Math.max(1, Math.trunc(typed) || 1))

/** The phrases with the new ones behind them, each kept once. */
export function withPhrases(phrases: readonly string[], entries: readonly string[]): { list: string[]; cut: boolean } {
  const list = [...new Set([...phrases, ...entries].map(entry => entry.trim()).filter(Boolean))]
  if (list.some(phrase => phrase.length > LONGEST_PHRASE)) throw new Error('固定短语内容过长')
  return { list: list.slice(0, MOST_PHRASES), cut: list.length > MOST_PHRASES }
}

export function checkExpressions(expressions: readonly string[]): void {
  for (const expression of expressions) {
    if (!expression.trim()) throw new Error('正则表达式不能为空')
    try {
      new RegExp(expression)
    } catch {
      throw new Error('请输入有效的正则表达式')
    }
  }
}
