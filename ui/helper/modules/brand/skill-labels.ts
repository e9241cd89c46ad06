import type { CandidateSource, ToolViewProps } from '../../chat/contract.ts'
import { rankByName } from '../../chat/rank.ts'

export type Labels = Readonly<Record<string, string>>

const labelOf = (labels: Labels, name: unknown) =>
  typeof name === 'string' && Object.hasOwn(labels, name) ? labels[name] : undefined

/** All skills of a source by their labels; the user's words are held against those. */
export const labelledSource = (source: CandidateSource, labels: Labels): CandidateSource => ({
  async candidates(session, request) {
    const candidates = await source.candidates(session, { ...request, query: '' })
    if (request.signal.aborted) return []
    const labelled = candidates.map(candidate => {
      const label = labelOf(labels, candidate.name)
      return label ? { ...candidate, label } : candidate
    })
    return rankByName(labelled, request.query)
  },
})

/** The call of a skill as it is shown: the label in place of the id. What is stored never changes. */
export function labelledCall(props: ToolViewProps, labels: Labels): ToolViewProps {
  const { phase, block } = props
  if (phase === 'preparing') return props
  const relabelled = (argsRaw: string) => {
    try {
      const given = JSON.parse(argsRaw)
      const label = labelOf(labels, given?.name)
      return label ? JSON.stringify({ ...given, name: label }) : null
    } catch {
      return null
    }
  }
  if (block.kind === 'settled') {
    const argsRaw = relabelled(block.call.argsRaw)
    return argsRaw === null ? props : { ...props, block: { ...block, call: { ...block.call, argsRaw } } }
  }
  const argsRaw = relabelled(block.argsRaw)
  return argsRaw === null ? props : { ...props, block: { ...block, argsRaw } }
}
