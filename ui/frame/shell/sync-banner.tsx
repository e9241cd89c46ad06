import { CircleAlert } from 'lucide-react'
import { messageOf, withoutTransportPrefix } from '#common/failure.ts'
import { useCreationWorkspace } from '#ui/creation/workspace/creation-workspace.tsx'
import { toast } from '../notices/toasts.ts'
import { Button } from '../parts/index.ts'
import { businessShellPaths } from './navigation.ts'
import { isGrowth } from './navigation-rules.ts'

const sayFailed = (error: unknown) => toast.error(withoutTransportPrefix(messageOf(error)) || '读取失败，请重试')

/** Says above the screen when the creation projects couldn't be read or stored. */
export function SyncBanner({ path }: { path: string }) {
  const { syncError, error, reload } = useCreationWorkspace()
  const text = syncError || error
  if (!text || businessShellPaths.includes(path) || isGrowth(path)) return null
  return (
    <div className="sync-banner" role="alert">
      <CircleAlert className="icon" />
      {text}
      <Button variant="link" className="push" onClick={() => reload().catch(sayFailed)}>
        重新读取
      </Button>
    </div>
  )
}
