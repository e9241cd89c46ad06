import { createContext, useContext, useMemo } from 'react'
import type { GrowthArticle } from '#common/articles/records.ts'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { usePicked } from '#ui/kit/store.ts'
import { useAlone } from '#ui/kit/use-alone.ts'
import { DEFAULT_CUSTOM_LENGTH, isValidCustomLength, type WriterSettings, writerSettings } from './brief.ts'
import type { Generation } from './generation.ts'
import type { GrowthPage } from './page.ts'
import type { Platform } from './platform.ts'
import { currentAccount, type GrowthPageState } from './state.ts'

type ArticlesPage = { page: GrowthPage; platform: Platform; generation: Generation }

export const GrowthContext = createContext<ArticlesPage | null>(null)

function useArticlesPage(): ArticlesPage {
  const held = useContext(GrowthContext)
  if (!held) throw new Error('There is no page of articles around this component')
  return held
}

export const useGrowthPage = () => useArticlesPage().page
export const usePlatform = () => useArticlesPage().platform
export const useGeneration = () => useArticlesPage().generation

/** Selects a value of the page's state. The selector must return the same object for the same state. */
export const useGrowth = <Value>(pick: (state: GrowthPageState) => Value): Value =>
  usePicked(useGrowthPage().store, pick)

/** Selects a value of the open article, so that a key press only renders components whose value has changed. */
export const useArticle = <Value>(pick: (article: GrowthArticle | null) => Value): Value =>
  usePicked(useGrowthPage().saving.store, ({ article }) => pick(article))

export function useCurrentAccount() {
  const page = useGrowthPage()
  const owner = useArticle(article => article?.accountId)
  return usePicked(page.store, state => currentAccount(state, owner, page.place))
}

/** Makes a click handler of asynchronous work; a failure is shown as a toast. */
export const act = (work: () => Promise<unknown>) => () => void work().catch(toastFailure)

/** Like `act`, with a busy flag; further clicks are ignored meanwhile. */
export function useAct(work: () => Promise<unknown>) {
  const { busy, alone } = useAlone()
  return [act(() => alone(work)), busy] as const
}

/** The writing settings of the open article, and a function that changes them. */
export function useWriterSettings() {
  const { saving } = useGrowthPage()
  const writing = useArticle(article => article?.writing)
  const settings = useMemo(() => writerSettings(writing), [writing])
  const change = (patch: Partial<WriterSettings>) =>
    saving.editArticle({ writing: { ...writerSettings(saving.store.read().article?.writing), ...patch } })
  return [settings, change] as const
}

/** The custom length as typed; only a valid one is stored with the article. */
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
