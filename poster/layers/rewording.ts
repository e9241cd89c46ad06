import { placesOf } from '#common/posters/texts.ts'
import type { TextLayer, Words } from '../state/records.ts'
import { lineHeightOf, shrinkToBox, type TextLines } from './fitting.ts'

/** Replaces words in texts that the cloud has typeset, and keeps its design. */

export type Fonts = { textLines: TextLines; widthOf: (layer: TextLayer, line: string) => number }

type Place = { layer: number; at: number; end: number }

const isFree = (taken: readonly Place[]) => (place: Place) =>
  !taken.some(({ layer, at, end }) => layer === place.layer && at < place.end && place.at < end)

/** Finds words in the texts: where they stand for themselves, as in "99元 · 买一送一", else inside others. */
function placeOf(words: string, texts: readonly string[], taken: readonly Place[] = []): Place | undefined {
  const places = texts
    .flatMap((text, layer) => placesOf(words, text).map(at => ({ layer, at, end: at + words.length })))
    .filter(isFree(taken))
  const standsApart = ({ layer, at, end }: Place) => {
    const text = texts[layer] ?? ''
    return /(^|[\s·])$/.test(text.slice(0, at)) && /^([\s·]|$)/.test(text.slice(end))
  }
  return places.find(standsApart) ?? places[0]
}

function replaced(text: string, { at, end }: Place, words: string): string {
  const [before, after] = [text.slice(0, at), text.slice(end)]
  if (words) return before + words + after
  // Without the words, one of the separators beside them goes, too.
  return before ? before.replace(/[\s·]+$/, '') + after : after.replace(/^[\s·]+/, '')
}

const namesPrice = ({ headline, benefits, price }: Words) =>
  [headline, benefits].some(text => placesOf(price, text).length > 0)

/**
 * The texts with the words of `now` in the places of those of `before`. Each of the words has its own place, changed or
 * not; a changed one without a place is added. So is a price that the title or the selling points named until now, but
 * never one that they name.
 */
function rewordTexts(texts: readonly string[], before: Words, now: Words): readonly string[] {
  const made = [...texts]
  const places: (Place & { words: string })[] = []
  const added: (keyof Words)[] = []
  // Longer words first, as they may contain shorter ones, and the price last, as it may also be a title.
  const names = (['benefits', 'headline', 'price'] as const).toSorted((a, b) => before[b].length - before[a].length)
  for (const name of names) {
    const place = placeOf(before[name], texts, places)
    const isLacking = before[name] !== now[name] || (name === 'price' && namesPrice(before))
    if (place) places.push({ ...place, words: now[name] })
    else if (isLacking && !(name === 'price' && namesPrice(now))) added.push(name)
  }
  // From the end, so that the other positions stay valid.
  for (const place of places.toSorted((a, b) => b.at - a.at))
    made[place.layer] = replaced(made[place.layer] ?? '', place, place.words)
  // Price and benefits belong together, below the headline.
  for (const name of added) {
    const beside =
      placeOf(before[name === 'price' ? 'benefits' : 'price'], texts)?.layer ?? Math.min(1, texts.length - 1)
    const parts = [now[name], made[beside]]
    made[beside] = (name === 'benefits' ? parts.reverse() : parts).filter(Boolean).join(' · ')
  }
  return made
}

/** How far to the right the lines are set: 0 at the left, 0.5 centred, 1 at the right. */
function sideOf({ w, lineOffsets = [] }: TextLayer, widths: readonly number[]): number {
  const shortest = widths.indexOf(Math.min(...widths))
  const free = w - (widths[shortest] ?? 0)
  return Math.max(0, Math.min(1, Math.round(((lineOffsets[shortest] ?? 0) / Math.max(1, free)) * 2) / 2))
}

/** Sets another text in the layer's place, aligned like the former one and no larger. A plate grows with its text. */
function reset(layer: TextLayer, text: string, [left, right]: [number, number], fonts: Fonts): TextLayer {
  const { x, y, w, h, textPadding = 0, exactLines = [], lineOffsets = exactLines.map(() => textPadding) } = layer
  const widths = exactLines.map(line => fonts.widthOf(layer, line))
  const side = sideOf({ ...layer, lineOffsets }, widths)
  const hasPlate = Boolean(layer.regionBackground || layer.backing)
  const margin = hasPlate || side === 0 ? Math.min(...lineOffsets) : textPadding
  const room = hasPlate ? right - left : w

  const free = { ...layer, text, exactLines: undefined, lineOffsets: undefined, w: room - 2 * (margin - textPadding) }
  const { fontSize, lineHeight = lineHeightOf(layer), ...fitted } = shrinkToBox(free, fonts.textLines)
  const set = { ...fitted, fontSize, lineHeight }
  const lines = fonts.textLines(set)
  const newWidths = lines.map(line => fonts.widthOf(set, line.trimEnd()))
  const wide = hasPlate ? Math.min(room, Math.max(...newWidths) + w - Math.max(...widths)) : w
  const saved = Math.max(0, exactLines.length * lineHeightOf(layer) - lines.length * lineHeight)
  return {
    ...set,
    x: Math.round(Math.max(left, Math.min(right - wide, x + (w - wide) * side))),
    y: Math.round(y + saved / 2),
    w: Math.round(wide),
    h: Math.round(h - saved),
    exactLines: lines,
    lineOffsets: newWidths.map(width => Math.round(margin + (wide - 2 * margin - width) * side)),
  }
}

/** Replaces the words `before` by those of `now` in the layers that have them; the others stay as they are. */
export function rewordLayers(layers: readonly TextLayer[], before: Words, now: Words, fonts: Fonts): TextLayer[] {
  const edges: [number, number] = [Math.min(...layers.map(({ x }) => x)), Math.max(...layers.map(({ x, w }) => x + w))]
  const texts = rewordTexts(
    layers.map(({ text }) => text),
    before,
    now,
  )
  return layers.flatMap((layer, index) => {
    const text = texts[index] ?? ''
    return text === layer.text ? layer : text ? reset(layer, text, edges, fonts) : []
  })
}
