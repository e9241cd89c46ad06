/*
 * Reads the user's own material through the desktop bridge and fills empty store details from it,
 * reporting the progress as `reading`. The effect starts a read when one is wanted and its key
 * isn't done; `fill` then writes to the draft and the form. `readAgain` changes the key, which
 * starts another read.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { CreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { useWorkspaceStore } from '#ui/creation/workspace/creation-workspace.tsx'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'
import { businessProfileFromContext, detailsToFill } from './store-details.ts'

type Reading = 'none' | 'reading' | 'filled' | 'empty' | 'error'

/**
 * The draft is untyped, so anything but an array counts as nothing touched.
 */
export const touchedFields = (draft: Record<string, unknown> = {}): string[] =>
  Array.isArray(draft.commerceContextTouched) ? draft.commerceContextTouched.map(String) : []

/**
 * Fills a store's details from "我的资料", once for each account that sees the project. `open`: the details can be
 * changed now, and nothing was planned with them yet.
 */
export function useStoreDetails(editor: CreationGeneration, open: boolean) {
  const session = useSession()
  const { store, operations } = useWorkspaceStore()
  const [reading, setReading] = useState<Reading>('none')
  const [attempt, setAttempt] = useState(0)
  // The key of the last completed fill. A failed read leaves it alone, so the same key can be read
  // again when the effect next runs.
  const done = useRef('')
  const { useMyContext } = editor.form.commerce
  const isWanted = open && useMyContext && session.user !== null
  const key = `${accountKey(session)}:${attempt}`

  // An effect event, so it sees current values without being a dependency: what the user typed
  // while the read was under way is respected.
  const fill = useEffectEvent((profile: ReturnType<typeof businessProfileFromContext>) => {
    const { active } = store.read()
    const { commerce } = editor.readForm()
    const details = detailsToFill(profile, commerce, touchedFields(active?.draft))
    const isFilled = Object.keys(details).length > 0
    done.current = key
    operations.patchDraft({ commerceContextPrefilled: true }, active?.id)
    if (isFilled) editor.update({ commerce: { ...commerce, ...details } })
    setReading(isFilled ? 'filled' : 'empty')
  })

  useEffect(() => {
    // Turning the option off forgets the fill, so turning it on again reads anew.
    if (!useMyContext) done.current = ''
    if (!isWanted || done.current === key) return
    let isStill = true
    setReading('reading')
    getDesktopBridge()
      .readMyContext()
      .then(
        document => isStill && fill(businessProfileFromContext(document)),
        () => isStill && setReading('error'),
      )
    return () => {
      isStill = false
      // Only an interrupted read goes back to `none`; a finished result stays visible.
      setReading(now => (now === 'reading' ? 'none' : now))
    }
  }, [useMyContext, isWanted, key])

  return { reading, readAgain: () => setAttempt(count => count + 1) }
}
