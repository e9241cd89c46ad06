import { useQuery } from '@tanstack/react-query'
import { consoleKey } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest } from '#ui/console/shared/requests/request.ts'

/** The fields of a customer that can be pushed. */
export const usePushFieldCatalog = (enabled: boolean) =>
  useQuery({
    queryKey: consoleKey('webhook-field-catalog'),
    queryFn: () => customerRequest('GET', '/webhooks/field-catalog'),
    enabled,
    retry: false,
  })
