import { useCreationWorkspace } from '#ui/creation/workspace/creation-workspace.tsx'
import { coming, screen } from './screens.tsx'

/** Drawn anew for every project, and without one for every mode. */
export const ReplicaScreen = screen(coming('爆款复刻', '动作迁移、全能复刻，保留节奏，换上你的内容'), () => {
  const { active, mode } = useCreationWorkspace()
  return { key: active?.id ?? mode }
})
