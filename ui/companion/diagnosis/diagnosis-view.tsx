/*
 * Shows one captured account with its figures, charts, works and the mentor's advice.
 * `DiagnosisView` computes the metrics once and passes them down, so that header, figures and
 * charts speak of the same sample. Data and advice may come from different captures: charts and
 * works use the given diagnosis, while insights and action items use the one that `advisedOf`
 * picks. Tabs, ticks and running requests are held in the shared diagnosis state, and the buttons
 * start their work through the page's diagnosis object.
 */
import { ChevronDown } from 'lucide-react'
import { useMemo } from 'react'
import type { DiagnosisSnapshot } from '#common/companion/state.ts'
import { formatLocalDateTime } from '#ui/kit/dates.ts'
import { navigate } from '#ui/kit/navigation.ts'
import { Button, Checkbox, EmptyFace, Progress, Tab, TabList, Table, TabPanel, Tabs } from '#ui/kit/parts/index.ts'
import {
  type DiagnosisMetrics,
  diagnosisMetrics,
  formatCount,
  formatDay,
  MOST_WORKS,
  metricOf,
  worksOf,
} from '../account-data.ts'
import { GiveUpButton } from '../give-up-button.tsx'
import type { DiagnosisInsight } from '../mentor-client/analysis.ts'
import { useCompanion, useCompanionPage, useDiagnosis } from '../page/context.ts'
import { advisedOf } from '../page/diagnosis.ts'
import { Charts } from './charts.tsx'

type Props = { diagnosis: DiagnosisSnapshot }
type MeasuredProps = Props & { metrics: DiagnosisMetrics }

/** One captured account: its figures, its works and the mentor's analysis. */
export function DiagnosisView({ diagnosis }: Props) {
  const page = useCompanionPage().diagnosis
  const tab = useDiagnosis(state => state.tab)
  // Keyed on the snapshot's identity, so switching tabs doesn't compute it again. A snapshot must
  // therefore be replaced, never changed in place, or the metrics would go stale.
  const metrics = useMemo(() => diagnosisMetrics(diagnosis), [diagnosis])
  const advised = useCompanion(({ companion }) => advisedOf(companion.diagnoses, diagnosis))
  // Compares by identity. If the advice belongs to another capture, both advice tabs name its
  // date; otherwise this is false, which React renders as nothing.
  const earlier = advised !== diagnosis && (
    <p className="quiet">以下是导师对 {formatLocalDateTime(advised.capturedAt)} 那次采集的分析，重新诊断后更新。</p>
  )
  // Anything but an array counts as no warnings, and entries become text so that they can be
  // joined.
  const warnings = Array.isArray(diagnosis.warnings) ? diagnosis.warnings.map(String) : []
  return (
    <section className="diagnosis" aria-label="账号诊断">
      <Head diagnosis={diagnosis} metrics={metrics} />
      <Figures diagnosis={diagnosis} metrics={metrics} />
      <Tabs value={tab} onValueChange={value => page.set({ tab: value as typeof tab })}>
        <TabList aria-label="诊断内容">
          <Tab value="analysis">数据与洞察</Tab>
          <Tab value="works">已发布作品</Tab>
          <Tab value="actions">行动建议</Tab>
        </TabList>
        <TabPanel value="analysis">
          <Charts diagnosis={diagnosis} metrics={metrics} />
          {earlier}
          <Insights diagnosis={advised} />
        </TabPanel>
        <TabPanel value="works">
          <WorksTable diagnosis={diagnosis} />
        </TabPanel>
        <TabPanel value="actions">
          {earlier}
          <ActionItems diagnosis={advised} />
        </TabPanel>
      </Tabs>
      <footer className="small quiet">
        来源 {String(diagnosis.source ?? '—')} · 公开数据样本 · “—”代表未获取，不代表 0。{warnings.join('；')}
      </footer>
    </section>
  )
}

/**
 * Names the account and the sample, and runs the analysis. Its button has three roles: it starts
 * an analysis, shows that one is running, or asks again for one whose result hasn't arrived.
 */
function Head({ diagnosis, metrics: { sample, period } }: MeasuredProps) {
  const page = useCompanionPage().diagnosis
  const busy = useDiagnosis(state => state.busy)
  // Not the same as `busy`: an analysis can be open while nothing runs. Only then is giving it up
  // offered.
  const isPending = useDiagnosis(state => state.analysis !== null)
  const { account, capturedAt, insights } = diagnosis
  // `||` instead of `??`, so that an empty name also falls back to what the user entered, and then
  // to the id.
  const name = String(account.name || account.input || account.id)
  // A running capture disables the button as well, but only an analysis shows the progress.
  const isAnalysing = busy === 'analysis'
  return (
    <header className="diagnosis-head">
      <div>
        <h2 className="cut" title={name}>
          {name}
        </h2>
        <p className="small quiet">
          {formatLocalDateTime(capturedAt)} · 本次 {sample} 条作品
          {period && ` · 发布区间 ${formatDay(period.from)} — ${formatDay(period.to)}`}
        </p>
      </div>
      {isPending && !busy && (
        <GiveUpButton
          text="导师的分析可能已经完成。放弃后不能再取回，重新分析会另外计费。"
          onGiveUp={() => void page.giveUpAnalysis()}
        />
      )}
      <Button
        variant={insights.length && !isPending ? 'secondary' : 'default'}
        busy={isAnalysing}
        disabled={busy !== null}
        onClick={() => void page.analyseDiagnosis()}
      >
        {isAnalysing ? '正在分析…' : isPending ? '查询原分析请求' : '导师深度诊断'}
      </Button>
      {isAnalysing && (
        <div className="going">
          <Progress label="正在分析" />
          <p className="small quiet">一般要一两分钟。可以先去做别的，分析好的内容会留在这里。</p>
        </div>
      )}
    </header>
  )
}

