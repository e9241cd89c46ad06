import { ArrowRight, Settings2 } from 'lucide-react'
import type { LibraryItem } from '#common/cloud/answers/discovery.ts'
import { Button, EmptyFace, FailedFace, LoadingFace } from '#ui/kit/parts/index.ts'
import { rankOf, titleOf } from './labels.ts'
import { IndustryPicture } from './pieces.tsx'
import type { IndustryPreference } from './queries.ts'

type Props = {
  model: IndustryPreference
  busy: boolean
  onSearchIndustry(name: string): void
  onOpenLibrary(): void
  onReplicate(item: LibraryItem): void
  onSettings(): void
}

/** The newest copies of the user's own industry, or the industries to begin with. */
export function IndustryRecommendations(props: Props) {
  const { model, busy, onOpenLibrary, onSettings } = props
  const hasPreference = model.preferredIndustryId !== null
  return (
    <section className="industry-recommendations">
      <header className="beside">
        <h2>{hasPreference ? `${model.preferredIndustry?.name ?? '我的行业'} · 最新爆款文案` : '看看同行在说什么'}</h2>
        <Button variant="ghost" size="sm" className="push" disabled={busy} onClick={onSettings}>
          <Settings2 className="icon" />
          {hasPreference ? '更改行业' : '设置我的行业'}
        </Button>
      </header>
      <Recommended {...props} />
      <Button variant="ghost" disabled={busy} onClick={onOpenLibrary}>
        更多爆款文案
        <ArrowRight className="icon" />
      </Button>
    </section>
  )
}

function Recommended(props: Props) {
  const { categories, industries, preferredIndustryId, preferredIndustry } = props.model
  if (categories.isLoading) return <LoadingFace label="正在加载行业..." />
  if (categories.isError) return <FailedFace title="行业加载失败，请重试" onRetry={() => categories.refetch()} />
  if (preferredIndustry)
    return (
      <div className="sheet latest-copies">
        <div>
          <IndustryPicture name={preferredIndustry.name} />
        </div>
        <Latest {...props} />
      </div>
    )
  if (preferredIndustryId !== null) return <EmptyFace title="当前行业暂不可用，请重新设置行业" />
  if (industries.length === 0) return <EmptyFace title="暂无可选行业" />
  return (
    <div className="industry-doors">
      {industries.map(({ id, name }) => (
        <button
          key={id}
          type="button"
          className="sheet"
          disabled={props.busy}
          onClick={() => props.onSearchIndustry(name)}
        >
          <IndustryPicture name={name} />
          <b className="cut">{name}</b>
          <ArrowRight className="icon" />
        </button>
      ))}
    </div>
  )
}

function Latest({ model: { latest }, busy, onReplicate }: Props) {
  if (latest.isLoading) return <LoadingFace label="正在加载最新文案..." />
  if (latest.isError)
    return <FailedFace title="最新文案加载失败，请重试" retryLabel="重试文案" onRetry={() => latest.refetch()} />
  if (!latest.data?.items.length) return <EmptyFace title="该行业暂时没有已发布的爆款文案" />
  return (
    <ol>
      {latest.data.items.slice(0, 10).map((item, index) => (
        <li key={item.id}>
          <button type="button" className="row" title={item.title} disabled={busy} onClick={() => onReplicate(item)}>
            <b>{rankOf(index)}</b>
            <span className="cut">{titleOf(item)}</span>
            <ArrowRight className="icon push" />
          </button>
        </li>
      ))}
    </ol>
  )
}
