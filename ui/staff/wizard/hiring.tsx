/*
 * Takes the user through seven numbered steps, holds the draft between them and hands it to the
 * creation request. The step components get the draft and a callback, so `name` and `data` here
 * are the one copy that the badge, the example conversation and the request read. Moves forward go
 * through `next`, except for the button that skips the fields. Both ways of creating, from a
 * template or generic, go through `create`. Once `created` is set, the success message replaces
 * the step, and the step list and footer disappear.
 */
import './wizard.css'
import { UserRound } from 'lucide-react'
import { createElement, type MouseEvent, useRef, useState } from 'react'
import { type AiStaff, defaultStaffData, type StaffData } from '#common/staff/records.ts'
import { useEditorGuard, useGuardedEditor } from '#ui/console/shared/editors/editor-guard.tsx'
import { useUnsavedTexts } from '#ui/console/shared/editors/unsaved-texts.ts'
import { customerRequest } from '#ui/console/shared/requests/request.ts'
import { StaffPortrait } from '#ui/kit/drawings/index.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, classes, ProductLogo, StepFooter } from '#ui/kit/parts/index.ts'
import { useShown } from '#ui/kit/use-shown.ts'
import { takeTemplate, templatesFor } from './draft.ts'
import type { AiStaffWizardProps } from './index.tsx'
import { LEAD_STEPS, type LeadStep, shownOption } from './lead-steps.ts'
import { Created, FieldsStep, IndustryStep, industryPicture, LeadQuestion, NameStep, TemplateStep } from './steps.tsx'
import { createdFields } from './templates/apply.ts'
import type { StaffTemplates } from './templates/index.ts'
import { useStaffCreation } from './use-staff-creation.ts'

const stages = ['选择行业', '对话流程', '创建完成']
/**
 * Steps 0 to 2 choose the industry, the template and the fields, 3 to 5 ask the lead questions,
 * and 6 asks for the name. Another entry in `LEAD_STEPS` would push the name step back, so
 * `LAST_STEP` would have to grow with it.
 */
const FIRST_LEAD_STEP = 3
const LAST_STEP = 6

/**
 * The overrides come after the defaults, so they win. None of the user's choices enter this
 * record.
 */
const genericStaff = () => ({
  name: 'Vensu - 精准获客',
  data: {
    ...defaultStaffData(),
    industry: '通用模板',
    template: '精准获客',
    remark: '先通过对话筛选目标群体，待顾客满足条件后再获取联系方式',
  },
})

