/*
 * Lists GET requests for conversations, customers, the team, settings, exports and usage. Rows
 * built on `bare` describe what varies in their key, including a query part such as `after`, while
 * the others check named query parameters through `parameters`, `withParameters` or `span`. Where
 * an `answer` is present, it gives callers the type of the response; rows without one carry no
 * such type. The paging and search checks come from the shared forms, so the lists here follow the
 * same limits.
 */
import type { RolesAnswer, TeamMemberPage, TeamOperationAnswer, TeamSettings } from '../../../channels/team.ts'
import type { ConsoleAccess, ConsoleEvents, Workspace } from '../../../console/access.ts'
import {
  type ConsoleMember,
  type ConversationDetail,
  type ConversationListPage,
  conversationFilters,
  type HistoryPage,
  type MessagePage,
} from '../../../console/conversations.ts'
import type { CustomerColumns, CustomerResources, ExportFile, ExportTask } from '../../../console/customers.ts'
import type { DashboardData } from '../../../console/dashboard.ts'
import type { ConversationAttachment, StoredPicture } from '../../../console/files.ts'
import type { ConsoleRecord, RecordPage } from '../../../console/records.ts'
import type { ConversationSetting, Exclusions, Thresholds } from '../../../console/settings.ts'
import type { UsageData } from '../../../console/usage.ts'
import { bare } from '../../allow-list/rows.ts'
import { digits, exactly, like, oneOf } from '../../allow-list/rules.ts'
import { trusted } from '../../answers/shapes.ts'
import {
  both,
  type ConsoleRows,
  either,
  id,
  optionalId,
  paging,
  parameters,
  search,
  second,
  withParameters,
} from './forms.ts'

/** From one second to another, at most so many later. */
const span = (most: number) => ({
  ...bare,
  query: both(exactly({ start: second, end: second }), value => {
    // The cast relies on the check before it, which established both members. Query values are
    // strings and must become numbers first, because as text "999" would sort after "1000". Equal
    // seconds pass, and the limit itself is included: with 31,536,000 allowed, 1700000000 to
    // 1731536000 passes, one second more fails, and so does an end before the start.
    const { start, end } = value as { start: string; end: string }
    return Number(end) >= Number(start) && Number(end) - Number(start) <= most
  }),
})

/**
 * Shared by the two record lists. Knowledge documents have a row of their own because their list
 * also takes a `space_id`, which the general row doesn't name.
 */
const readRecords = trusted<RecordPage>()

/**
 * Some rows hold rules that are easy to miss. The conversation filters come from
 * `conversationFilters`, so a value added there is accepted here without an edit.
 * `before_sequence` must begin with a digit from 1 to 9, so "42" can pass but "042" and "0" can't.
 * `group_id` of the team members takes the word `ungrouped` as well as an id. The usage period may
 * span 365 * 86,400 = 31,536,000 seconds, which is 365 days.
 */
export const reads = {
  'GET /capabilities': { ...bare, answer: trusted<ConsoleAccess>() },
  'GET /workspaces': { ...bare, answer: trusted<{ items: Workspace[] }>() },
  'GET /summary': bare,
  'GET /dashboard': { ...bare, answer: trusted<DashboardData>() },
  'GET /members': { ...bare, answer: trusted<{ items: ConsoleMember[] }>() },
  'GET /roles': { ...bare, answer: trusted<RolesAnswer>() },
  'GET /reports/resources': { ...bare, answer: trusted<{ items: { id: string; name: string }[] }>() },
  'GET /customer-resources': { ...bare, answer: trusted<CustomerResources>() },
  'GET /customer-columns': { ...bare, answer: trusted<CustomerColumns>() },
  'GET /exports/customers': bare,
  'GET /events': { ...bare, answer: trusted<ConsoleEvents>() },
  'GET /events?after=<[0-9]{1,12}>': { ...bare, answer: trusted<ConsoleEvents>() },
  'GET /records/<record-kind>/<id>': { ...bare, answer: trusted<ConsoleRecord>() },
  'GET /conversations/<id>': { ...bare, answer: trusted<ConversationDetail>() },
  'GET /conversations/<id>/images/<id>': { ...bare, answer: trusted<StoredPicture>() },
  'GET /conversations/<id>/image-uploads/<key>': { ...bare, answer: trusted<{ id: string }>() },
  'GET /conversations/<id>/attachment-uploads/<key>': { ...bare, answer: trusted<{ id: string }>() },
  'GET /conversations/<id>/attachments/<id>': { ...bare, answer: trusted<ConversationAttachment>() },
  'GET /conversation-resources/<channel|staff|quick_reply|field|tag|tag_group>': {
    ...bare,
    answer: trusted<{ items: ConsoleRecord[] }>(),
  },
  'GET /customer-exports/<id>/download': { ...bare, answer: trusted<ExportFile>() },
  'GET /team/settings': { ...bare, answer: trusted<TeamSettings>() },
  'GET /team/operations/<key>': { ...bare, answer: trusted<TeamOperationAnswer>() },
  'GET /settings/conversation_rules': { ...bare, answer: trusted<ConversationSetting<Thresholds>>() },
  'GET /settings/clue_identify': { ...bare, answer: trusted<ConversationSetting<Exclusions>>() },
  'GET /usage/features': bare,
  'GET /usage/exports': { ...bare, answer: trusted<{ items: ExportTask[] }>() },
  'GET /usage/exports/<id>/download': { ...bare, answer: trusted<ExportFile>() },
  'GET /tasks': parameters({ conversation_id: id, limit: paging.limit }),
  'GET /records/knowledge_document': { ...parameters({ ...search, ...paging, space_id: id }), answer: readRecords },
  'GET /records/<listed-record-kind>': { ...parameters({ ...search, ...paging }), answer: readRecords },
  'GET /conversations': {
    ...parameters({
      ...search,
      ...paging,
      filter: oneOf(...conversationFilters),
      channel_id: id,
      member_id: id,
      spoken: oneOf('yes', 'no'),
      with_ai: oneOf('yes', 'no'),
      ai_status: oneOf('active', 'closed'),
    }),
    answer: trusted<ConversationListPage>(),
  },
  'GET /conversations/<id>/messages': {
    ...parameters({
      before_sequence: both(digits(1, Number.MAX_SAFE_INTEGER, 12), like(/^[1-9]/)),
      limit: paging.limit,
    }),
    answer: trusted<MessagePage>(),
  },
  'GET /customers/<id>/history': {
    ...parameters({ before_id: id, conversation_id: id, limit: paging.limit }),
    answer: trusted<HistoryPage>(),
  },
  'GET /customer-exports': { ...parameters(paging), answer: trusted<RecordPage<ExportTask>>() },
  'GET /task-note-catalog': withParameters({ channel_id: id }, search),
  'GET /smart-cards': parameters({ ...search, ...paging, channel_id: optionalId }),
  'GET /team/members': {
    ...parameters({ ...search, ...paging, group_id: either(oneOf('ungrouped'), id) }),
    answer: trusted<TeamMemberPage>(),
  },
  'GET /usage': { ...span(365 * 86_400), answer: trusted<UsageData>() },
} as const satisfies ConsoleRows
