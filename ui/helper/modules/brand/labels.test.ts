/*
 * Runs the labelling functions on small hand-made objects, without a page: a candidate source that
 * records its queries, skill calls in several phases, and short plugin lists. Calls that need no
 * change are compared by identity, so even an equal copy would fail there.
 */
import { expect, test } from 'vitest'
import { builtIn } from '#common/agent/names.ts'
import type { Candidate, CandidateSource, PluginRow, ToolViewProps } from '../../chat/contract.ts'
import { labelledCall, labelledPlugins, labelledSource } from './labels.ts'

const labels = { 'corvane-campaign-plan': 'Corvane·活动策划' }

test('skills are found by their Chinese names; those without one keep their id', async () => {
  const all: Candidate[] = [{ name: 'other' }, { name: 'corvane-campaign-plan' }]
  const queries: string[] = []
  // Ignores the query and returns everything, so the filtering seen below is done by
  // `labelledSource` and its ranking.
  const candidates: CandidateSource['candidates'] = (_, { query }) => {
    queries.push(query)
    return all
  }
  const source = labelledSource({ candidates }, labels)
  const ask = (query: string, signal = new AbortController().signal) =>
    source.candidates({ sessionId: 's' }, { query, signal })
  expect(await ask('活动')).toEqual([{ name: 'corvane-campaign-plan', label: 'Corvane·活动策划' }])
  expect(await ask('oth')).toEqual([{ name: 'other' }])
  // An aborted request still reaches the source, hence the third recorded query, but its answer is
  // dropped.
  expect(await ask('', AbortSignal.abort())).toEqual([])
  // The source is asked with an empty query, since it couldn't match '活动' against an id.
  expect(queries).toEqual(['', '', ''])
})

test('the call of a skill shows its label and stays as it was stored', () => {
  const argsRaw = '{"name":"corvane-campaign-plan","more":1}'
  const call = { name: 'skill', label: '查看技能', argsRaw }
  const settled: ToolViewProps = { phase: 'result', block: { kind: 'settled', call, isError: false, content: [] } }
  const shown = labelledCall(settled, labels)
  expect(shown.block).toMatchObject({ call: { argsRaw: '{"name":"Corvane·活动策划","more":1}' } })
  expect(call.argsRaw).toBe(argsRaw)
  // Cut-off JSON, no text, a name found only on `Object.prototype`, and JSON `null`: none of them
  // has a label.
  for (const unchanged of ['{"name":', '', '{"name":"toString"}', 'null']) {
    const live: ToolViewProps = { phase: 'running', block: { ...call, kind: 'live', argsRaw: unchanged } }
    expect(labelledCall(live, labels)).toBe(live)
  }
  const preparing: ToolViewProps = { phase: 'preparing', block: { ...call, kind: 'live' } }
  expect(labelledCall(preparing, labels)).toBe(preparing)
})

test('plugins without Chinese texts get them, and keep what they had', async () => {
  const moduleName = builtIn('vav-skill-office')
  const row = (meta: PluginRow['meta'], name = moduleName): PluginRow => ({ moduleName: name, meta })
  const textOf = (meta: PluginRow['meta']) => labelledPlugins({ entries: [row(meta)] }).entries[0]?.meta
  const zh = '办公文档技能'
  expect(textOf({ title: '办公' })?.title).toBe('办公')
  expect(textOf({ title: 'Office' })?.title).toEqual({ zh, en: 'Office' })
  expect(textOf({ title: { en: 'Office', zh: ' ' } })?.title).toEqual({ zh, en: 'Office' })
  // Without a title the module name serves as the English one; a missing description gets no
  // English entry.
  expect(textOf({})).toEqual({ title: { zh, en: moduleName }, description: { zh: expect.stringContaining('Word') } })
  const other = row({ title: 'Other' }, 'other')
  expect(labelledPlugins({ entries: [], agentPresets: [{ id: 'p', rows: [other] }] }).agentPresets?.[0]?.rows).toEqual([
    other,
  ])
})
