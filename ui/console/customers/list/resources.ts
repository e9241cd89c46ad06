import { useQuery } from '@tanstack/react-query'
import type { CustomerConditionField } from '#common/console/customers.ts'
import { consoleKey } from '../../shared/requests/catalog.ts'
import { customerRequest } from '../../shared/requests/request.ts'

/** Fields of the name card that the record has under a name of its own. */
const doubles: Record<string, string> = {
  'field:tel': 'phone',
  'field:weixin': 'wechat',
  'field:remark_name': 'remark_name',
  'field:description': 'description',
  'field:manual_tag_resource': 'manual_tag_resource',
}

export function withoutDoubles(fields: readonly CustomerConditionField[]): CustomerConditionField[] {
  const keys = new Set(fields.map(({ key }) => key))
  return fields.filter(({ key }) => !keys.has(doubles[key] ?? ''))
}

/** Tags, channels and fields that customers are described with. */
export const useCustomerResources = () =>
  useQuery({
    queryKey: consoleKey('records', 'customer-resources'),
    queryFn: async () => {
      const answer = await customerRequest('GET', '/customer-resources')
      return { ...answer, fields: withoutDoubles(answer.fields) }
    },
    retry: false,
  })

export const readColumns = () => customerRequest('GET', '/customer-columns')

/** Each person's own columns, in each enterprise. */
export const columnsKey = (workspaceId: string, userId: string) =>
  consoleKey('records', 'customer-columns', workspaceId, userId)

export const useCustomerColumns = (workspaceId: string | undefined, userId: string) =>
  useQuery({
    queryKey: columnsKey(workspaceId ?? '', userId),
    queryFn: readColumns,
    enabled: workspaceId !== undefined,
    retry: false,
  })
