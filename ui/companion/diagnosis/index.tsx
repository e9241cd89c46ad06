/*
 * Shows one diagnosis for the chosen platform, or an invitation to connect an account while there
 * is none. Diagnoses come from the stored companion state, the chosen platform from the panel's
 * own store.
 */
import { useEffect } from 'react'
import { EmptyFace, FailedFace } from '#ui/kit/parts/index.ts'
import { useCompanion, useCompanionPage } from '../page/context.ts'
import { ConnectBar } from './connect-bar.tsx'
import { lastOf } from './diagnosis.ts'
import { DiagnosisView } from './diagnosis-view.tsx'
import { useDiagnosis } from './use-diagnosis.ts'
import './diagnosis.css'

/** "账号诊断". */
export function DiagnosisTab() {
  const { diagnosis, load } = useCompanionPage()
  const isUnread = useCompanion(state => state.unread)
  const platform = useDiagnosis(state => state.platform)
  const shown = useCompanion(({ companion }) => lastOf(companion.diagnoses, platform))
  // What show() returns becomes the effect's cleanup. The effect stands before the early return
  // because hooks must run in the same order on each render.
  useEffect(() => diagnosis.show(), [diagnosis])
  // What is captured now could not be kept, and earlier diagnoses would look lost.
  if (isUnread)
    return (
      <FailedFace
        title="账号诊断没有打开"
        text="已有的诊断暂时读取不到，重试成功后会回到这里。"
        onRetry={() => void load()}
      />
    )
  return (
    <>
      <ConnectBar isFirst={!shown} />
      {shown ? (
        <DiagnosisView diagnosis={shown} />
      ) : (
        <EmptyFace title="了解账号，再决定下一条内容" text="连接公开账号，读取真实作品和可得指标。" />
      )}
    </>
  )
}