function Figures({ diagnosis: { account }, metrics: { sample, likes, comments } }: MeasuredProps) {
  // The first two figures come from the account's profile and the last two from the captured
  // works, so their likes needn't agree. The source under each figure tells them apart: if 8 of 10
  // works returned likes, it reads "8/10 条可得" and the sum covers those 8.
  const figures = [
    ['粉丝', metricOf(account.followers), '账号主页'],
    ['累计获赞', metricOf(account.likes), '账号主页'],
    ['样本点赞', likes.sum, `${likes.known}/${sample} 条可得`],
    ['样本评论', comments.sum, `${comments.known}/${sample} 条可得`],
  ] as const
  return (
    <dl className="diagnosis-figures">
      {figures.map(([name, value, source]) => (
        <div key={name} className="sheet">
          <dt>{name}</dt>
          <dd>
            <b>{formatCount(value)}</b>
            <small className="quiet">{source}</small>
          </dd>
        </div>
      ))}
    </dl>
  )
}

/** The cast is safe, since only validated analyses are stored. */
const insightsOf = ({ insights }: DiagnosisSnapshot) => insights as DiagnosisInsight[]

/** Opens the topic planner with the direction that this insight suggests. */
const planTopics = (diagnosis: DiagnosisSnapshot, insight: number) =>
  void navigate({
    to: '/ip-companion/$view',
    params: { view: 'calendar' },
    search: { diagnosis: diagnosis.id, insight },
  })

/**
 * `rank` counts from 1 for display, while the planner gets the index from 0. The index is only
 * valid together with this diagnosis, whose id goes into the same link.
 */
const Insights = ({ diagnosis }: { diagnosis: DiagnosisSnapshot }) => (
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
  // Facts take precedence: with any of them, their texts are joined and `evidence` isn't shown.
  // Without facts, `evidence` appears under a label that marks it as still to be checked.
  const parts = [
    facts.length ? ['数据事实', facts.map(({ text }) => text).join('；')] : ['待核对解读', evidence],
    ['待验证原因', hypothesis],
    ['内容策略', strategy],
  ] as const
  // The rank is padded to two digits, so 1 reads "01" and 10 stays "10". The principle is shown
  // only together with the knowledge that supports it.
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

/**
 * Must keep the order of the column headings in `WorksTable`, since headings and cells are matched
 * by position alone.
 */
const columns = ['likes', 'comments', 'saves', 'shares', 'views'] as const

/**
 * Lists the captured works and fetches further pages. The next page goes through the same
 * `captureSnapshot` as the first, but with a cursor.
 */
function WorksTable({ diagnosis }: { diagnosis: DiagnosisSnapshot }) {
  const page = useCompanionPage().diagnosis
  const busy = useDiagnosis(state => state.busy)
  // An unresolved capture blocks the next page, even when nothing is running.
  const isPending = useDiagnosis(state => state.capture !== null)
  // Records that can't be read are already dropped here, so they don't count towards the limit
  // below.
  const works = worksOf(diagnosis)
  // Checked to be a non-empty string before it is used, since it may be absent after the last
  // page. The button also disappears at `MOST_WORKS`: joined pages are cut to that number, so a
  // further page would add no new work.
  const { nextCursor } = diagnosis
  return (
    <div className="sheet diagnosis-works">
      <Table>
        <thead>
          <tr>
            <th>作品</th>
            <th>发布</th>
            {['点赞', '评论', '收藏', '分享', '播放'].map(name => (
              <th key={name} className="number">
                {name}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {works.map(work => (
            <tr key={work.id}>
              <td>
                {work.title || '未返回标题'}
                <small className="quiet">{work.id}</small>
              </td>
              <td>{work.publishedAt === null ? '—' : formatDay(work.publishedAt)}</td>
              {columns.map(name => (
                <td key={name} className="number">
                  {formatCount(work[name])}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </Table>
      {typeof nextCursor === 'string' && nextCursor && works.length < MOST_WORKS && (
        <Button
          variant="outline"
          busy={busy === 'capture'}
          disabled={busy !== null || isPending}
          onClick={() => void page.captureSnapshot(nextCursor)}
        >
          读取下一页作品
        </Button>
      )}
    </div>
  )
}

/** The mentor's action items, which can be ticked off. */
function ActionItems({ diagnosis }: { diagnosis: DiagnosisSnapshot }) {
  const page = useCompanionPage().diagnosis
  // Holds keys, not positions, so ticks made for another diagnosis don't show up here.
  const done = useDiagnosis(state => state.done)
  // Anything but an array is treated like an empty list and leads to the hint below.
  const actions = Array.isArray(diagnosis.actions) ? diagnosis.actions.map(String) : []
  if (actions.length === 0)
    return <EmptyFace title="还没有行动建议" text="完成导师深度诊断后，运营事项会单独列在这里。" />
  return (
    <ul className="sheet action-items">
      {actions.map((action, index) => {
        // Built from the diagnosis that the advice belongs to, which may be older than the latest
        // capture. A new capture without its own analysis thus leaves the ticks in place.
        const key = page.doneKey(diagnosis, index)
        return (
          <li key={key}>
            <Checkbox label={action} checked={done.includes(key)} onChange={isDone => page.setDone(key, isDone)} />
          </li>
        )
      })}
    </ul>
  )
}
