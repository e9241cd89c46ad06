/*
 * Turns the steps an agent wishes for into a stored flow, or into a list of what the user still
 * has to supply. Each step passes through the checks in turn, gets its fixed values filled in and
 * is then searched for gaps. Wrong input throws at once, while gaps are collected over all steps
 * so that the user is asked a single time. The flow is saved only when no question is left, and
 * the one cloud request made here reads the packaging catalogue.
 */
import { isFilledText, isRecord, type PlainRecord } from '#common/checks.ts'
import { isCommerceMode } from '#common/creation/modes.ts'
import { coverTemplates, gradeTemplates } from '#common/workflow-steps/fields.ts'
import { isStepId, referencedSteps } from '#common/workflow-steps/references.ts'
import { isStepType, labelOf, MOST_STEPS, requiredFields, rowOf, type StepType } from '#common/workflow-steps/table.ts'
import { COMMERCE_PROMPT, type MediaCall, newId, ToolFailure } from '../media/frame/index.ts'
import { isCopyStep, validate } from './copy-requests.ts'
import { type Flow, type FlowStep, flowLedger, flowView, rules } from './flow.ts'

/**
 * The field can be a path into an object, such as packaging_inputs.speaker_name.
 */
type Question = { step_id: string; field: string; requirement: string }

/**
 * False, 0 and an empty object count as given, so a deliberate "no" isn't asked about again.
 */
const isMissing = (value: unknown) =>
  value === undefined || value === null || value === '' || (Array.isArray(value) && value.length === 0)

/** An optional number from a catalogue. */
function checkTemplate(value: unknown, offered: readonly number[], sentence: string) {
  // Leaving the number out is fine, but null isn't, and the comparison is strict: the text "3"
  // doesn't match the number 3.
  if (value !== undefined && !offered.some(each => each === value)) throw new ToolFailure(sentence)
}

/** Product and store videos have a fixed prompt, whatever the agent wrote. */
const completed = (type: StepType, input: PlainRecord): PlainRecord =>
  type === 'video' && isCommerceMode(input.mode)
    ? { ...input, prompt: COMMERCE_PROMPT, commerce: input.commerce ?? {} }
    : input

/** The open question for a photo edit: it needs one of three wishes. */
function askWish(type: StepType, { text, material_id, system_material_id }: PlainRecord): Omit<Question, 'step_id'>[] {
  // One of the three is enough. When all are missing, the question is filed under text, though a
  // material would answer it too.
  if (type !== 'image_edit' || ![text, material_id, system_material_id].every(isMissing)) return []
  return [{ field: 'text', requirement: '请提供服装或背景替换描述，或选择替换素材' }]
}

/** The requirements of a packaging template. The catalogue is fetched once for all steps. */
function packagingQuestions(call: MediaCall) {
  let catalog: Promise<unknown> | undefined
  return async ({ packaging_template: id, packaging_inputs }: PlainRecord): Promise<Omit<Question, 'step_id'>[]> => {
    if (isMissing(id)) return []
    // The promise is kept, not the answer, and it lives as long as one prepare call. Steps without
    // a template return above and cause no request.
    catalog ??= call.request('GET', '/v1/packaging-templates')
    const answer = await catalog
    const { templates, items } = isRecord(answer) ? answer : {}
    const listed = [templates, items].find(Array.isArray) ?? []
    const template = listed.find(each => isRecord(each) && each.id === id)
    // An unknown template ends here as well, since its available is undefined. This throws even if
    // other questions are open, because no answer from the user could fill the gap.
    if (template?.available !== true) throw new ToolFailure('所选包装模板当前不可用', 'TEMPLATE_UNAVAILABLE')
    const { fields } = isRecord(template.input_schema) ? template.input_schema : {}
    const given = isRecord(packaging_inputs) ? packaging_inputs : {}
    // A field is asked for only if it is required, has no default and wasn't given. A default of 0
    // or false counts as a default.
    return (Array.isArray(fields) ? fields.filter(isRecord) : [])
      .filter(field => field.required && isMissing(field.default) && isMissing(given[String(field.key)]))
      .map(({ key, label }) => ({ field: `packaging_inputs.${key}`, requirement: String(label) }))
  }
}

/**
 * Validates a new flow and stores it with its steps' idempotency keys, or returns the open questions for the user.
 * Orders nothing.
 */
export async function prepare(call: MediaCall, args: PlainRecord, now: number): Promise<unknown> {
  const { steps: wished, name } = args
  if (!Array.isArray(wished) || wished.length === 0 || wished.length > MOST_STEPS)
    throw new ToolFailure('一个视频流程须有1至20个步骤')
  const askPackaging = packagingQuestions(call)
  const steps: FlowStep[] = []
  const questions: Question[] = []

  for (const wish of wished) {
    const { id, type, input: given = {}, project_id } = rules.record(wish, ['id', 'type', 'input', 'project_id'])
    // Compares with the steps accepted so far, so the second of two equal ids is the one refused.
    if (!isStepId(id) || steps.some(step => step.id === id) || !isStepType(type))
      throw new ToolFailure('步骤编号重复或类型不支持')
    const input = rules.record(given, rowOf(type).fields)
    if (isCopyStep(type)) validate(type, input, { allowReferences: true })
    if (type === 'effects') checkTemplate(input.grade, gradeTemplates, '请从grade目录选择可用调色模板编号')
    if (type === 'cover') checkTemplate(input.template, coverTemplates, '请从cover目录选择可用封面模板编号')
    // The current step is added at the end of the loop, so a reference to itself or to a later
    // step fails. Dependencies therefore point backwards and can't form a circle.
    const depends = referencedSteps(input)
    if (!depends.every(named => steps.some(step => step.id === named)))
      throw new ToolFailure('步骤只能引用已声明的前置步骤')

    // Must come before the search for gaps; otherwise a product video would be asked for a prompt
    // that is fixed anyway.
    const whole = completed(type, input)
    const missing = [
      ...askWish(type, input),
      ...(type === 'effects' ? await askPackaging(input) : []),
      ...requiredFields(type, whole)
        .filter(field => isMissing(whole[field]))
        .map(field => ({ field, requirement: labelOf(field) })),
    ]
    questions.push(...missing.map(question => ({ step_id: id, ...question })))
    const project = project_id === undefined ? {} : { project_id: rules.id(project_id) }
    // The key is made here and saved with the flow, before anything is sent. Later lookups find
    // the order by this key, so it must not be replaced once the step may have been sent.
    steps.push({ id, type, input: whole, depends, key: `morvia-flow-${newId()}`, state: 'ready', ...project })
  }
  // Leaves before the save, so the keys made above are dropped and the next prepare call makes new
  // ones.
  if (questions.length > 0) return { state: 'awaiting_materials', questions, submitted: false }

  const title = name ?? '生意帮手视频创作'
  if (!isFilledText(title, 160)) throw new ToolFailure('项目名称须为1至160字')
  const { owner, sessionId: session_id } = call.context
  const flow: Flow = { id: newId(), owner, session_id, name: title, created_at: now, steps }
  await flowLedger.save(call.context, flow)
  // The state comes after the spread and so replaces the one from the view.
  return { ...flowView(flow), state: 'prepared', submitted: false }
}
