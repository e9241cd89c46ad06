/*
 * Reads the settings from the `remote` service and keeps them in the state of the component that
 * calls the hook, so two callers don't share a copy.
 */
import { useCallback, useEffect, useState } from 'react'
import type { SettingsRow } from '#common/agent/wire.ts'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { useService } from '../services/use-page.ts'

/**
 * `rows` is null until a load succeeds, and again after one fails.
 */
type Known = { rows: readonly SettingsRow[] | null; failure: string }

/** The host's settings. Changes are optimistic updates: a refused one is reverted. */
export function useSettings() {
  const { settings } = useService('remote')
  const [{ rows, failure }, setKnown] = useState<Known>({ rows: null, failure: '' })
  const load = useCallback(async () => {
    const result = await settings.describe()
    setKnown(result.ok ? { rows: result.value.namespaces, failure: '' } : { rows: null, failure: result.error.message })
  }, [settings])
  useEffect(() => void load(), [load])

  async function change(ns: string, value: Record<string, unknown>): Promise<boolean> {
    // Merges only the top level of the value: keys not passed stay, nested objects are replaced
    // whole.
    setKnown(known => ({
      ...known,
      rows: known.rows?.map(row => (row.ns === ns ? { ...row, value: { ...row.value, ...value } } : row)) ?? null,
    }))
    const result = await settings.update(ns, value)
    if (!result.ok) {
      toastFailure(new Error(result.error.message))
      // Reads the host's state again instead of restoring a saved copy, which could undo other
      // changes made meanwhile.
      await load()
    }
    return result.ok
  }

  return { row: (ns: string) => rows?.find(row => row.ns === ns), loaded: rows !== null, failure, load, change }
}
