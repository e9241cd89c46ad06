import type { GrowthStoreData, StoredArticle } from './records.ts'

/**
 * Adds the lists of results where an earlier version of the program has stored none; the tasks tell them. That version may
 * have run after this one, so lists that follow a missing one are outdated.
 */
export function addResults({ articles, tasks }: GrowthStoreData): void {
  for (const article of articles) {
    // Rows aren't validated.
    if (!article.history) continue
    const states = [...article.history, article]
    const first = states.findIndex(({ results }) => !results)
    if (first < 0) continue
    const present = Object.values(tasks).filter(
      ({ articleId, status, result, withdrawn }) =>
        articleId === article.articleId && status === 'succeeded' && result?.blocks && !withdrawn,
    )
    for (const [at, state] of states.entries()) {
      if (at < first) continue
      const later = states.slice(at).map(({ revisionId }) => revisionId)
      // A result that has replaced this state or a later one isn't in it yet.
      const there = present.filter(({ replacedRevisionId = '' }) => !later.includes(replacedRevisionId))
      state.results = there.map(({ key }) => key)
    }
  }
}

/** Gives the article the results of an earlier text that is back. The others wait for "使用生成结果". */
export function bringResults({ tasks }: GrowthStoreData, article: StoredArticle, results: string[]): void {
  article.results = results
  for (const [key, task] of Object.entries(tasks))
    if (task.articleId === article.articleId && task.status === 'succeeded' && task.replacedRevisionId !== undefined)
      tasks[key] = { ...task, withdrawn: results.includes(key) ? undefined : true }
}
