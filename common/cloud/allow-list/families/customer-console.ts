import type { Family } from '../../request-rows.ts'

const MiB = 1024 * 1024
/** Films and files arrive inside the answer, on a slow line, too. */
const LARGE_ANSWER_MS = 300_000

/** Size and time limits of the customer-service console. Its allowed requests are in policies/private-customer. */
export const customerConsole = {
  rows: {},
  limits: {
    '/v1/private-customer/outreach/media': { size: 35 * MiB },
    '/v1/private-customer/outreach/media/<id>': { time: LARGE_ANSWER_MS },
    '/v1/private-customer/knowledge-spaces/<id>/documents': { size: 28 * MiB, time: 60_000 },
    '/v1/private-customer/knowledge-documents/<id>/download': { time: 60_000 },
    '/v1/private-customer/conversations/<id>/attachment-uploads': { size: 28 * MiB },
    '/v1/private-customer/conversations/<id>/attachments/<id>': { time: LARGE_ANSWER_MS },
    '/v1/private-customer/conversations/<id>/image-uploads': { size: 14 * MiB },
    '/v1/private-customer/previews/<id>/images': { size: 14 * MiB, time: 60_000 },
    '/v1/private-customer/previews/<id>/messages': { time: 60_000 },
    '/v1/private-customer/material-assets': { size: 7 * MiB },
    '/v1/private-customer/records/knowledge_document*': { size: 8 * MiB },
    '/v1/private-customer/settings/clue_identify': { size: 24 * MiB },
    '/v1/private-customer/*': { size: 110_000 },
  },
} as const satisfies Family
