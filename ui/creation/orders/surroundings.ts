import { useSession } from '#ui/kit/session/session-context.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { useCreationWorkspace } from '../workspace/creation-workspace.tsx'
import { useSpeechCapabilities } from '../workspace/speech-capabilities.tsx'
import { useWorkflow } from '../workspace/workflow.tsx'

/** What orders need of the page around them; `current` is how it is at that moment. */
export function useSurroundings() {
  const session = useSession()
  const workflow = useWorkflow()
  const workspace = useCreationWorkspace()
  const speech = useSpeechCapabilities().state
  const now = { session, workflow, workspace, speech }
  const latest = useLatest(now)
  return latest
}
