import { useRef } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { applyCoverDefaults, applyEffectDefaults } from '#ui/creation/model/settings/apply.ts'
import { SegmentedButtons, useWork } from '#ui/creation/pieces/index.ts'
import type { useDefaultSettings } from '#ui/creation/settings/use-default-settings.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { toast } from '#ui/kit/notices/toasts.ts'

type Props = {
  /** The video is being made. The mode is one of its settings: another would let go of the job that was paid for. */
  busy: boolean
  reloadDefaults: ReturnType<typeof useDefaultSettings>['refetch']
  /** While the defaults are on their way, the workflow still holds what was set by hand. */
  onAwaiting(awaiting: boolean): void
}

/** "全自动" takes the account's defaults anew each time; "自定义" goes on from whatever is set. */
export function ModeSwitch({ busy, reloadDefaults, onAwaiting }: Props) {
  const { state, read, update, applyDefaults } = useWorkflow()
  const { isStill } = useWork()
  const newest = useRef(0)

  async function automate() {
    const own = ++newest.current
    applyDefaults({ effectsMode: 'auto' })
    onAwaiting(true)
    const { data, error } = await reloadDefaults()
    // Leaving the screen doesn't take the choice back: "全自动" would stand over the settings of "自定义".
    if (own !== newest.current || read().projectId !== state.projectId || read().effectsMode !== 'auto') return
    onAwaiting(false)
    try {
      if (!data) throw error ?? new Error('默认设置暂不可用')
      applyDefaults({ ...applyEffectDefaults(data), ...(!read().pendingJobs.cover && applyCoverDefaults(data)) })
    } catch (failure) {
      if (isStill()) toast.error(cleanBridgeError(failure, '默认设置加载失败'))
    }
  }
  function customise() {
    newest.current++
    onAwaiting(false)
    update({ effectsMode: 'custom' })
  }
  return (
    <SegmentedButtons
      label="包装方式"
      items={['全自动', '自定义']}
      value={state.effectsMode === 'auto' ? '全自动' : '自定义'}
      disabled={busy}
      onChange={mode => (mode === '全自动' ? void automate() : customise())}
    />
  )
}
