import type { ExpressionIssue } from '../../tasks.ts'

export const DIMENSIONS = ['套话密度', '句式重复', '空泛表达', '机械衔接'] as const

export type Severity = ExpressionIssue['severity']

export type ExpressionRule = {
  id: string
  /** Index into the dimensions. */
  dimension: number
  label: string
  guidance: string
}

export type ExpressionPolicy = {
  version: string
  source: string
  editorOnly: boolean
  dimensions: readonly string[]
  rules: readonly ExpressionRule[]
  /** The score of a dimension by the share of the text that its issues cover. */
  bands: readonly { coverage: number; score: number }[]
  /** How high an issue of that severity can lift its dimension. */
  severityCaps: Readonly<Record<Severity, number>>
  /** 40 where it is absent. */
  maxIssues?: number
}

/** A text as the model checks it: one entry for each top-level block, "block-" and its index. */
export type ExpressionDocument = { title: string; blocks: { blockId: string; text: string }[] }

export type SampleKey = 'A' | 'B'

/** What a check works on. An audit compares a text with its rewrite and doesn't tell the model which is which. */
export type ExpressionSpec =
  | { kind: 'detect'; policy: ExpressionPolicy; documents: { A: ExpressionDocument } }
  | {
      kind: 'audit'
      policy: ExpressionPolicy
      documents: Record<SampleKey, ExpressionDocument>
      originalKey: SampleKey
      candidateKey: SampleKey
    }
