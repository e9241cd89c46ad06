import { useState } from 'react'

/** What a dialog is about, also while it fades after that was taken away. */
export function useLastShown<Shown>(shown: Shown | null | undefined): Shown | null | undefined {
  const [last, setLast] = useState(shown)
  if (shown && shown !== last) setLast(shown)
  return shown ?? last
}
