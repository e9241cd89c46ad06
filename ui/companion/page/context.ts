import { createContext, useContext } from 'react'
import { usePicked } from '#ui/kit/store.ts'
import type { CompanionPage } from './companion-page.ts'
import type { DiagnosisState } from './diagnosis.ts'
import type { CompanionPageState } from './state.ts'

export const CompanionContext = createContext<CompanionPage | null>(null)

export function useCompanionPage(): CompanionPage {
  const page = useContext(CompanionContext)
  if (!page) throw new Error('IpCompanionPage missing')
  return page
}

/** One value of the page's state, which must be the same for the same state. */
export const useCompanion = <Value>(pick: (state: CompanionPageState) => Value): Value =>
  usePicked(useCompanionPage().store, pick)

/** One value of the panel's state. */
export const useDiagnosis = <Value>(pick: (state: DiagnosisState) => Value): Value =>
  usePicked(useCompanionPage().diagnosis.store, pick)
