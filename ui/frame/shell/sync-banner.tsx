import { CircleAlert } from 'lucide-react'
import { useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { useCreationWorkspace } from '#ui/creation/workspace/creation-workspace.tsx'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button } from '#ui/kit/parts/index.ts'
import { businessShellPaths } from './navigation.ts'
import { isGrowth } from './navigation-rules.ts'

const sayFailed = (error: unknown) => toast.error(cleanBridgeError(error, '读取失败，请重试'))

/** Says above the screen when the creation projects couldn't be read or stored. */
export function SyncBanner({ path }: { path: string }) {
  const { syncError, error, reload } = useCreationWorkspace()
  const [reading, setReading] = useState(false)
  async function readAgain() {
    setReading(true)
    await reload().catch(sayFailed)
    setReading(false)
  }
  const text = syncError || error
  if (!text || businessShellPaths.includes(path) || isGrowth(path)) return null
  return (
    <div className="sync-banner" role="alert">
      <CircleAlert className="icon" />
      {text}
      <Button variant="link" className="push" busy={reading} onClick={readAgain}>
        重新读取
      </Button>
    </div>
  )
}
