/// <reference path="./markdown.d.ts" />
import common from './prompts/common.md?raw'
import edit from './prompts/edit.md?raw'
import layout from './prompts/layout.md?raw'
import plan from './prompts/plan.md?raw'
import review from './prompts/review.md?raw'
import variants from './prompts/variants.md?raw'
import visual from './prompts/visual.md?raw'
import write from './prompts/write.md?raw'

/** Strips the front matter. */
export const withoutFrontMatter = (text: string) => text.replace(/^---\n(?:[^\n]*\n)*?---(?:\n|$)/, '').trim()

const texts = { common, plan, write, edit, review, variants, visual, layout }

/** The writing model's guidance by section of the method. */
export const prompts = Object.fromEntries(
  Object.entries(texts).map(([name, text]) => [name, withoutFrontMatter(text)]),
) as Readonly<typeof texts>
