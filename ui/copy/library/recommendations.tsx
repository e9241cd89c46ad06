/*
 * Shows the newest copies of the preferred industry, or the industries as doors into a search,
 * together with the dialogs for setting the preference and for reusing a copy. The section takes
 * its queries and preference from `model`. Clicking a copy only reports it through `onReplicate`;
 * `ReplicateDialog` then gets it as `item` and fetches the detail itself, so the text and the
 * usability come from that answer and not from the list.
 */
import { ArrowRight, Settings2, Sparkles } from 'lucide-react'
import { useState } from 'react'
import type { LibraryIndustry, LibraryItem } from '#common/cloud/answers/discovery.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { AddToCalendarButton } from '#ui/companion/index.ts'
import {
  Button,
  ChoiceDialog,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  EmptyFace,
  FailedFace,
  Failure,
  LoadingFace,
  MediaCard,
  MediaGrid,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import { isUsable, rankOf, scriptOf, titleOf } from './labels.ts'
import { ContextNotice, IndustryPicture } from './pieces.tsx'
import { type IndustryPreference, useLibraryDetail } from './queries.ts'

type Props = {
  /**
   * Comes from `useIndustryPreference`, which holds both queries used here, so a retry goes to
   * `categories` or `latest` separately.
   */
  model: IndustryPreference
  busy: boolean
  /**
   * Gets the name of the industry, not its id.
   */
  onSearchIndustry(name: string): void
  onOpenLibrary(): void
  onReplicate(item: LibraryItem): void
  onSettings(): void
}

/** The newest copies of the user's own industry, or the industries to begin with. */
export function IndustryRecommendations(props: Props) {
  const { model, busy, onOpenLibrary, onSettings } = props
  // Asks for the id, not for `preferredIndustry`: that one is also missing while the industries
  // load or when the stored id is no longer among them. The heading then falls back to a general
  // name.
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

/**
 * The order of the checks matters. A missing `preferredIndustry` means something only once the
 * industries have arrived; checked earlier, a stored preference would look unavailable during each
 * first load.
 */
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
  // An id is stored, but the loaded list doesn't have it. The user is asked to choose again rather
  // than being shown the doors, which are for those without a preference.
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

/**
 * Rendered only for a known preferred industry, so the query for `latest` is enabled by then.
 * Another preference changes its key, which leads through the loading face again unless that
 * answer is cached.
 */
function Latest({ model: { latest }, busy, onReplicate }: Props) {
  if (latest.isLoading) return <LoadingFace label="正在加载最新文案..." />
  if (latest.isError)
    return <FailedFace title="最新文案加载失败，请重试" retryLabel="重试文案" onRetry={() => latest.refetch()} />
  // Covers both an absent answer and an empty list. Below, at most ten copies are shown, ranked
  // from 01 to 10.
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

type PreferenceProps = {
  open: boolean
  onOpenChange(open: boolean): void
  industries: readonly LibraryIndustry[]
  /** The stored preference. */
  industryId: string | null
  loading: boolean
  error: boolean
  onRetry(): void
  /** Returns whether the choice was saved. */
  onSave(id: string | null): boolean
}

/**
 * Nothing is stored while the user clicks about: the choice lives in a draft until it is
 * confirmed, and closing drops it.
 */
export function IndustryPreferenceDialog(props: PreferenceProps) {
  const { open, onOpenChange, industries, industryId, loading, error, onRetry, onSave } = props
  // The draft as it should be for the current props: the stored industry chosen and no failure.
  // `open` and `stored` are kept in it for the comparison below.
  const fresh = { open, stored: industryId, choice: industryId, failed: false }
  const [draft, setDraft] = useState(fresh)
  // Starts over when the dialog opens or closes or the stored preference changes. The new draft
  // matches the props, so the next render doesn't set it again.
  if (draft.open !== open || draft.stored !== industryId) setDraft(fresh)
  const { choice, failed } = draft
  const choose = (id: string | null) => () => setDraft({ ...fresh, choice: id })
  // An id can be confirmed only if it is in the list, so a stored one that has disappeared blocks
  // saving until another is picked. A null choice, for no preference, needs no such match.
  return (
    <ChoiceDialog
      open={open}
      className="industry-preference"
      title="设置我的行业"
      text="以后一进来，就能看到这个行业的最新爆款文案。"
      failure={failed && <Failure title="保存行业失败，请重试" />}
      confirmLabel="保存行业"
      confirmDisabled={loading || error || (choice !== null && !industries.some(({ id }) => id === choice))}
      onConfirm={() => (onSave(choice) ? onOpenChange(false) : setDraft({ ...draft, failed: true }))}
      onClose={() => onOpenChange(false)}
    >
      {loading ? (
        <LoadingFace label="正在加载行业..." />
      ) : error ? (
        <FailedFace title="行业加载失败" onRetry={onRetry} />
      ) : (
        <div className="stack">
          <MediaGrid label="行业" least={200}>
            {industries.map(({ id, name }) => (
              <MediaCard
                key={id}
                picture={<IndustryPicture name={name} />}
                ratio="20 / 11"
                title={name}
                chosen={id === choice}
                onClick={choose(id)}
              />
            ))}
          </MediaGrid>
          <button type="button" className="choice" aria-pressed={choice === null} onClick={choose(null)}>
            暂不设置行业，显示全部行业
          </button>
        </div>
      )}
    </ChoiceDialog>
  )
}

type ReplicateProps = {
  /**
   * Null closes the dialog and also stops the detail query from fetching.
   */
  item: LibraryItem | null
  busy: boolean
  onClose(): void
  onGenerate(item: LibraryItem): void
  onUseOriginal?(item: LibraryItem): void
}

/** One recommended copy, to be read, and then rewritten or used as it is. */
export function ReplicateDialog({ item, busy, onClose, onGenerate, onUseOriginal }: ReplicateProps) {
  const shown = useLastShown(item)
  // The query depends on `item` for being enabled but on `shown` for its id, and it tries once
  // more before it reports an error.
  const { data, error, isError, isFetching, refetch } = useLibraryDetail(shown?.id, {
    open: item !== null,
    retry: 1,
  }).query
  // An older answer doesn't count after a failed refetch; the body then offers the retry.
  const loaded = isError ? undefined : data
  // Needs a finished fetch and a usable text, and no other work under way. Otherwise it is
  // undefined, which disables the buttons for reusing the copy.
  const usable = loaded && !busy && !isFetching && isUsable(loaded) ? loaded : undefined
  // Has three outcomes that the body tells apart: undefined when nothing is loaded, an empty
  // string when the copy has no text yet, and otherwise the text to read.
  const script = loaded && scriptOf(loaded).trim()
  return (
    <Dialog open={item !== null} onOpenChange={onClose}>
      <DialogContent className="copy-dialog replicate-dialog">
        <DialogHeader>
          <DialogTitle>复刻爆款文案</DialogTitle>
          <DialogDescription>{loaded?.title || shown?.title}</DialogDescription>
        </DialogHeader>
        <DialogBody>
          {script ? (
            <p className="spoken-copy">{script}</p>
          ) : loaded ? (
            <EmptyFace title="该文案的正文尚未就绪，暂不能复刻" />
          ) : isFetching ? (
            <LoadingFace label="正在加载原文案..." />
          ) : (
            <FailedFace
              title="这条文案没有打开"
              text={cleanBridgeError(error, '原文案加载失败，请重试')}
              retryLabel="重试原文案"
              onRetry={() => refetch()}
            />
          )}
        </DialogBody>
        <ContextNotice disabled={busy} />
        <DialogFooter>
          {loaded && (
            <div className="note">
              <AddToCalendarButton
                key={loaded.id}
                title={loaded.title}
                text={scriptOf(loaded)}
                sourceRefs={[`library:${loaded.id}`]}
                disabled={busy || isFetching}
              />
            </div>
          )}
          <Button variant="ghost" onClick={onClose}>
            取消
          </Button>
          {onUseOriginal && (
            <Button variant="outline" disabled={!usable} onClick={() => usable && onUseOriginal(usable)}>
              直接使用
            </Button>
          )}
          <Button disabled={!usable} onClick={() => usable && onGenerate(usable)}>
            <Sparkles className="icon" />
            开始复刻
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
