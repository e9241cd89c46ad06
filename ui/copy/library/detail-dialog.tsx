/*
 * Shows one library entry in full and offers it for rewriting, for a new copy, or for use as it
 * stands. `browser` owns the query, the open state and the favourites; this dialog derives from
 * them what may be shown and, more strictly, what may be used. A chosen entry is handed to the
 * caller's callbacks, which do the work.
 */
import type { LibraryIndustry, LibraryItem } from '#common/cloud/answers/discovery.ts'
import { cleanBridgeError } from '#common/failure.ts'
import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  FailedFace,
  Failure,
  LoadingFace,
} from '#ui/kit/parts/index.ts'
import { formatUnixTime, isUsable, originOf, sourceLinkLabel } from './labels.ts'
import { FavoriteButton, LibraryMetrics } from './pieces.tsx'
import type { Browser } from './use-browser.ts'

/** What can be done with a copy of the library. */
export type LibraryUses = {
  busy: boolean
  onGenerate(item: LibraryItem, action: 'rewrite' | 'structured'): void
  /**
   * Optional: without it the button for direct use isn't drawn at all.
   */
  onUseOriginal?(item: LibraryItem): void
}

type Props = LibraryUses & { browser: Browser; industries: readonly LibraryIndustry[] }

/** Everything that the library knows of one copy. */
export function DetailDialog({ browser, industries, busy, onGenerate, onUseOriginal }: Props) {
  const { detail, isOpen, close, favoriteError } = browser
  // A failed refetch can leave earlier data beside its error. Dropping the data makes the failure
  // and its retry show instead of an old entry.
  const item = detail.isError ? undefined : detail.data
  // Narrower than `item`: during a refetch the entry stays readable, but its buttons are off until
  // the fetch is over. The line at the foot of the dialog asks `isUsable` alone, so it doesn't
  // appear merely for being busy or fetching.
  const usable = item && !busy && !detail.isFetching && isUsable(item) ? item : undefined
  // Returns a handler for the given action, which closes the dialog once the entry is handed over.
  // Direct use calls no `close` here, so there closing is up to the caller.
  const generate = (action: 'rewrite' | 'structured') => () => {
    if (usable) onGenerate(usable, action)
    close()
  }
  // `item` is asked before `isFetching`, so a refetch doesn't replace a text being read with the
  // loading face. After an error there is no `item`, and a retry does show it.
  return (
    <Dialog open={isOpen} onOpenChange={close}>
      <DialogContent className="library-detail">
        <DialogHeader>
          <DialogTitle>{item?.title || '文案详情'}</DialogTitle>
          <DialogDescription>{item && originOf(item, industries)}</DialogDescription>
        </DialogHeader>
        <DialogBody>
          {item ? (
            <Detail item={item} />
          ) : detail.isFetching ? (
            <LoadingFace label="正在加载详情..." />
          ) : (
            <FailedFace
              title="这条文案没有打开"
              text={cleanBridgeError(detail.error, '文案详情加载失败，请重试')}
              retryLabel="重试详情"
              onRetry={() => detail.refetch()}
            />
          )}
        </DialogBody>
        {favoriteError && <Failure title="收藏没有保存" cause={favoriteError} />}
        <DialogFooter>
          <div className="note">{item && <FavoriteButton item={item} browser={browser} />}</div>
          <Button variant="ghost" onClick={close}>
            关闭
          </Button>
          {onUseOriginal && (
            <Button variant="outline" disabled={!usable} onClick={() => usable && onUseOriginal(usable)}>
              直接使用
            </Button>
          )}
          <Button variant="secondary" disabled={!usable} onClick={generate('rewrite')}>
            引用仿写
          </Button>
          <Button disabled={!usable} onClick={generate('structured')}>
            引用原创
          </Button>
        </DialogFooter>
        {item && !isUsable(item) && <p className="quiet unusable">可用的转写或整理文案尚未就绪，暂不能引用二创。</p>}
      </DialogContent>
    </Dialog>
  )
}

function Detail({ item }: { item: LibraryItem }) {
  // Supplies the name of the address row and a note on it; the address itself is shown as plain
  // text, not as a link.
  const link = sourceLinkLabel(item.source_url)
  // Rows of name, value and an optional note. The names serve as React keys and must differ, the
  // one from `link.label` included. Any falsy value shows as a dash, so a version of 0 would, too.
  const facts = [
    ['来源 ID', item.source_id],
    [link.label, item.source_url, link.note],
    ['发布时间', formatUnixTime(item.published_at)],
    ['采集时间', formatUnixTime(item.captured_at)],
    ['指标采集时间', formatUnixTime(item.metrics_captured_at)],
    ['版本', item.version],
  ]
  // Rows of name, text and the words for a missing one. Texts are trimmed first: one of blanks
  // only counts as missing and gets the quiet style.
  const texts = [
    ['原始转写', item.transcript, '暂无原始转写'],
    ['整理文案', item.clean_script, '暂无整理文案'],
    ['OCR文字', item.ocr, '暂无OCR文字'],
  ]
  return (
    <>
      <LibraryMetrics item={item} />
      <dl className="facts">
        {facts.map(([name, value, note]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{value || '—'}</dd>
            {note && <dd className="quiet">{note}</dd>}
          </div>
        ))}
      </dl>
      <div className="texts stack">
        {texts.map(([name, words, none]) => (
          <section key={name}>
            <h3>{name}</h3>
            <p className={words?.trim() ? 'spoken-copy' : 'quiet'}>{words?.trim() || none}</p>
          </section>
        ))}
      </div>
    </>
  )
}
