import type { HeartfeltJobOptions } from '#common/heartfelt/options.ts'
import { callCloud } from '#ui/creation/cloud/call-cloud.ts'

export const heartfeltApi = {
  catalog: () => callCloud('GET', '/v1/heartfelt/catalog'),
  preview: (options: HeartfeltJobOptions) => callCloud('POST', '/v1/heartfelt/preview', { options }),
  evidence: (id: string) => callCloud('GET', `/v1/heartfelt/library/${id}`),
}
