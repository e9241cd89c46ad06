/*
 * Decides which stages a task runs and which rules each of them is given. stagesFor picks the
 * stages from workflow and constraints; snapshotMethod then finds a section for each one through
 * sectionFor, fills it with sectionText and stores the result with a hash. From then on methodFor
 * and presentationSpec read the task's stored method and not the current prompts. A stage that
 * wasn't among the phases at the snapshot has no section, and methodFor leaves its rules empty.
 */
import {
  EXPRESSION_POLICY,
  type GrowthMethodSnapshot,
  type Presentation,
  requestedImageCount,
  type StageName,
} from '#common/articles/method/index.ts'
import type { GrowthTaskInput, SnapshotArticle } from '#common/articles/tasks.ts'
import { sha256 } from '../../sha256.ts'
import type { GrowthTask } from '../task-records.ts'
import { EXPRESSION_CORE, expressionRules } from './expression.ts'
import { prompts } from './prompts.ts'
import { selectedThemeRules, selectedWritingRules } from './writing-rules.ts'

/** The label of each stage. Pictures and screenshots follow the text and aren't run by the agent. */
export const stageLabels: Readonly<Record<StageName | 'media' | 'screenshot', string>> = {
  plan: '整理资料与提纲',
  compose: '生成内容',
  review: '审稿与发布检查',
  layout: '优化排版',
  media: '生成配图',
  screenshot: '截取参考资料',
  detect_input: '检测原文表达',
  audit_expression: '复核表达与原意',
}

/**
 * These workflows run compose alone. For detect that stage still only looks for problems, because
 * sectionFor gives it the detect section.
 */
const singles: readonly string[] = ['topic', 'title', 'detect', 'cover', 'image']

/** The stages that a task runs, in their order. */
export function stagesFor({ workflow, constraints }: Pick<GrowthTaskInput, 'workflow' | 'constraints'>): StageName[] {
  const { editScope, engine, mode, aiLayout } = constraints
  // The two fixed pipelines come first, so no constraint can add a stage to them or take one away.
  if (workflow === 'layout') return ['layout']
  if (workflow === 'deai') return ['detect_input', 'compose', 'audit_expression']
  // This has to precede the engine and mode checks: an edit of a title or of some blocks gets no
  // plan, review or layout, whatever else is chosen.
  if (editScope === 'block_ids' || editScope === 'title_only' || singles.includes(workflow)) return ['compose']
  // write and remix are reviewed in any mode, the remaining workflows only in 原生. So continue with
  // 深度 and 自由, without aiLayout, runs plan and compose.
  const reviewed = workflow === 'write' || workflow === 'remix' || mode === '原生'
  return [
    ...(engine === '深度' ? (['plan'] as const) : []),
    'compose',
    ...(reviewed ? (['review'] as const) : []),
    ...(aiLayout ? (['layout'] as const) : []),
  ]
}

/** The idempotency key of a task's request in one stage, derived from the task's key. */
export const stageKey = (key: string, stage: string) =>
  sha256(`${key}:${stage}`).replace(/^(.{8})(.{4})(.{4})(.{4})(.{12}).*$/, '$1-$2-$3-$4-$5')

/**
 * All names but detect and expression_audit are also keys of `prompts`. Those two have their text
 * in guidanceOf, which must return before it looks up `prompts`.
 */
type Section = 'plan' | 'write' | 'edit' | 'review' | 'variants' | 'visual' | 'layout' | 'detect' | 'expression_audit'

/**
 * The theme that makes the stages returning an article ask for a design too. It has no rule text
 * of its own in writing-rules.ts.
 */
const SMART_THEME = 19

const checksExpression = ({ workflow }: GrowthTaskInput) => workflow === 'deai' || workflow === 'detect'

/**
 * The order of the checks matters. The two expression stages are settled first, then plan, review
 * and layout use their own name, and only compose depends on the task. There title_only is tested
 * before the edit workflows, so a rewrite of the title gets variants and not edit.
 */
function sectionFor({ workflow, constraints: { editScope } }: GrowthTaskInput, phase: StageName): Section {
  if (phase === 'audit_expression') return 'expression_audit'
  if (phase === 'detect_input' || workflow === 'detect') return 'detect'
  if (phase !== 'compose') return phase
  if (workflow === 'topic' || workflow === 'title' || editScope === 'title_only') return 'variants'
  if (workflow === 'image' || workflow === 'cover') return 'visual'
  if (['rewrite', 'continue', 'deai'].includes(workflow) || editScope === 'block_ids') return 'edit'
  return 'write'
}

