import { isCopyFilmed } from '#ui/creation/model/workflow/narration.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'

/** Warns before a video is packaged or published that says the copy as it was before an edit, such as a former price. */
export function FormerCopy() {
  const { state, hydrated } = useWorkflow()
  if (!hydrated || isCopyFilmed(state) !== false) return null
  return (
    <p className="trouble" role="status">
      视频说的还是修改前的文案。要用现在的文案，请重新配音并生成视频。
    </p>
  )
}
