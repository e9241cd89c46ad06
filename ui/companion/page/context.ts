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

/** Selects a value of the page's state. The selector must return the same object for the same state. */
export const useCompanion = <Value>(pick: (state: CompanionPageState) => Value): Value =>
  usePicked(useCompanionPage().store, pick)

/** Selects a value of the diagnosis' state. */
export const useDiagnosis = <Value>(pick: (state: DiagnosisState) => Value): Value =>
  usePicked(useCompanionPage().diagnosis.store, pick)
