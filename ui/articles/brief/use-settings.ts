import { useMemo } from 'react'
import { useArticle, useGrowth, useGrowthPage } from '../page/context.ts'
import { DEFAULT_CUSTOM_LENGTH, isValidCustomLength, type WriterSettings, writerSettings } from './settings.ts'

/** The writer's fields of the open article, and how one is changed. */
export function useWriterSettings() {
  const { saving } = useGrowthPage()
  const writing = useArticle(article => article?.writing)
  const settings = useMemo(() => writerSettings(writing), [writing])
  const change = (patch: Partial<WriterSettings>) =>
    saving.editArticle({ writing: { ...writerSettings(saving.store.read().article?.writing), ...patch } })
  return [settings, change] as const
}

/** The own length as it is typed; only a real one is kept. */
export function useCustomLength() {
  const page = useGrowthPage()
  const [, change] = useWriterSettings()
  const length = useGrowth(state => state.customLength)
  function set(customLength: number) {
    page.set({ customLength })
    change({ customLength: isValidCustomLength(customLength) ? customLength : DEFAULT_CUSTOM_LENGTH })
  }
  return [length, set] as const
}
