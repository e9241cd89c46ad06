import { codePointLength } from '#common/checks.ts'

type Slot = { key: string; max_length: number; example: string }

/** What is said where a text has run out. */
const stock = ['真实分享', '同城好店', '值得一看', '记得收藏']
const isGreeting = (clause: string) => /^(大家好|你好|您好|哈喽|家人们|朋友们)/.test(clause)

/** As many whole words from the beginning as there is room for. */
function opening(clause: string, room: number): string {
  let taken = ''
  for (const { segment } of new Intl.Segmenter('zh', { granularity: 'word' }).segment(clause)) {
    if (codePointLength(taken + segment) > room) break
    taken += segment
  }
  return (taken || Array.from(clause).slice(0, room).join('')).trim()
}

/** The texts of a cover about a video: a clause for each line, and one clause spread over the places for a sign or two. */
export function writeCoverTexts(brief: string, slots: readonly Slot[]): Record<string, string> {
  const said = brief
    .replace(/#\S*/g, '')
    .split(/[，。！？、；：,!?;\p{Cc}]|\.(?!\d)/u)
    .map(clause => clause.trim())
    .filter(clause => clause !== '' && !isGreeting(clause))
  let next = 0
  const clause = () => said[next++] ?? stock[(next - said.length - 1) % stock.length] ?? ''
  const signs: string[] = []
  const write = ({ max_length, example }: Slot) => {
    const length = codePointLength(example)
    if (length > 2) return opening(clause(), Math.min(max_length, length + 6))
    while (signs.length < length) signs.push(...clause().replace(/\s/g, ''))
    return signs.splice(0, length).join('')
  }
  // The headlines get the first words, wherever they stand in the list.
  const isLead = ({ key }: Slot) => Number(/^(headline|word_card)/.test(key))
  const texts = new Map(slots.toSorted((a, b) => isLead(b) - isLead(a)).map(slot => [slot.key, write(slot)]))
  return Object.fromEntries(slots.map(({ key }) => [key, texts.get(key) ?? '']))
}

/** A title as the two texts of a numbered style. No word of it is left out. */
export function splitTitle(title: string): Record<string, string> {
  const whole = title.trim()
  const [first = ''] = /^.+?(?:[！？!?]|(?=[，。；：,;\s])|$)/u.exec(whole) ?? []
  const headline = opening(first, 16)
  return { headline, subtitle: whole.slice(headline.length).replace(/^[，。；：,;\s]+|。$/g, '') }
}
