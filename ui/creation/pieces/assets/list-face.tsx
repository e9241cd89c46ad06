import { ModeDrawing } from '#ui/kit/drawings/index.ts'
import { EmptyFace, FailedFace, LoadingFace } from '#ui/kit/parts/index.ts'

type ListFaceProps = {
  list: { assets: readonly unknown[]; loading: boolean; error: string; refresh(): unknown }
  /** What is said when there are no avatars, and when the search fits none of them. */
  none: string
  noMatch: string
}

/** In place of a manager's list that shows nothing. */
export function ListFace({ list: { assets, loading, error, refresh }, none, noMatch }: ListFaceProps) {
  if (error) return <FailedFace title="暂时无法读取形象" text={error} onRetry={() => void refresh()} />
  if (loading) return <LoadingFace />
  return assets.length > 0 ? (
    <EmptyFace title={noMatch} />
  ) : (
    <EmptyFace drawing={<ModeDrawing name="avatar" />} title={none} />
  )
}
