/*
 * Renders the insights of a stored diagnosis as a ranked list, where each entry has a button that
 * opens the calendar view for it. The diagnosis id and the insight's position travel in the search
 * parameters, so a position must go on meaning the same insight in the stored list.
 */
import { ChevronDown } from 'lucide-react'
import type { DiagnosisSnapshot } from '#common/companion/state.ts'
import { navigate } from '#ui/kit/navigation.ts'
import { Button } from '#ui/kit/parts/index.ts'
import type { DiagnosisInsight } from './data/analysis.ts'

/** Only an analysis that was read and checked is ever stored. */
const insightsOf = ({ insights }: DiagnosisSnapshot) => insights as DiagnosisInsight[]

/** Opens the planner with what the mentor would try next. */
const planTopics = (diagnosis: DiagnosisSnapshot, insight: number) =>
  void navigate({
    to: '/ip-companion/$view',
    params: { view: 'calendar' },
    search: { diagnosis: diagnosis.id, insight },
  })

/**
 * One index serves two ends: the first insight goes to the planner as 0 and is shown as rank 1,
 * printed "01".
 */
export const Insights = ({ diagnosis }: { diagnosis: DiagnosisSnapshot }) => (
  <ol className="insights">
    {insightsOf(diagnosis).map((insight, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: an analysis is replaced as a whole
      <li key={index} className="sheet">
        <Insight insight={insight} rank={index + 1} onPlan={() => planTopics(diagnosis, index)} />
      </li>
    ))}
  </ol>
)

type InsightProps = { insight: DiagnosisInsight; rank: number; onPlan(): void }

function Insight({ insight, rank, onPlan }: InsightProps) {
  const { title, evidence, facts, hypothesis, strategy, principle, knowledge } = insight
  // Without facts, the evidence takes the first row under a label that marks it as still to be
  // checked, so that it does not pass for data. Two facts "a" and "b" give one row, "a；b". The
  // names are also the React keys below and must stay distinct.
  const parts = [
    facts.length ? ['数据事实', facts.map(({ text }) => text).join('；')] : ['待核对解读', evidence],
    ['待验证原因', hypothesis],
    ['内容策略', strategy],
  ] as const
  return (
    <>
      <h3>
        <span className="small quiet">{String(rank).padStart(2, '0')}</span>
        {title}
      </h3>
      <dl>
        {parts.map(([name, text]) => (
          <div key={name}>
            <dt className="small quiet">{name}</dt>
            <dd>{text}</dd>
          </div>
        ))}
      </dl>
      {knowledge ? (
        <details className="more">
          <summary>
            导师知识依据 · {knowledge.title}
            <ChevronDown className="icon" />
          </summary>
          <p>{principle}</p>
          <blockquote className="quiet">{knowledge.content}</blockquote>
        </details>
      ) : (
        <p className="small quiet">本项未取得可核对的知识片段，策略需结合实际测试。</p>
      )}
      <Button variant="secondary" size="sm" onClick={onPlan}>
        生成 10 条改进选题
      </Button>
    </>
  )
}
