import type { StageName } from '#common/articles/method/index.ts'
import type { GrowthTaskInput } from '#common/articles/tasks.ts'
import { sha256 } from '../sha256.ts'

/** What the user reads of each stage. Pictures and screenshots follow the text and are no stages of the agent. */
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

const singles: readonly string[] = ['topic', 'title', 'detect', 'cover', 'image']

/** The stages that a task runs, in their order. */
export function stagesFor({ workflow, constraints }: Pick<GrowthTaskInput, 'workflow' | 'constraints'>): StageName[] {
  const { editScope, engine, mode, aiLayout } = constraints
  if (workflow === 'layout') return ['layout']
  if (workflow === 'deai') return ['detect_input', 'compose', 'audit_expression']
  if (editScope === 'block_ids' || editScope === 'title_only' || singles.includes(workflow)) return ['compose']
  const reviewed = workflow === 'write' || workflow === 'remix' || mode === '原生'
  return [
    ...(engine === '深度' ? (['plan'] as const) : []),
    'compose',
    ...(reviewed ? (['review'] as const) : []),
    ...(aiLayout ? (['layout'] as const) : []),
  ]
}

/** The key of what a task asks for in a stage: always the same one, so that a repeated request is known. */
export const stageKey = (key: string, stage: string) =>
  sha256(`${key}:${stage}`).replace(/^(.{8})(.{4})(.{4})(.{4})(.{12}).*$/, '$1-$2-$3-$4-$5')
