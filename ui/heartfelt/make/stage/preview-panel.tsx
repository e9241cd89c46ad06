import { ArrowRight, Download } from 'lucide-react'
import { useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { useWorkflowStore } from '#ui/creation/workspace/workflow.tsx'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { navigate } from '#ui/kit/navigation.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button } from '#ui/kit/parts/index.ts'
import { usePicked } from '#ui/kit/store.ts'
import type { Make } from '../use-heartfelt-video.ts'
import { Stage, StageBar } from './stage.tsx'

function useSaving() {
  const [saving, setSaving] = useState(false)
  async function save(assetId: string) {
    setSaving(true)
    try {
      const { url, asset } = await cloudApi.media(assetId)
      const suggestedName = 'Morvia走心视频.mp4'
      const { canceled } = await getDesktopBridge().downloadArtifact({ url, artifactId: asset.id, suggestedName })
      if (!canceled) toast.success('视频已保存')
    } catch (error) {
      toast.error(cleanBridgeError(error, '下载失败'))
    }
    setSaving(false)
  }
  return { saving, save }
}

/** What a video is called that has no title yet: its first thought. */
const titleOf = (text: string) => text.split(/[\n。！？]/, 1)[0] || '走心视频'

/** The stage, and the way on with what it shows. */
export function PreviewPanel({ make }: { make: Make }) {
  const { draft, playback, output, finished, busy } = make
  const { update } = useWorkflowStore().operations
  const editing = usePicked(playback.store, state => state.editing)
  const { saving, save } = useSaving()
  const canShowFinished = output !== undefined && finished.url !== undefined
  const showsFinished = canShowFinished && !editing

  async function publish() {
    playback.stop()
    update(state => ({
      ...state,
      copy: draft.text,
      title: state.title || titleOf(draft.text),
      videoStale: false,
    }))
    await navigate({ to: '/cover' })
  }

  return (
    <section className="sheet heartfelt-preview" aria-labelledby="heartfelt-preview">
      <header>
        <h2 id="heartfelt-preview">{showsFinished ? '成片预览' : '制作预览'}</h2>
        <p className="quiet">{output ? '已生成' : '拖动字幕调整位置，拖动手柄缩放'}</p>
      </header>
      <Stage make={make} showsFinished={showsFinished} />
      {draft.asset && <StageBar make={make} canShowFinished={canShowFinished} />}
      <footer>
        <Button
          variant="outline"
          size="lg"
          busy={saving}
          disabled={!output || busy}
          onClick={() => output && void save(output.assetId)}
        >
          <Download className="icon" />
          {saving ? '正在保存…' : '下载视频'}
        </Button>
        <Button size="lg" disabled={!output || busy} onClick={() => void publish()}>
          前往发布
          <ArrowRight className="icon" />
        </Button>
      </footer>
    </section>
  )
}
