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
