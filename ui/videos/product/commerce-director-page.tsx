/*
 * Opens the script stage for the active project once the workspace has loaded, or an empty notice
 * if its mode is no commerce mode.
 */
import { isCommerceMode } from '#common/creation/modes.ts'
import { useWorkspaceStore, useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { EmptyFace } from '#ui/kit/parts/index.ts'
import { usePicked } from '#ui/kit/store.ts'
import { CommerceComposer } from './commerce-composer.tsx'

/** "AI导演脚本" of the product or store video that is open. */
export function CommerceDirectorPage() {
  const loading = useWorkspaceValue('loading')
  const mode = useWorkspaceValue('mode')
  // As the key, the id remounts the composer for another project, so its effects on opening run
  // again.
  const projectId = usePicked(useWorkspaceStore().store, ({ active }) => active?.id)
  if (loading) return <p className="quiet">正在读取导演脚本…</p>
  if (isCommerceMode(mode)) return <CommerceComposer key={projectId} stage={2} />
  return <EmptyFace title="请先选择商品视频或探店引流项目并添加素材。" />
}
