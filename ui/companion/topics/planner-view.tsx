/*
 * Lays out the topic planner: a form that asks for topics, the list of candidates and a footer
 * that schedules the chosen ones. The parts share no props for this beyond what they show; they
 * read the companion store and change it through `set` and `planner`. Generating fills
 * `candidates`, ticking fills `chosen`, and adopting sends those to the calendar. Without
 * candidates, an empty state takes the place of the list and the footer is left out.
 */
import { ArrowLeft, Sparkles } from 'lucide-react'
import type { CompanionTopic } from '#common/companion/state.ts'
import { PersonaPortrait } from '#ui/kit/drawings/index.ts'
import {
  Button,
  Checkbox,
  DateInput,
  EmptyFace,
  Field,
  Input,
  NativeSelect,
  PageHead,
  Progress,
  StepFooter,
} from '#ui/kit/parts/index.ts'
import { GiveUpButton } from '../give-up-button.tsx'
import { useCompanion, useCompanionPage } from '../page/context.ts'
import { NO_AUDIENCE } from '../page/planner.ts'
import { CreationTypePicker } from './creation-type-picker.tsx'
import './topics.css'

/** "AI 选题": generates ten topics at a time, to be chosen for the calendar. */
export function PlannerView() {
  const { set } = useCompanionPage()
  const candidates = useCompanion(state => state.candidates)
  return (
    <section className="topic-planner">
      <PageHead
        title="AI 选题"
        description="结合我的上下文、实际爆款参考和已有内容。"
        lead={
          <Button variant="ghost" size="sm" onClick={() => set({ planning: false, trouble: null })}>
            <ArrowLeft className="icon" />
            返回内容日历
          </Button>
        }
        actions={<PersonaPortrait persona="mentor" label="Kessa老师" size={48} />}
      />
      <Asking hasCandidates={candidates.length > 0} />
      {candidates.length > 0 ? (
        <ol className="planner-candidates">
          {candidates.map((topic, index) => (
            <Candidate key={topic.id} topic={topic} index={index} />
          ))}
        </ol>
      ) : (
        <EmptyFace
          drawing="empty"
          title="还没有候选选题"
          text="Kessa老师会读你的资料，一次想好 10 条，勾选后再排期。"
        />
      )}
      {candidates.length > 0 && <Schedule />}
    </section>
  )
}

/** The form for new topics. Its button isn't the main one while candidates wait or the audience is missing. */
function Asking({ hasCandidates }: { hasCandidates: boolean }) {
  const { planner } = useCompanionPage()
  const direction = useCompanion(state => state.direction)
  // A pending request is one that was asked but has no stored answer yet. While it exists, the
  // field shows its direction and is locked, because `generate` then looks up that request and
  // would ignore newly typed text. The button's label changes to say so, though it calls the same
  // function.
  const pending = useCompanion(state => state.pending)
  // `generate` runs its work under the name `thinking`; the form locks and shows progress by this
  // flag.
  const busy = useCompanion(state => state.thinking)
  // A missing audience is mended in the user's own data, not here, so the generate button steps
  // back to the secondary style.
  const lacksAudience = useCompanion(({ trouble }) => trouble?.code === NO_AUDIENCE)
  return (
    <div className="sheet asking-topics">
      <Field label="这次想围绕什么？">
        <Input
          placeholder="选填，例如提升客户互动"
          value={pending?.direction ?? direction}
          disabled={busy || pending !== null}
          onChange={({ target }) => planner.setDirection({ direction: target.value })}
        />
      </Field>
      {pending && !busy && (
        <GiveUpButton
          text="原来的选题可能已经生成。放弃后不能再取回，重新生成会另外计费。"
          onGiveUp={() => void planner.abandon()}
        />
      )}
      <Button
        variant={hasCandidates || lacksAudience ? 'secondary' : 'default'}
        busy={busy}
        onClick={() => void planner.generate()}
      >
        {!busy && <Sparkles className="icon" />}
        {busy ? '正在选题…' : pending ? '查询原选题请求' : '生成 10 条选题'}
      </Button>
      {busy && pending && (
        <div className="going">
          <Progress label="正在选题" />
          <p className="small quiet">一般要一两分钟。可以先去做别的，想好的选题会留在这里。</p>
        </div>
      )}
    </div>
  )
}

function Candidate({ topic, index }: { topic: CompanionTopic; index: number }) {
  // Choices are kept in the store as ids. Adopting filters the candidate list by them, so the
  // calendar follows the order of the list and not the order of ticking.
  const { planner } = useCompanionPage()
  const isChosen = useCompanion(({ chosen }) => chosen.includes(topic.id))
  // The targets come from the candidate itself, and `setTargets` replaces them in the store. They
  // can be changed before the topic is chosen, but not once it is in the calendar.
  const { id, title, angle, rationale, targets } = topic
  /** A topic that is already in the calendar can't be chosen again. */
  const isTaken = useCompanion(({ companion }) => companion.topics.some(each => each.id === id))
  return (
    <li className="sheet planner-candidate">
      <header>
        <Checkbox
          aria-label={`选择选题 ${title}`}
          label={<span className="rank">{String(index + 1).padStart(2, '0')}</span>}
          checked={isChosen}
          disabled={isTaken}
          onChange={value => planner.choose(id, value)}
        />
        <h2>{title}</h2>
        {isTaken && <span className="badge push">已在日历</span>}
      </header>
      <p>{angle}</p>
      <p className="small quiet">{rationale}</p>
      <CreationTypePicker
        compact
        disabled={isTaken}
        value={targets}
        onChange={value => planner.setTargets(id, value)}
      />
    </li>
  )
}

/**
 * The number is the distance in days between two topics. Adopting multiplies it by the position
 * among the chosen ones: with 3 and a start on 1 May, they land on 1, 4 and 7 May.
 */
const cadences = [
  [1, '每天一条'],
  [2, '隔天一条'],
  [3, '每三天一条'],
] as const

/**
 * The footer that turns the chosen candidates into dated topics. It writes the start day and
 * cadence to the store, where `adopt` reads them, so nothing is passed to the button's call.
 */
function Schedule() {
  const { set, planner } = useCompanionPage()
  const candidates = useCompanion(state => state.candidates)
  const chosen = useCompanion(state => state.chosen)
  const startDay = useCompanion(state => state.startDay)
  const cadence = useCompanion(state => state.cadence)
  const busy = useCompanion(state => state.busy)
  // Only chosen candidates count here; one that is left unticked may lack a target without
  // blocking the rest.
  const lacksTarget = candidates.some(({ id, targets }) => chosen.includes(id) && targets.length === 0)
  // Either a text or exactly `false`. With nothing chosen the first text wins; with two chosen and
  // one of them lacking targets the second appears. The button below compares with `false`, so
  // each text both explains and blocks.
  const missing = chosen.length === 0 ? '请先勾选喜欢的选题' : lacksTarget && '有选中的选题还没选创作类型'
  return (
    <StepFooter reason={missing}>
      <span>已选 {chosen.length} 条</span>
      <DateInput aria-label="排期开始日期" value={startDay} required onChange={day => set({ startDay: day })} />
      <NativeSelect
        aria-label="铺排节奏"
        value={cadence}
        onChange={({ target }) => set({ cadence: Number(target.value) })}
      >
        {cadences.map(([days, name]) => (
          <option key={days} value={days}>
            {name}
          </option>
        ))}
      </NativeSelect>
      <Button disabled={busy || missing !== false} onClick={() => void planner.adopt()}>
        添加到内容日历
      </Button>
    </StepFooter>
  )
}
