/*
 * Looks up suggestions for a query and draws them as a list. The hook keeps the found entries and
 * the highlighted index, while the list only reports pointer moves and choices. The caller passes
 * the state from one to the other.
 */
import { useEffect, useState } from 'react'
import type { Candidate } from '../contract.ts'
import { usePage, useSessionId } from '../services/use-page.ts'

/** The suggestions for the "/…" before the cursor; none if `query` is null. */
export function useCandidates(query: string | null) {
  const { trigger } = usePage()
  const sessionId = useSessionId()
  const [found, setFound] = useState<readonly Candidate[]>([])
  const [at, setAt] = useState(0)

  useEffect(() => {
    if (query === null) return setFound([])
    const asked = new AbortController()
    void trigger.candidates({ sessionId }, query, asked.signal).then(candidates => {
      // An answer to a former query may still arrive after its abort and must not replace newer
      // results.
      if (asked.signal.aborted) return
      setFound(candidates)
      setAt(0)
    })
    return () => asked.abort()
  }, [trigger, sessionId, query])

  // The effect empties `found` only after a render, so old entries are hidden here at once.
  const shown = query === null ? [] : found
  // Wraps at both ends: of 3 entries, -1 from 0 gives (0 - 1 + 3) % 3 = 2. `Math.max` avoids NaN
  // from `% 0` when the list is empty.
  return { found: shown, at, move: (by: number) => setAt((at + by + shown.length) % Math.max(1, shown.length)), setAt }
}

type Props = {
  found: readonly Candidate[]
  at: number
  onPoint(at: number): void
  onChoose(candidate: Candidate): void
}

/** The list of suggestions above the composer, which keeps the focus. */
export const CandidateList = ({ found, at, onPoint, onChoose }: Props) => (
  <div className="menu candidates" id="candidates" role="listbox" aria-label="技能">
    {found.map(({ name, label, description }, place) => (
      <div
        key={name}
        id={`candidate-${place}`}
        ref={element => {
          if (place === at) element?.scrollIntoView({ block: 'nearest' })
        }}
        role="option"
        tabIndex={-1}
        className="row"
        aria-selected={place === at}
        onPointerMove={() => place !== at && onPoint(place)}
        onPointerDown={event => {
          event.preventDefault()
          onChoose({ name, label })
        }}
      >
        <span>
          <b>{label ?? name}</b>
          {description && <small className="quiet cut">{description}</small>}
        </span>
      </div>
    ))}
  </div>
)
