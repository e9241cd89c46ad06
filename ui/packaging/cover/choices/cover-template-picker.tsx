/*
 * Shows the covers that pass a text, category and featured filter, in a scrolling grid that
 * renders just a window of rows. Filter, measured size and scroll offset are kept here, and
 * `gridWindow` turns them into the slice of cards to draw. The pick itself belongs to the parent:
 * a click reports a key, and `draft` comes back to mark the card.
 */
import { Sparkles } from 'lucide-react'
import { memo, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { EmptyFace, LoadingFace, NativeSelect, SearchInput } from '#ui/kit/parts/index.ts'
import { CoverChoiceCard } from './choice-card.tsx'
import { type CoverChoice, type CoverFilter, categoriesOf, filterChoices } from './choices.ts'
import { GRID, gridWindow } from './grid.ts'
import './picker.css'

type PickerProps = {
  choices: readonly CoverChoice[]
  /** The key of the choice that is shown as chosen. */
  draft: string
  onSelect(key: string): void
  onRenew(): void
  loading: boolean
}

/** All covers in a grid that can be searched. It builds only the rows in view, so there may be thousands. */
export function CoverTemplatePicker({ choices, draft, onSelect, onRenew, loading }: PickerProps) {
  const [filter, setFilter] = useState<CoverFilter>({ query: '', category: '', featuredOnly: false })
  // Stands until the scroller is measured, which happens before the first paint.
  const [size, setSize] = useState({ width: 760, height: 400 })
  const [offset, setOffset] = useState(0)
  const scroller = useRef<HTMLDivElement>(null)
  const categories = useMemo(() => categoriesOf(choices), [choices])
  const shown = useMemo(() => filterChoices(choices, filter), [choices, filter])

  useLayoutEffect(() => {
    const area = scroller.current
    if (!area) return
    // `clientWidth` includes the padding, so the margin on both sides comes off to leave what the
    // columns share. The minimum of 1 keeps a hidden or very narrow scroller from giving a zero or
    // negative width.
    const measure = () => setSize({ width: Math.max(1, area.clientWidth - 2 * GRID.margin), height: area.clientHeight })
    const observer = new ResizeObserver(measure)
    observer.observe(area)
    measure()
    return () => observer.disconnect()
  }, [])

  // A narrower list can be shorter than the old offset, and the window would then start past its
  // end and draw nothing. The offset is reset here as well because the scroll event arrives later.
  function narrow(change: Partial<CoverFilter>) {
    setFilter({ ...filter, ...change })
    scroller.current?.scrollTo(0, 0)
    setOffset(0)
  }

  // With the initial 760 by 400 there are 6 columns, and a picture is (760 - 50) / 6 - 2 = 116.3
  // wide, so a row takes about 215.1. At offset 1000, `first` is 4 - 1 = 3 and `end` is 7 + 1 = 8,
  // given enough rows: cards 18 to 47 are drawn.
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
              <Card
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
 * `chosen` is a boolean rather than the draft key, so a new pick changes the props of two cards at
 * most and the memo can skip the rest.
 */
type CardProps = Pick<PickerProps, 'onSelect' | 'onRenew'> & { choice: CoverChoice; chosen: boolean }

/** Scrolling draws only the cards that come into view. */
const Card = memo(({ onSelect, ...card }: CardProps) => (
  <CoverChoiceCard {...card} text={card.choice.featured && '精品'} onClick={() => onSelect(card.choice.key)} />
))
