/*
 * Shows two score reports next to each other with the change between them, then one row per
 * dimension. The rows follow `before` alone; `after` only adds a second bar, matched by the
 * dimension's name. Either report may be null: its score becomes a dash, and without dimensions in
 * `before` the lower part is left out.
 */
import type { ExpressionReport } from '#common/articles/tasks.ts'
import { scoreChange, scoreRating } from './scores.ts'

type ScoresProps = { before: ExpressionReport | null; after: ExpressionReport | null }

/** Both scores and what they consist of; where there is a rewrite, each bar shows how far it has come down. */
export function Scores({ before, after }: ScoresProps) {
  return (
    <section className="sheet scores" aria-label="表达评分">
      <div className="compared">
        <p>
          <span className="small quiet">改写前表达评分</span>
          <b>{before?.score ?? '—'}</b>
        </p>
        <p className="change">{scoreChange(before?.score, after?.score)}</p>
        <p>
          <span className="small quiet">改写后表达评分</span>
          <b>{after?.score ?? '—'}</b>
          {after && <span className="badge done">{scoreRating(after.score)}</span>}
        </p>
      </div>
      {before && before.dimensions.length > 0 && (
        <div className="dimensions">
          <ul>
            {before.dimensions.map(({ name, score, evidence }) => (
              <li key={name}>
                {/* All four in sight: a press shows the whole of a long reason. */}
                <details>
                  <summary>
                    <b>{name}</b>
                    <Bar before={score} after={after?.dimensions.find(each => each.name === name)?.score} />
                    <span>{score}/25</span>
                    <span className="small quiet evidence" title={evidence}>
                      {evidence}
                    </span>
                  </summary>
                </details>
              </li>
            ))}
          </ul>
          <p className="small">{before.summary}</p>
        </div>
      )}
    </section>
  )
}

/**
 * Takes a dimension's score from 0 to 25, not the total: 20 becomes a width of 80%.
 */
const share = (score: number) => `${(score / 25) * 100}%`

/**
 * `after` is undefined without a second report or a dimension of the same name. The test is
 * against undefined because a score of 0 is a valid result.
 */
const Bar = ({ before, after }: { before: number; after: number | undefined }) => (
  <span className="bar" aria-hidden="true">
    <i style={{ width: share(before) }} />
    {after !== undefined && <i className="after" style={{ width: share(after) }} />}
  </span>
)
