import { isRecord } from '#common/checks.ts'
import { generationFailureMessage, isPortraitAuthorizationRequired } from '#ui/creation/model/requests/settling.ts'
import { useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'

/** What has become of the order, unless the banner about a missing agreement says it already. */
export function OrderStatus({ status }: { status: string }) {
  const failure = useWorkspaceValue('active')?.draft.generationFailure
  const code = isRecord(failure) ? String(failure.code) : undefined
  const isSaid = isPortraitAuthorizationRequired(code) && status === generationFailureMessage(code)
  return (
    <p role="status" className="small">
      {!isSaid && status}
    </p>
  )
}
