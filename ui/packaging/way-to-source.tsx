import { Link } from '@tanstack/react-router'
import { sourceRouteFor } from '#ui/creation/model/projects/routes.ts'
import { useCreationWorkspace } from '#ui/creation/workspace/creation-workspace.tsx'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { Button } from '#ui/kit/parts/index.ts'

/** The next step of a project without a video to package: a link to where it gets one. */
export function WayToSource({ size = 'lg' }: { size?: 'sm' | 'lg' }) {
  const { active } = useCreationWorkspace()
  const { audio } = useWorkflow().state.artifacts
  return (
    active && (
      <Button size={size} asChild>
        <Link to={sourceRouteFor(active, audio !== undefined)}>前往准备视频</Link>
      </Button>
    )
  )
}
