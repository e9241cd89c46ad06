/*
 * Holds the dialog for choosing a cover, from loading the catalogue to drawing its cards.
 * `useCoverChoices` turns catalogue entries into choices, the picker filters them and renders the
 * rows near the view, and a click puts a key into the dialog's draft. Confirming is what writes to
 * the workflow. A picture that fails to load travels the other way, through `onRenew` up to the
 * catalogue's `refresh`.
 */
import { Sparkles } from 'lucide-react'
import { memo, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { markPreviewUrlFailed, useCoverCatalog } from '#ui/creation/media/queries.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import {
  ChoiceDialog,
  EmptyFace,
  FailedFace,
  LoadingFace,
  MediaCard,
  type MediaCardProps,
  NativeSelect,
  SearchInput,
} from '#ui/kit/parts/index.ts'
import { previewResolver, TemplatePreviewImage } from '../template-preview.tsx'
import {
  buildCoverChoices,
  type CoverChoice,
  type CoverFilter,
  categoriesOf,
  currentChoiceKey,
  filterChoices,
  GRID,
  gridWindow,
} from './choices.ts'
import { chooseCover } from './rules.ts'
import './gallery.css'

/** The dialog with all covers. The selection applies when it is confirmed. */
export function CoverTemplateGallery({ open, onOpenChange }: { open: boolean; onOpenChange(open: boolean): void }) {
  const { state, update } = useWorkflow()
  const { choices, loading, error, refresh } = useCoverChoices()
  // Empty until the first opening; no choice has an empty key to match, so nothing can be
  // confirmed by then.
  const [draft, setDraft] = useState('')
  const [wasOpen, setWasOpen] = useState(false)
  // Compared while rendering, so the draft is set before the dialog is painted. `wasOpen` starts
  // as false, so a dialog that is mounted open gets its draft too.
  if (open !== wasOpen) {
    setWasOpen(open)
    // Only now: a default cover that arrives later mustn't replace what is selected here.
    if (open) setDraft(currentChoiceKey(state))
  }
  // Looked up on each render, so a draft whose entry arrives with a later catalogue becomes
  // confirmable then. Until it is found, the note falls back to 封面.
  const choice = choices.find(({ key }) => key === draft)

  return (
    <ChoiceDialog
      open={open}
      title="全部封面模板"
      note={<span className="cut">{`●\u00a0 已选择：${choice?.name ?? '封面'}`}</span>}
      confirmLabel="确认选择"
      confirmDisabled={!choice}
      onConfirm={() => {
        if (choice) update(chooseCover(state, choice))
        onOpenChange(false)
      }}
      onClose={() => onOpenChange(false)}
    >
      {error && choices.length === 0 ? (
        <FailedFace title="封面暂不可用。" text={error} onRetry={refresh} />
      ) : (
        <CoverTemplatePicker choices={choices} draft={draft} loading={loading} onSelect={setDraft} onRenew={refresh} />
      )}
    </ChoiceDialog>
  )
}

type PickerProps = {
  choices: readonly CoverChoice[]
  /** The key of the selected choice. */
  draft: string
  /**
   * Reports a key only; the parent decides when the choice takes effect.
   */
  onSelect(key: string): void
  onRenew(): void
  loading: boolean
}

