import type { PlainRecord } from '#common/checks.ts'

const pairsOf = (text: string) => {
  const letters = text.replace(/[\s\p{P}]/gu, '').toLowerCase()
  return new Set([...letters].slice(1).map((letter, index) => `${[...letters][index]}${letter}`))
}

const UNKNOWN = '这个我得先问一下店里，问到了马上回复您。'

/** What an AI staff member answers: the line of its product text that has most in common with the question. */
export function answerOf({ product }: PlainRecord, question: string): string {
  const asked = pairsOf(question)
  const lines = String(product ?? '').split('\n')
  const fits = lines
    .map(line => ({
      text: line.replace(/^[\s*#-]+/, ''),
      common: [...pairsOf(line)].filter(pair => asked.has(pair)).length,
    }))
    .sort((one, other) => other.common - one.common)
  const best = fits[0]
  return best && best.common > 0 ? best.text : UNKNOWN
}
