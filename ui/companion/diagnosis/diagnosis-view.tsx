import { useMemo } from 'react'
import type { DiagnosisSnapshot } from '#common/companion/state.ts'
import { formatLocalDateTime } from '#ui/kit/dates.ts'
import { Button, Progress, Tab, TabList, TabPanel, Tabs } from '#ui/kit/parts/index.ts'
import { useCompanion, useCompanionPage } from '../page/context.ts'
import { GiveUpButton } from '../page/give-up-button.tsx'
import { ActionItems } from './action-items.tsx'
import { Charts } from './charts.tsx'
import { formatCount, formatDay } from './data/format.ts'
import { type DiagnosisMetrics, diagnosisMetrics } from './data/metrics.ts'
import { metricOf } from './data/works.ts'
import { advisedOf } from './diagnosis.ts'
import { Insights } from './insights.tsx'
import { useDiagnosis } from './use-diagnosis.ts'
import { WorksTable } from './works-table.tsx'

type Props = { diagnosis: DiagnosisSnapshot }
type MeasuredProps = Props & { metrics: DiagnosisMetrics }

/** One captured account: its figures, its works, and what the mentor makes of them. */
export function DiagnosisView({ diagnosis }: Props) {
  const page = useCompanionPage().diagnosis
  const tab = useDiagnosis(state => state.tab)
  const metrics = useMemo(() => diagnosisMetrics(diagnosis), [diagnosis])
  const advised = useCompanion(({ companion }) => advisedOf(companion.diagnoses, diagnosis))
  const earlier = advised !== diagnosis && (
    <p className="quiet">以下是导师对 {formatLocalDateTime(advised.capturedAt)} 那次采集的分析，重新诊断后更新。</p>
  )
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

function Head({ diagnosis, metrics: { sample, period } }: MeasuredProps) {
  const page = useCompanionPage().diagnosis
  const busy = useDiagnosis(state => state.busy)
  const isPending = useDiagnosis(state => state.analysis !== null)
  const { account, capturedAt, insights } = diagnosis
  const name = String(account.name || account.input || account.id)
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
