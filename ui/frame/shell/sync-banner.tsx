import { useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { holdsWorkOfItsOwn } from '#ui/creation/model/projects/routes.ts'
import { useShellBusy } from '#ui/creation/orders/creation-busy.ts'
import { useCreationWorkspace } from '#ui/creation/workspace/creation-workspace.tsx'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, FailedFace, Failure } from '#ui/kit/parts/index.ts'
import { businessShellPaths } from './navigation.ts'
import { isGrowth } from './navigation-rules.ts'

const sayFailed = (error: unknown) => toast.error(cleanBridgeError(error, '读取失败，请重试'))

/** Says above the screen when the creation projects couldn't be read or stored; in its place when it needs one of them. */
export function SyncBanner({ path, isWhole }: { path: string; isWhole: boolean }) {
  const { syncError, error, reload } = useCreationWorkspace()
  // Reading again mounts the screen anew, which would then never see the text that it is waiting for.
  const shellBusy = useShellBusy()
  const [reading, setReading] = useState(false)
  async function readAgain() {
    setReading(true)
    await reload().catch(sayFailed)
    setReading(false)
  }
  if (isWhole)
    return <FailedFace title="项目未能读取" text={error} retryLabel="重新读取" onRetry={() => void readAgain()} />
  const text = syncError || error
  if (!text || businessShellPaths.includes(path) || isGrowth(path) || holdsWorkOfItsOwn(path)) return null
  return (
    <Failure
      className="sync-banner"
      title={syncError ? '项目未能保存' : '项目未能读取'}
      cause={text}
      action={
        <Button variant="link" busy={reading} disabled={shellBusy} onClick={readAgain}>
          重新读取
        </Button>
      }
    />
  )
}