/** The steps of creating a staff member from a template. */
export function Hiring({ templates, onClose, onCreated }: AiStaffWizardProps & { templates: StaffTemplates }) {
  const [step, setStep] = useState(0)
  /** Stays true when the user goes back to the first steps. */
  const [begun, setBegun] = useState(false)
  const [name, setName] = useState('')
  const [data, setData] = useState(defaultStaffData)
  const [created, setCreated] = useState<AiStaff | null>(null)
  const { creating, unclear, create } = useStaffCreation()
  const { navigate } = useEditorGuard()
  const shown = useShown()
  // The step on which the latest single click, or first click of a series, landed. It is a ref
  // because changing it needs no new render.
  const pressedAt = useRef(step)

  // While this holds, the draft must stay as it was submitted, so moving between steps and editing
  // are disabled.
  const blocked = creating || unclear
  const offered = templatesFor(templates, data)
  // The draft stores only the template's name. Before one is chosen nothing matches, and `fields`
  // is empty.
  const template = offered.find(each => each.name === data.template)
  const fields = template?.fields ?? []
  // Undefined outside the lead questions: step 4 reads index 1, but step 0 reads index -3 and step
  // 6 reads index 3, which don't exist. The layout uses this to decide whether to show the
  // conversation.
  const leadStep = LEAD_STEPS[step - FIRST_LEAD_STEP]

  /** Ignores the second click of a double click, which would answer the next step. */
  function dropSecondPress(event: MouseEvent) {
    // `detail` counts the clicks of a series and is 0 for a click made with the keyboard, which
    // therefore passes. A double click on "下一步" at step 2 stores 2 and moves to 3. Its second
    // click has a detail of 2 and finds 2 instead of 3, so it is stopped in the capture phase,
    // before the new step's controls get it. A double click that doesn't change the step passes.
    if (event.detail <= 1) pressedAt.current = step
    else if (pressedAt.current !== step) event.stopPropagation()
  }
  /** The reason why the next step isn't available yet. */
  function missing() {
    if (step === LAST_STEP) return !name.trim() && '请给 TA 起个名字'
    // Templates are offered only for a matching industry and scene, so from here on one of the two
    // is missing or the scene has no templates.
    if (offered.length > 0) return ''
    if (!data.industry) return '请选择行业'
    return data.sub_industry ? '这个场景还没有模板，可以使用通用模板' : '请选择场景'
  }
  function next() {
    const [first] = offered
    // Leaving the first step selects the first template offered, so the template step opens with a
    // choice made. A template chosen before going back is kept.
    if (step === 0 && first && !data.template) setData(takeTemplate(templates, data, first))
    // Picking an industry alone doesn't count as begun. Work is guarded from the moment the user
    // moves on from the template step.
    if (step > 0) setBegun(true)
    setStep(step + 1)
  }
  async function createFromTemplate(): Promise<boolean> {
    // After an unclear outcome a blank name is let through, because the pending request may be the
    // generic one, for which no name was typed.
    if (!name.trim() && !unclear) return false
    const record = await create(async () => {
      const path = '/staff-field-catalog'
      // The catalogue is needed only to turn selected fields into stored ones, so without fields
      // the request is spared.
      const catalogue = data.fields.length ? (await customerRequest('GET', path)).items : []
      return { name, data: { ...data, fields: createdFields(data.fields, fields, catalogue) } }
    })
    if (record && shown.current) setCreated(record)
    // Tells the editor guard whether saving succeeded, even if the wizard is no longer shown.
    return record !== null
  }
  // Goes straight to the caller without the success message, and passes false for the guide. The
  // button of the success message passes true.
  async function createGeneric() {
    const record = await create(genericStaff)
    if (record && shown.current) onCreated(record, false)
  }

  // A finished creation leaves nothing to lose, so the guard lets the user go. An unclear one
  // counts as begun even on the first step.
  const isBegun = !created && (begun || unclear)
  const { industry, sub_industry, template: role } = data
  // Without the template's own texts. A creation that is under way is followed beyond the session by itself.
  useUnsavedTexts(isBegun && !creating, [name, industry, sub_industry, role, data.fields.map(field => field.name)])
  useGuardedEditor({
    dirty: isBegun,
    locked: creating,
    async save() {
      // Creating is the only way to save a draft, and it needs a name. Without one the user stays
      // and is told to finish the steps.
      if (name.trim() || unclear) return createFromTemplate()
      toast.info('请先走完创建步骤，给 TA 起个名字')
      return false
    },
    discard: onClose,
  })

  // The position in this array is the step number, so its order must match the constants above.
  // The lead questions share one component, and their different keys make React mount a new one
  // for each, which moves the focus to the new heading.
  const contents = [
    <IndustryStep
      key="industry"
      scenes={templates.INDUSTRY_SCENES}
      data={data}
      blocked={blocked}
      creating={creating}
      unclear={unclear}
      onChange={setData}
      onGeneric={() => void createGeneric()}
    />,
    <TemplateStep
      key="template"
      data={data}
      templates={offered}
      onChoose={chosen => setData(takeTemplate(templates, data, chosen))}
    />,
    <FieldsStep key="fields" data={data} fields={fields} onChange={setData} />,
    ...LEAD_STEPS.map(each => <LeadQuestion key={each.key} step={each} data={data} onChange={setData} />),
    <NameStep
      key="name"
      name={name}
      data={data}
      blocked={blocked}
      onChange={setName}
      onEnter={() => void createFromTemplate()}
    />,
  ]
  // Step 0 is the first stage, steps 1 to 5 are the second and step 6 is the third.
  const stage = step === 0 ? 0 : step === LAST_STEP ? 2 : 1
  return (
    <section className="staff-wizard" aria-label="创建 AI 员工" onClickCapture={dropSecondPress}>
      <header>
        <nav aria-label="位置">
          <Button variant="link" disabled={creating} onClick={() => navigate(onClose)}>
            AI员工
          </Button>
          <span className="quiet"> / 创建</span>
        </nav>
        {!created && (
          <ol className="steps across" aria-label="创建步骤">
            {stages.map((label, index) => (
              <li key={label}>
                <span className="row" aria-current={index === stage ? 'step' : undefined}>
                  {label}
                </span>
              </li>
            ))}
          </ol>
        )}
      </header>
      {unclear && (
        <p className="staff-unclear" role="status">
          提交结果待确认，请查询原创建请求。
        </p>
      )}
      <div className={classes('staff-hiring', leadStep && !created && 'talking')}>
        <StaffBadge name={name} data={data} created={created} />
        <div className="staff-step scrolls">
          {created ? <Created record={created} onOpen={() => onCreated(created, true)} /> : contents[step]}
        </div>
        {leadStep && !created && <LeadDialogueIllustration step={leadStep} data={data} />}
      </div>
      {!created && (
        <StepFooter reason={creating ? '正在创建 AI 员工…' : !blocked && missing()}>
          {step === 2 && (
            <Button
              variant="ghost"
              onClick={() => {
                // Only the fields are dropped. The template stays, since the following steps and
                // the badge still show it.
                setData({ ...data, fields: [] })
                setStep(FIRST_LEAD_STEP)
              }}
            >
              跳过，不收集
            </Button>
          )}
          {step > 0 && (
            <Button variant="outline" disabled={blocked} onClick={() => setStep(step - 1)}>
              上一步
            </Button>
          )}
          {step < LAST_STEP ? (
            <Button disabled={blocked || offered.length === 0} onClick={next}>
              下一步
            </Button>
          ) : (
            <Button busy={creating} disabled={!name.trim()} onClick={() => void createFromTemplate()}>
              {creating ? '创建中…' : unclear ? '查询原创建请求' : '马上创建'}
            </Button>
          )}
        </StepFooter>
      )}
    </section>
  )
}

