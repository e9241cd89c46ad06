import { type UseQueryResult, useQueries } from '@tanstack/react-query'
import { useMemo } from 'react'
import { searchedText } from '#common/checks.ts'
import type { Customer } from '#common/console/customers.ts'
import type { RecordPage } from '#common/console/records.ts'
import { statusOf } from '#common/failure.ts'
import { limiter } from '#common/queues.ts'
import { FACTS_LAST, tellApart } from '#ui/console/shared/namesakes.ts'
import { consoleKey, fetchCatalogPages } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest, onceMore, workspaceScopeKey } from '#ui/console/shared/requests/request.ts'
import { namesakesIn } from '#ui/kit/namesakes.ts'

type Named = { id: string; name: string }

/** The cloud sends "***" for what the user's role may not see. */
const seen = (value: unknown): string =>
  [value ?? []]
    .flat()
    .filter(each => each !== '***')
    .join('、')

const factsOf = (customer: Customer | undefined) => {
  const { fields, phone, wechat, remark_name, created_at } = customer?.data ?? {}
  return [phone ?? fields?.tel, wechat ?? fields?.weixin, remark_name ?? fields?.remark_name, created_at].map(seen)
}

/** A large shop has many namesakes, and each name is a search of its own. */
export const fewAtOnce = limiter(3)
const byId = (found: UseQueryResult<RecordPage<Customer>>[]) =>
  new Map(found.flatMap(({ data }) => data?.items.map(customer => [customer.id, customer] as const) ?? []))

/** Customers of one name, told apart by what the shop knows of them. Only names with an entry in `shown` are looked up. */
export function useCustomersApart<Contact extends Named>(
  contacts: readonly Contact[],
  shown: 'all' | readonly string[],
): readonly Contact[] {
  const names = useMemo(
    () =>
      namesakesIn(contacts)
        .filter(group => shown === 'all' || group.some(({ id }) => shown.includes(id)))
        .map(([first]) => searchedText(first?.name ?? '').slice(0, 100)),
    [contacts, shown],
  )
  const customers = useQueries({
    queries: names.map(q => ({
      queryKey: consoleKey('namesakes', 'customers', q),
      queryFn: () =>
        fewAtOnce(() =>
          fetchCatalogPages<Customer>(
            offset => customerRequest('POST', '/customers/search', { q, conditions: [], offset, limit: 100 }),
            workspaceScopeKey,
          ),
        ).catch(error => {
          // Users without this permission never get facts: asking again would be in vain.
          if (statusOf(error) === 403) return { items: [], total: 0 }
          throw error
        }),
      retry: onceMore,
      staleTime: FACTS_LAST,
    })),
    combine: byId,
  })
  return useMemo(() => tellApart(contacts, ({ id }) => factsOf(customers.get(id))), [contacts, customers])
}
