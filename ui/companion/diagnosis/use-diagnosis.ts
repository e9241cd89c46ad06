import { usePicked } from '#ui/kit/store.ts'
import { useCompanionPage } from '../page/context.ts'
import type { DiagnosisState } from './diagnosis.ts'

/** One value of the panel's state. */
export const useDiagnosis = <Value>(pick: (state: DiagnosisState) => Value): Value =>
  usePicked(useCompanionPage().diagnosis.store, pick)