function guidanceOf(input: GrowthTaskInput, section: Section): string {
  if (section === 'expression_audit')
    return '只读复核：按同一尺度评价A、B两篇表达，并核对是否保留原意和具体信息。不得改稿，不扩展编辑任务，不预设某篇更好，不参考此前评分。'
  if (section === 'detect') return '逐句定位表达问题，给出具体原句依据和最小修改方向。自然内容可以没有问题。'
  // Only the compose stage of deai gets here, since the sections for detection and audit have
  // returned above. Its text takes the place of the general edit prompt.
  if (checksExpression(input))
    return '按本篇诊断改善表达，未指出问题的句段保持。沿用原文的具体信息与选定文风，保留文章结构与格式。'
  return prompts[section]
}

/**
 * plan takes the writing rules but no theme rules, layout the reverse, and visual neither.
 */
const writingSections: readonly Section[] = ['write', 'edit', 'plan', 'review', 'variants']
const themedSections: readonly Section[] = ['write', 'edit', 'review', 'layout']

/**
 * Joins the parts that apply with blank lines; empty ones are filtered out first so that they
 * leave no gaps. A deai edit gets neither writing nor theme rules here, although
 * selectedWritingRules would accept that workflow.
 */
function sectionText(input: GrowthTaskInput, section: Section, theme: number | undefined): string {
  const checks = checksExpression(input)
  const themed =
    input.workflow !== 'deai' && themedSections.includes(section) && input.constraints.editScope !== 'title_only'
  return [
    guidanceOf(input, section),
    !checks && writingSections.includes(section) ? selectedWritingRules(input) : '',
    themed ? selectedThemeRules(theme) : '',
    section === 'detect' || section === 'expression_audit' ? expressionRules() : '',
  ]
    .filter(Boolean)
    .join('\n\n')
}

/**
 * Expression tasks get the expression core without the common prompt, picture tasks the common
 * prompt alone, and the others both.
 */
function coreOf(input: GrowthTaskInput): string {
  if (checksExpression(input)) return EXPRESSION_CORE
  const pictures = input.workflow === 'cover' || input.workflow === 'image'
  return pictures ? prompts.common : `${prompts.common}\n\n${EXPRESSION_CORE}`
}

const articleWorkflows: readonly string[] = ['write', 'remix', 'rewrite', 'continue', 'layout']

/** Freezes the writing method for a task's stages, so that an update of the program doesn't change a running task. */
export function snapshotMethod(
  input: GrowthTaskInput,
  phases: readonly StageName[],
  article: Pick<SnapshotArticle, 'theme'> | null,
): GrowthMethodSnapshot {
  const { editScope, imagePolicy } = input.constraints
  // A design or media plan needs the whole article in the answer. write with theme 19 and
  // search_or_generate sets both flags at full scope; with block_ids both are false.
  const writesArticle = articleWorkflows.includes(input.workflow) && editScope === 'full'
  const method: Omit<GrowthMethodSnapshot, 'hash'> = {
    name: 'wechat-content-workflow',
    version: 4,
    presentation: {
      imageCount: requestedImageCount(input.instruction),
      smartTheme: writesArticle && article?.theme === SMART_THEME,
      mediaPlan: writesArticle && imagePolicy === 'search_or_generate',
    },
    core: coreOf(input),
    sections: Object.fromEntries(
      phases.map(phase => {
        const name = sectionFor(input, phase)
        return [phase, { name, text: sectionText(input, name, article?.theme) }]
      }),
    ),
    ...(checksExpression(input) && { expression: structuredClone(EXPRESSION_POLICY) }),
  }
  // The hash covers everything above it, so it is added last. It depends on the order of the
  // fields too, as JSON.stringify keeps it.
  return { ...method, hash: sha256(JSON.stringify(method)) }
}

/** The method's part of a stage's instruction. */
export function methodFor({ method, input, beforeDetection }: GrowthTask, phase: StageName): string {
  const text = `${method.core}\n\n当前阶段规范：\n${method.sections[phase]?.text ?? ''}`
  // Only the edit stage of deai goes on, to receive the rules for the problems that detection
  // found in its text.
  if (input.workflow !== 'deai' || phase !== 'compose' || !method.expression) return text
  // Without a detection result the list of found rules is empty.
  const found = beforeDetection?.issues.map(({ ruleId }) => ruleId) ?? []
  const rules = expressionRules(method.expression, found)
  return rules ? `${text}\n本篇相关编辑规则：\n${rules}` : text
}

/** What the answer of a stage contains besides the text: a design, planned pictures. */
export const presentationSpec = (
  { method, phase }: Pick<GrowthTask, 'method' | 'phase'>,
  stage: string = phase,
): Partial<Presentation> => (['compose', 'review', 'layout'].includes(stage) ? method.presentation : {})
