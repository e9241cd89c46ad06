/*
 * Shows the action items of a diagnosis as a checklist. The ticks are kept in the shared diagnosis
 * state as a list of keys, not in the items themselves.
 */
import type { DiagnosisSnapshot } from '#common/companion/state.ts'
import { Checkbox, EmptyFace } from '#ui/kit/parts/index.ts'
import { useCompanionPage } from '../page/context.ts'
import { useDiagnosis } from './use-diagnosis.ts'

/** What is to be done beside the content, to be ticked off. */
export function ActionItems({ diagnosis }: { diagnosis: DiagnosisSnapshot }) {
  const page = useCompanionPage().diagnosis
  const done = useDiagnosis(state => state.done)
  // Anything but an array counts as no actions, and entries become text before they are shown.
  const actions = Array.isArray(diagnosis.actions) ? diagnosis.actions.map(String) : []
  if (actions.length === 0)
    return <EmptyFace title="还没有行动建议" text="完成导师深度诊断后，运营事项会单独列在这里。" />
  return (
    <ul className="sheet action-items">
      {actions.map((action, index) => {
        // The key depends on the position, so reordering stored actions would move the ticks.
        const key = page.doneKey(diagnosis, index)
        return (
          <li key={key}>
            <Checkbox label={action} checked={done.includes(key)} onChange={isDone => page.setDone(key, isDone)} />
          </li>
        )
      })}
    </ul>
  )
}
