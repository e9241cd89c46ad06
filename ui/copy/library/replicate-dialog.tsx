/*
 * Shows one library copy in a dialog, with its full script fetched by id, and hands the loaded
 * copy to the caller for rewriting or direct use. The item passed in decides whether the dialog is
 * open and supplies a title until the detail arrives. Everything that acts on the copy uses the
 * fetched detail, not that item.
 */
import { Sparkles } from 'lucide-react'
import type { LibraryItem } from '#common/cloud/answers/discovery.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { AddToCalendarButton } from '#ui/companion/index.ts'
import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  EmptyFace,
  FailedFace,
  LoadingFace,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import { isUsable, scriptOf } from './labels.ts'
import { ContextNotice } from './pieces.tsx'
import { useLibraryDetail } from './queries.ts'

/**
 * A null item closes the dialog. While busy is set, both ways of using the copy are locked, but
 * cancelling still works. Without onUseOriginal its button is left out altogether.
 */
type Props = {
  item: LibraryItem | null
  busy: boolean
  onClose(): void
  onGenerate(item: LibraryItem): void
  onUseOriginal?(item: LibraryItem): void
}

/** One recommended copy, to be read and then rewritten or taken as it is. */
export function ReplicateDialog({ item, busy, onClose, onGenerate, onUseOriginal }: Props) {
  // The contents read this value while the open state reads item, so a null item can close the
  // dialog without the contents depending on it.
  const shown = useLastShown(item)
  const { data, error, isError, isFetching, refetch } = useLibraryDetail(shown?.id, {
    open: item !== null,
    retry: 1,
  }).query
  // A query can hold older data after a failed refetch. Dropping it here makes the failure face
  // appear instead of a stale script.
  const loaded = isError ? undefined : data
  // Undefined locks both action buttons. Their handlers test it again, so the callbacks receive a
  // loaded copy and not the list's item.
  const usable = loaded && !busy && !isFetching && isUsable(loaded) ? loaded : undefined
  // A script of blanks alone trims to an empty string and falls through to the "not ready" face
  // below.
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
