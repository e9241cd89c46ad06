import { notYet } from '../neighbours/not-yet.ts'

export type ArticleGrowth = {
  execute(input: unknown): Promise<unknown>
  /** Null until an article request has built the engine in this run. */
  whenIdle(): Promise<void> | null
}

export function createArticleGrowth(): ArticleGrowth {
  return { execute: notYet('公众号增长'), whenIdle: () => null }
}
