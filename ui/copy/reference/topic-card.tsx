/*
 * Draws one found work as a card with its rank, title, likes and buttons, and its original copy
 * underneath when expanded. The card holds no state of its own: each footer button reports to
 * `onAct`, and the parent answers with new props for expansion, fetching and errors. The calendar
 * button appears only once the card has a copy to pass on.
 */
import { ChevronDown, Heart } from 'lucide-react'
import { memo, useEffect, useRef } from 'react'
import { AddToCalendarButton } from '#ui/companion/index.ts'
import { Button, Failure, Spinner } from '#ui/kit/parts/index.ts'
import { rankOf, titleOf } from '../library/labels.ts'
import { UNCOUNTED } from '../library/likes.ts'
import type { ReferenceTopic } from '../library/topics.ts'
import type { TopicAction } from './screen/generating.ts'

/**
 * The three permissions are separate: `canOpen` is for showing the copy, `canUse` for the three
 * text actions and `canPlan` for the calendar.
 */
type Props = {
  card: ReferenceTopic
  index: number
  isExpanded: boolean
  isFetching: boolean
  error?: string
  canOpen: boolean
  canUse: boolean
  canPlan: boolean
  onAct(card: ReferenceTopic, action?: TopicAction): void
}

/**
 * Each entry holds the action reported to `onAct`, the label and the look of the button. `as
 * const` keeps the actions as literal types instead of plain strings.
 */
const actions = [
  ['original', '直接使用', 'outline'],
  ['rewrite', '仿写', 'secondary'],
  ['structured', '原创', 'outline'],
] as const

/** One work. Its copy opens below the whole row, so that no card moves under the pointer. */
export const TopicCard = memo((props: Props) => {
  // `memo` compares the props by identity, so an `onAct` created anew at each drawing would make
  // every card draw again.
  const { card, index, isExpanded, isFetching, error, canOpen, canUse, canPlan, onAct } = props
  // Two different texts stand for an unknown number. Either one hides the heart and the unit, and
  // `UNCOUNTED` is shown for both.
  const isCounted = card.likes !== UNCOUNTED && card.likes !== '--'
  // `aria-disabled`, so that a pressed button keeps the focus while its copy is fetched.
  const act = (isAllowed: boolean, action?: TopicAction) => ({
    'aria-disabled': !isAllowed,
    // `aria-disabled` doesn't block clicks, so the permission is checked here. A call without an
    // action comes from the button that opens or closes the copy.
    onClick: () => isAllowed && onAct(card, action),
  })
  return (
    <article className="topic-card">
      <div className="sheet">
        <span className="rank">{rankOf(index)}</span>
        <h3 title={card.title}>{titleOf(card)}</h3>
        <p className="likes">
          {isCounted && <Heart className="icon" />}
          {isCounted ? <b>{card.likes}</b> : UNCOUNTED}
          {isCounted && '赞'}
          {isFetching && !isExpanded && !card.sourceCopy && (
            <span className="beside push" role="status">
              <Spinner />
              视频文案提取中
            </span>
          )}
          {card.sourceCopy && (
            <AddToCalendarButton
              title={card.title}
              text={card.sourceCopy}
              sourceRefs={[card.libraryId ? `library:${card.libraryId}` : card.sourceUrl || card.id]}
              disabled={!canPlan}
            />
          )}
        </p>
        <footer className="beside">
          <Button variant="ghost" size="sm" aria-expanded={isExpanded} {...act(canOpen)}>
            {error ? '重新提取原文' : isExpanded ? '收起原文案' : '查看原文案'}
            {!error && <ChevronDown className="icon" />}
          </Button>
          {actions.map(([action, label, variant]) => (
            <Button key={action} variant={variant} size="sm" {...act(canUse, action)}>
              {label}
            </Button>
          ))}
        </footer>
      </div>
      {isExpanded && <OriginalCopy {...props} />}
    </article>
  )
})

function OriginalCopy({ card, error, isFetching }: Props) {
  const sheet = useRef<HTMLElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: it grows when its copy comes
  useEffect(() => void sheet.current?.scrollIntoView({ block: 'nearest', behavior: 'smooth' }), [card.sourceCopy])
  // An error takes precedence over a copy that is already there. A copy of blanks counts as none,
  // and then `isFetching` decides between the waiting text and the note that nothing is available.
  return (
    <section ref={sheet} className="sheet original-copy">
      <header>
        <h4>ORIGINAL COPY</h4>
        <p>{card.title}</p>
      </header>
      {error ? (
        <Failure title="原文案没有取到" cause={error} />
      ) : card.sourceCopy.trim() ? (
        <p className="spoken-copy">{card.sourceCopy}</p>
      ) : (
        <p className="beside quiet" role="status">
          {isFetching && <Spinner />}
          {isFetching ? '视频文案提取中' : '该作品暂无可使用的原文案'}
        </p>
      )}
    </section>
  )
}
