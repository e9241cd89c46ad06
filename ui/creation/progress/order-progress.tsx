import { Button } from '#ui/kit/parts/index.ts'
import { useStore } from '#ui/kit/store.ts'
import type { CloudGeneration } from '../orders/generation-context.ts'
import { checkableKinds } from '../orders/ledger.ts'
import { ProgressOverlay } from '../orders/overlays.tsx'
import { shownProgress } from '../orders/shown-progress.ts'
import { goesOnWith, isOvertaken } from '../whole-videos/quick-video.ts'
import { useQuickVideo } from '../whole-videos/use-quick-video.ts'
import { useWorkflow } from '../workspace/workflow.tsx'
import '../orders/orders.css'

const names = { avatar: '口播', effects: '包装', cover: '封面' }

/** Over every screen: how far the present order is, or else which earlier ones have an end that nobody knows yet. */
export function OrderProgress({ generation }: { generation: CloudGeneration }) {
  const { state } = useWorkflow()
  const view = useStore(generation.store)
  const { waiting, start } = useQuickVideo()
  const shown = shownProgress(view, state)
  if (shown) return <ProgressOverlay shown={shown} />

  const open = view.quick.busy ? [] : checkableKinds.filter(kind => generation.hasPendingOriginal(kind, state))
  // The step's own button, on whose screen the run has stopped, would pay for that step again.
  const canGoOn = waiting && goesOnWith(waiting, waiting.input.effectsMode, state) && !isOvertaken(waiting, state)
  if (open.length === 0 && !canGoOn) return null
  return (
    <div className="toast pending-orders" role="status">
      生成结果待确认，请先核对原任务。
      {open.map(kind => (
        <Button key={kind} size="sm" variant="secondary" onClick={() => generation.generate(kind)}>
          {names[kind]} · 查询本次结果
        </Button>
      ))}
      {canGoOn && (
        <Button size="sm" variant="secondary" onClick={() => start(waiting.input.effectsMode)}>
          一键成片 · 查询本次结果
        </Button>
      )}
    </div>
  )
}