/**
 * Stands in the badge for values that have not been chosen yet.
 */
const unknown = '— — · — —'

type StaffBadgeProps = {
  name: string
  data: StaffData
  /** The portrait depends on the id, which exists only after creation. */
  created: AiStaff | null
}

/** A badge that shows the choices made so far. */
const StaffBadge = ({ name, data, created }: StaffBadgeProps) => (
  <aside className="staff-badge" aria-label="员工名片">
    <div className="picture">{data.industry && createElement(industryPicture(data.industry), { whole: true })}</div>
    <div className="face-place">
      {created ? <StaffPortrait id={created.id} size={64} /> : <ProductLogo size={56} />}
    </div>
    <dl>
      <dt>名称</dt>
      <dd className="name">{(created?.name ?? name) || unknown}</dd>
      <dt>角色</dt>
      <dd>{data.template || unknown}</dd>
      <dt>收集字段</dt>
      <dd>{data.template ? `${data.fields.length} 个字段` : unknown}</dd>
    </dl>
    <hr />
    <small>MORVIA AI AGENT</small>
    <dl className="trade">
      <dt>行业</dt>
      <dd>
        {data.industry}
        {data.sub_industry && `/${data.sub_industry}`}
      </dd>
    </dl>
  </aside>
)

/** An example conversation for the selected answer. */
export function LeadDialogueIllustration({ step, data }: { step: LeadStep; data: StaffData }) {
  // `value` belongs to the option actually shown, which can differ from the stored answer if that
  // is unknown. As part of the list's key it makes React rebuild the messages when the answer
  // changes, for example from "lead_scope all" to "lead_scope conditions".
  const { value, scene, lines } = shownOption(step, data)
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
    <aside className="staff-dialogue" aria-label="获线对话示意" tabIndex={0}>
      <h2>{scene}</h2>
      <ol key={`${step.key} ${value}`}>
        {lines.map(([role, text], index) =>
          role === '事件' ? (
            <li key={text} className="event" style={{ ['--place' as string]: index }}>
              <span className="badge">事件</span>
              <span className="small quiet">{text}</span>
            </li>
          ) : (
            <li
              key={text}
              className={role === '顾客' ? 'customer' : undefined}
              style={{ ['--place' as string]: index }}
            >
              <span className="avatar">{role === 'AI' ? <ProductLogo /> : <UserRound className="icon" />}</span>
              <div>
                <small className="small quiet">{role}</small>
                <p className={classes('bubble', role === 'AI' && 'ours')}>{text}</p>
              </div>
            </li>
          ),
        )}
      </ol>
      <p className="small quiet">
        对话消息仅做功能说明，
        <br />
        实际AI会根据业务和上下文针对性回复
      </p>
    </aside>
  )
}
