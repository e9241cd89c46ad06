/*
 * Measures what a `save_topic` costs with 5000 topics stored, next to an atomic write of the same
 * text, turning the state into JSON, and a write of one character. It prints medians in
 * milliseconds and removes its temporary folder at the end.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createCompanionStore } from '#main/helper/host/plugins/ip-mentor/store.ts'
import { writeAtomic } from '#platform/node/index.ts'
import { multiply, topicOn } from './full-calendar.ts'
/**
 * With 40 samples this is index 20 of the sorted copy, the upper of the two middle values; an
 * empty list gives 0.
 */
const med = (v: number[]) => v.toSorted((a, b) => a - b)[v.length >> 1] ?? 0
const home = mkdtempSync(join(tmpdir(), 'rcal-'))
const store = createCompanionStore(home)
await store.execute('save_topic', { topic: topicOn(0) })
multiply(home, 5000, i => (i % 1000) - 500)
const { topics: [topic] } = await store.execute('read')
const file = join(home, 'ip-companion/state-v1.json')
const s: number[] = [], w: number[] = [], j: number[] = [], small: number[] = []
for (let r = 0; r < 40; r++) {
  let b = performance.now()
  // Each save raises the stored version by one, so `r` names the current one.
  await store.execute('save_topic', { topic: { ...topic, version: r } })
  s.push(performance.now() - b)
  const text = readFileSync(file, 'utf8')
  b = performance.now()
  await writeAtomic(`${file}.copy`, text)
  w.push(performance.now() - b)
  const state = await store.execute('read')
  b = performance.now()
  JSON.stringify(state)
  j.push(performance.now() - b)
  b = performance.now()
  await writeAtomic(`${file}.small`, 'x')
  small.push(performance.now() - b)
}
console.log({ save: med(s), write: med(w), ratio: med(s) / med(w), stringify: med(j), small: med(small), first: s[0], size: readFileSync(file).length })
rmSync(home, { recursive: true })
