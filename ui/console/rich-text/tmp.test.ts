/*
 * Logs extracts of the emoji table: for each category the labels with "heart" and its first four
 * and last three items, then labels with capitals or digits and parts of two categories.
 */
import { test } from 'vitest'
import { EMOJI_TABLE as t } from './emoji-table.ts'
test('x',()=>{
const all=t.categories.flatMap(c=>c.items)
const o:string[]=[]
for (const c of t.categories){const h=c.items.filter(i=>i.label.includes('heart'));o.push(c.category+h.length+h.map(i=>i.emoji+i.label).join(', '));o.push(c.items.slice(0,4).map(i=>i.emoji+i.label).join()+' … '+c.items.slice(-3).map(i=>i.emoji+i.label).join())}
o.push(all.filter(i=>/[A-Z\d]/.test(i.label)).map(i=>i.label).join())
o.push(t.categories[1]!.items.slice(170,300).map(i=>i.emoji+i.label).join(', '))
o.push(t.categories[7]!.items.map(i=>i.label).join(', '))
console.log(o.join('\n'))
})
