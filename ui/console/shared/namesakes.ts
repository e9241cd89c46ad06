import { useQuery } from '@tanstack/react-query'
import { platformLabel } from '#common/console/platforms.ts'
import { namesakesIn } from '#ui/kit/namesakes.ts'
import { consoleKey, fetchCatalogPages } from './requests/catalog.ts'
import { customerRequest, onceMore, queryOf, workspaceScopeKey } from './requests/request.ts'

/** Tells people, accounts and tags of the same name apart wherever one of them is chosen by name. */

type Named = { id: string; name: string }
type Facts = readonly (string | undefined)[]

/** For `staleTime`: what tells namesakes apart rarely changes, and a large shop has many of them. */
export const FACTS_LAST = 5 * 60_000

/** The first fact that no namesake shares, else the first that some of them don't. */
function hintOf(own: Facts, others: readonly Facts[]): string | undefined {
  const differs = (fact: string | undefined, place: number) => (other: Facts) => fact !== other[place]
  return (
    own.find((fact, place) => fact && others.every(differs(fact, place))) ??
    own.find((fact, place) => fact && others.some(differs(fact, place)))
  )
}

/** Adds a hint to names that occur more than once: "李娜（138****5678）". The other entries stay as they are. */
export function tellApart<Entry extends Named>(
  entries: readonly Entry[],
  factsOf: (entry: Entry) => Facts,
): readonly Entry[] {
  const hints = new Map<string, string>()
  for (const group of namesakesIn(entries)) {
    const facts = group.map(factsOf)
    for (const [place, { id }] of group.entries()) {
      const hint = hintOf(facts[place] ?? [], facts.toSpliced(place, 1))
      if (hint) hints.set(id, hint)
    }
  }
  return hints.size === 0
    ? entries
    : entries.map(entry =>
        hints.has(entry.id) ? { ...entry, name: `${entry.name.trim()}（${hints.get(entry.id)}）` } : entry,
      )
}

/** Accounts; namesakes are told apart by their platforms. */
export const accountsApart = <Account extends Named & { platform: string }>(accounts: readonly Account[]) =>
  tellApart(accounts, ({ platform }) => [platformLabel(platform)])

/** Members of the team; namesakes are told apart by their masked phone numbers. */
export function useMembersApart<Member extends Named>(members: readonly Member[]): readonly Member[] {
  const { data } = useQuery({
    queryKey: consoleKey('namesakes', 'members'),
    queryFn: () =>
      fetchCatalogPages(
        offset => customerRequest('GET', `/team/members${queryOf({ offset, limit: 100 })}`),
        workspaceScopeKey,
      ),
    enabled: namesakesIn(members).length > 0,
    staleTime: FACTS_LAST,
    retry: onceMore,
  })
  return tellApart(members, ({ id }) => [data?.items.find(member => member.id === id)?.phone])
}

/** Customer tags of one name, told apart by their categories. */
export function useTagsApart<Tag extends Named>(tags: readonly Tag[]): readonly Tag[] {
  const { data } = useQuery({
    queryKey: consoleKey('namesakes', 'tags'),
    queryFn: () => customerRequest('GET', '/customer-resources'),
    enabled: namesakesIn(tags).length > 0,
    staleTime: FACTS_LAST,
    retry: onceMore,
  })
  return tellApart(tags, ({ id }) => {
    const tag = data?.tag_records.find(record => record.id === id)
    return [tag && (data?.tag_groups.find(group => group.id === tag.data.group_id)?.name ?? '未分组')]
  })
}
