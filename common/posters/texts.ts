import type { PosterFacts } from './orders.ts'

/** The texts that are printed on a poster. The page and the cloud must agree on them, as one lays them out for the other. */

/** Whether a number goes on across this position, as in "1|99", "1,|299" or "9|.9". */
const isInNumber = (text: string, at: number) =>
  /\p{Nd}[.,]?$/u.test(text.slice(0, at)) && /^[.,]?\p{Nd}/u.test(text.slice(at))

/** The positions at which a text says a fact. Part of a number is another one: "199元" doesn't say "99元". */
export function placesOf(fact: string, text: string): number[] {
  const places: number[] = []
  if (!fact) return places
  for (let at = text.indexOf(fact); at >= 0; at = text.indexOf(fact, at + 1))
    if (!isInNumber(text, at) && !isInNumber(text, at + fact.length)) places.push(at)
  return places
}

const factRows = ['price', 'start', 'end', 'conditions', 'contact', 'cta'] as const

/** The rows below a headline: the name, the body and the other facts, without those that were already said. */
export function rowsBelow(headline: string, body: string, facts: PosterFacts): string[] {
  const rows: string[] = []
  const add = (fact = '', ...said: string[]) => {
    if (fact && !said.some(text => placesOf(fact, text).length > 0)) rows.push(fact)
  }
  add(facts.name, headline, body)
  add(body)
  for (const name of factRows) add(facts[name], headline, ...rows)
  return rows
}

/** Latin words and numbers, with the signs inside them, such as "HUAWEI", "1,299.9", "¥99" or "139-1234-5678". */
const word = /[\p{Script=Latin}\p{Nd}¥￥$€£+@#]+(?:[.,:/'’&_~=?%-]+[\p{Script=Latin}\p{Nd}]+)*|./gsu
/** Marks that don't begin a line: punctuation, units, and what changes the character before it. */
const closing = /^[，。、；：？！…—·～）】》」』〉〕”’,.;:?!)\]}/%％‰°℃\s\p{M}\p{Emoji_Modifier}\u200d]/u
/** Marks that don't end one. */
const opening = /[（【《「『〈〔“‘([{\u200d]$/u

/** A single one of these may stand out of the line if the word before it fills that. */
const hanging = /^[，。、；：！？,.;:!?]/

/** Whether a line may end between these parts. A number keeps its unit and its groups: "99元", "139 1234 5678". */
function canBreak(parts: readonly string[], at: number): boolean {
  const [before = '', last = '', next = ''] = [parts[at - 2], parts[at - 1], parts[at]]
  if (closing.test(next) || opening.test(last)) return false
  if (/\p{Nd}$/u.test(last)) return !/^\p{Script=Han}/u.test(next)
  return !(last === ' ' && /^\p{Nd}+$/u.test(before) && /^\p{Nd}+$/u.test(next))
}

type Fits = (line: string) => boolean

/** The number of parts that fit into a line, at least one. A binary search, as measuring is slow. */
function countFitting(parts: readonly string[], fits: Fits): number {
  if (fits(parts.join('').trimEnd())) return parts.length
  let [fitting, tooMany] = [1, parts.length]
  while (tooMany - fitting > 1) {
    const middle = Math.floor((fitting + tooMany) / 2)
    if (fits(parts.slice(0, middle).join('').trimEnd())) fitting = middle
    else tooMany = middle
  }
  return fitting
}

function breakParagraph(text: string, fits: Fits): string[] {
  const lines: string[] = []
  let parts: readonly string[] = text.match(word) ?? ['']
  while (parts.length > 0) {
    const [first = '', ...others] = parts
    // A word that is longer than a line is broken like any other text.
    if (first.length > 1 && !fits(first)) parts = [...first, ...others]
    const most = countFitting(parts, fits)
    let count = most
    while (count > 0 && count < parts.length && !canBreak(parts, count)) count -= 1
    if (count === 0) count = most + Number(hanging.test(parts[most] ?? '') && canBreak(parts, most + 1))
    lines.push(parts.slice(0, count).join(''))
    parts = parts.slice(count)
  }
  return lines
}

/**
 * Breaks a text into lines. Numbers and Latin words stay whole where they fit a line, no line begins with a closing mark,
 * and none ends with an opening one.
 */
export const breakText = (text: string, fits: Fits): string[] =>
  text.split('\n').flatMap(paragraph => breakParagraph(paragraph, fits))