/** All covers in a searchable, virtualised grid: only the rows in view are rendered. */
function CoverTemplatePicker({ choices, draft, onSelect, onRenew, loading }: PickerProps) {
  // This filter lets everything through. The query is kept as typed and trimmed only for matching,
  // so a query of spaces also matches all names.
  const [filter, setFilter] = useState<CoverFilter>({ query: '', category: '', featuredOnly: false })
  const [size, setSize] = useState({ width: 760, height: 400 })
  const [offset, setOffset] = useState(0)
  const scroller = useRef<HTMLDivElement>(null)
  // Taken from all choices, not from the filtered ones, so the other categories stay on offer
  // after one is selected.
  const categories = useMemo(() => categoriesOf(choices), [choices])
  const shown = useMemo(() => filterChoices(choices, filter), [choices, filter])

  // A layout effect, so the real size replaces the assumed 760 by 400 before the first paint. The
  // observer then follows later changes in size, which can change the number of columns.
  useLayoutEffect(() => {
    const area = scroller.current
    if (!area) return
    // The padding is part of `clientWidth` and is taken off on both sides: 804 leaves 760.
    const measure = () => setSize({ width: Math.max(1, area.clientWidth - 2 * GRID.margin), height: area.clientHeight })
    const observer = new ResizeObserver(measure)
    observer.observe(area)
    measure()
    return () => observer.disconnect()
  }, [])

  // Goes back to the top with every change, since an offset kept from a long list could lie beyond
  // the end of a short one and leave the grid blank. Setting `offset` directly avoids a render
  // with the old value before the scroll event comes.
  function narrow(change: Partial<CoverFilter>) {
    setFilter({ ...filter, ...change })
    scroller.current?.scrollTo(0, 0)
    setOffset(0)
  }

  // For 20 matches in 386 by 440 there are 3 columns and 7 rows; a picture is (386 - 20) / 3 - 2 =
  // 120 wide, and a row is 160 + 2 + 48 + 10 = 220 high. At offset 660, `first` is 3 - 1 = 2 and
  // `end` is 5 + 1 = 6, so cards 6 to 17 are drawn below a padding of 440.
  const { columns, rowHeight, rows, first, end } = gridWindow(shown.length, { ...size, offset })

  return (
    <div className="cover-picker">
      <div className="beside">
        <SearchInput
          aria-label="搜索封面模板"
          placeholder="搜索模板名称"
          value={filter.query}
          onChange={event => narrow({ query: event.target.value })}
        />
        <NativeSelect
          aria-label="模板分类"
          value={filter.category}
          onChange={event => narrow({ category: event.target.value })}
        >
          <option value="">全部分类</option>
          {categories.map(category => (
            <option key={category}>{category}</option>
          ))}
        </NativeSelect>
        <button
          type="button"
          className="choice beside"
          aria-pressed={filter.featuredOnly}
          onClick={() => narrow({ featuredOnly: !filter.featuredOnly })}
        >
          <Sparkles className="icon" aria-hidden="true" />
          精品模板
        </button>
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't be the scroller of a grid */}
      <div
        ref={scroller}
        className="cover-rows"
        role="group"
        aria-label="全部封面模板"
        style={{ paddingInline: GRID.margin, marginInline: -GRID.margin }}
        onScroll={event => setOffset(event.currentTarget.scrollTop)}
      >
        {loading && <LoadingFace label="正在读取模板…" />}
        {!loading && rows === 0 && <EmptyFace title="没有找到符合条件的模板" />}
        {!loading && rows > 0 && (
          <div
            className="built"
            style={{
              height: rows * rowHeight,
              paddingTop: first * rowHeight,
              grid: `auto-flow ${rowHeight - GRID.gap}px / repeat(${columns}, minmax(0, 1fr))`,
              gap: GRID.gap,
            }}
          >
            {shown.slice(first * columns, end * columns).map(choice => (
              <PickerCard
                key={choice.key}
                choice={choice}
                onSelect={onSelect}
                onRenew={onRenew}
                chosen={choice.key === draft}
              />
            ))}
          </div>
        )}
      </div>
      <p className="small quiet" role="status">
        共 {shown.length} 套模板
      </p>
    </div>
  )
}

/**
 * The memo compares these props shallowly, so it helps only while the callbacks and the `choice`
 * objects keep their identity.
 */
type PickerCardProps = Pick<PickerProps, 'onSelect' | 'onRenew'> & { choice: CoverChoice; chosen: boolean }

/** Memoised: scrolling renders only the cards that come into view. */
const PickerCard = memo(({ onSelect, ...card }: PickerCardProps) => (
  <CoverChoiceCard {...card} text={card.choice.featured && '精品'} onClick={() => onSelect(card.choice.key)} />
))

type PreviewProps = { choice: CoverChoice; onRenew(): void; className?: string }

/** The picture of a choice. When it can't be loaded, the catalogue is reloaded for a fresh URL. */
const TemplateChoicePreview = ({ choice, onRenew, className }: PreviewProps) => (
  <TemplatePreviewImage
    // The program caches pictures by their content, so the newest URL costs no second download.
    src={(previewResolver() && choice.refreshSrc) || choice.src}
    sha256={choice.sha256}
    fallback={choice.fallback}
    alt={`${choice.name}预览`}
    className={className}
    onRenew={() => {
      // A choice may have neither a listed nor a shipped picture, and then there is no address to
      // mark. The renewal is asked for either way.
      if (choice.src) markPreviewUrlFailed(choice.src)
      onRenew()
    }}
  />
)

type CardProps = Omit<MediaCardProps, 'picture' | 'title'> & Omit<PreviewProps, 'className'>

/**
 * `rest` is spread first, so the label, title and picture derived from the choice win over
 * anything passed in.
 */
export const CoverChoiceCard = ({ choice, onRenew, ...rest }: CardProps) => (
  <MediaCard
    {...rest}
    aria-label={`选择${choice.name}`}
    title={choice.name}
    picture={<TemplateChoicePreview choice={choice} onRenew={onRenew} className="object-cover" />}
  />
)

/** The cover catalogue, with its entries as choices. */
export function useCoverChoices() {
  const catalog = useCoverCatalog()
  const { items, legacy } = catalog
  // Memoised so that choices stay the same objects until the catalogue's data changes; the
  // picker's own memos build on that. If `legacy` is undefined, the built-in numbered styles take
  // its place.
  return { ...catalog, choices: useMemo(() => buildCoverChoices(items, legacy), [items, legacy]) }
}
