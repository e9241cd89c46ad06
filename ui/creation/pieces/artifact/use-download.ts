/*
 * Gives a component a download action and a flag for its button. The action gets an address from
 * the cloud, hands it to the desktop bridge and tells the outcome in a toast.
 */
import { useRef, useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { cloudApi } from '../../cloud/cloud-api.ts'
import type { WorkflowArtifact } from '../../model/workflow/state.ts'
import { downloadFileName } from '../../model/works/works.ts'
import { useCreationWorkspace } from '../../workspace/creation-workspace.tsx'

/** Saves a result where the user wants it, under `name` or that of its project; one at a time. */
export function useDownload() {
  const { active } = useCreationWorkspace()
  // Blocks a second click at once; the state beside it changes only with the next render.
  const running = useRef(false)
  const [downloading, setDownloading] = useState(false)

  async function download(artifact: WorkflowArtifact, name?: string) {
    if (running.current) return
    running.current = true
    setDownloading(true)
    try {
      const { url } = await cloudApi.media(artifact.id)
      const suggestedName = name ?? downloadFileName(artifact, active?.name ?? '')
      // The suggested name is marked as such only if the caller gave none.
      const wanted = { url, artifactId: artifact.id, suggestedName, useSuggestedName: name === undefined }
      const { canceled } = await getDesktopBridge().downloadArtifact(wanted)
      toast.info(canceled ? '已取消下载' : '下载已开始')
    } catch (error) {
      toast.error(cleanBridgeError(error, '下载失败'))
    }
    // Reached after a failure too, as the catch does not rethrow.
    running.current = false
    setDownloading(false)
  }
  return { downloading, download }
}
