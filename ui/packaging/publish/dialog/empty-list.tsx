import { Spinner } from '#ui/kit/parts/index.ts'
import type { PublishSnapshot } from '../rules/state.ts'

/** In place of a list without rows. It says `children` only where the cloud has said so. */
export function EmptyList({ state: { listed, busy }, children }: { state: PublishSnapshot; children: string }) {
  if (listed || !busy) return <p className="quiet">{listed ? children : '尚未读取，请点击“刷新结果”。'}</p>
  return (
    <p className="beside quiet" role="status">
      <Spinner />
      正在加载
    </p>
  )
}
