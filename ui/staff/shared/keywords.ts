const MOST = 200
const LONGEST = 100

/** Adds keywords without duplicates. Throws if the result exceeds the limits. */
export function mergeKeywords(existing: readonly string[], added: readonly string[]): string[] {
  const merged = [...new Set([...existing, ...added.map(entry => entry.trim()).filter(Boolean)])]
  if (merged.length > MOST || merged.some(entry => entry.length > LONGEST))
    throw new Error('最多200条关键词，每条最多100字')
  return merged
}
