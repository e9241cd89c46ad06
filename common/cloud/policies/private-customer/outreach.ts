/*
 * Lists the accepted requests for social comments, outreach and automations, with the bounds of
 * their input and the types of their answers. Searches that take lists of channels are POST
 * requests with a body, so they page with `pagingNumbers` where the GET lists use `paging`. Acting
 * on a comment and uploading media go through `once`, while closing, searching, estimating and
 * reordering go through `change`. Comment actions and closing name the version that the caller
 * expects, and reordering sends a revision together with the versions of the items.
 */
import type { CommentCustomer, CommentPage, CommentReceipt } from '../../../channels/comments.ts'
import type { AutomationResources, FlowPage } from '../../../channels/flows/records.ts'
import type {
  OutreachContact,
  OutreachDetail,
  OutreachEstimate,
  OutreachFailurePage,
  OutreachPageAnswer,
  OutreachRecord,
  OutreachResources,
} from '../../../channels/outreach.ts'
import type { StoredPicture } from '../../../console/materials.ts'
import type { RecordPage } from '../../../console/records.ts'
import { sparse, trusted } from '../../answers/shapes.ts'
import { anything, exactly, list, oneOf, text, whole } from '../../request-checks.ts'
import { bare } from '../../request-rows.ts'
import {
  base64,
  type ConsoleRows,
  change,
  either,
  encoded,
  fileName,
  id,
  once,
  optionalId,
  paging,
  pagingNumbers,
  parameters,
  search,
  secondNumber,
  version,
  versions,
} from './forms.ts'

/**
 * Checks either end of the period in a comment search. Both ends are optional members there, and
 * this also accepts an explicit null, so a caller can leave an end open in two ways: by omitting
 * it or by sending null. Null needs its own test because the other branch is a check for a number
 * of seconds.
 */
const optionalSecond = (value: unknown) => value === null || secondNumber(value)

/**
 * Querying a comment and acting on it share this answer, so callers can handle the result of both
 * in one place.
 */
const receipt = { answer: sparse<CommentReceipt>() }
/**
 * Querying an outreach and closing it both answer with the record, so one handler can take either
 * result.
 */
const record = { answer: sparse<OutreachRecord>() }
/**
 * The upload and the lookup by upload key share this shape. Code that reads the id from one can
 * read it from the other, for videos and pictures alike.
 */
const medium = { answer: sparse<{ id: string }>() }

/** Comments, outreach and automations. */
export const outreach = {
  'GET /comments/resources/<xiaohongshu|wx_video>': {
    ...bare,
    answer: sparse<{ items: { id: string; name: string }[] }>(),
  },
  'GET /comments/<id>/customer': { ...bare, answer: sparse<CommentCustomer>() },
  'POST /comments/search': {
    ...change(
      exactly(
        {
          platform: oneOf('xiaohongshu', 'wx_video'),
          q: text(0, 100),
          channel_ids: list(id, 0, 100),
          states: list(oneOf('unreplied', 'replied', 'timeout'), 0, 3),
          ...pagingNumbers,
        },
        { start: optionalSecond, end: optionalSecond },
      ),
    ),
    answer: sparse<CommentPage>(),
  },
  'POST /comments/<id>/query': { ...change('none'), ...receipt },
  'POST /comments/<id>/actions': {
    ...once(
      exactly({
        expected_version: version,
        action: oneOf('private_reply', 'public_reply', 'fav', 'like'),
        text: text(0, 2000),
      }),
    ),
    ...receipt,
  },

  'GET /outreach/<auto_reach|mass_send>': {
    ...parameters({
      ...search,
      ...paging,
      plan_type: oneOf('', 'short_video', 'live'),
      channel_id: optionalId,
      status: oneOf(
        ...['', 'queued', 'pending', 'active', 'closed', 'running', 'completed', 'failed', 'cancelled', 'unknown'],
      ),
    }),
    answer: sparse<OutreachPageAnswer>(),
  },
  'GET /outreach/resources': { ...bare, answer: sparse<OutreachResources>() },
  'GET /outreach/<id>/detail': { ...bare, answer: sparse<OutreachDetail>() },
  'GET /outreach/<id>/failures': { ...parameters(paging), answer: trusted<OutreachFailurePage>() },
  'GET /outreach/media/<id>': { ...bare, answer: sparse<StoredPicture>() },
  'GET /outreach/media/uploads/<key>': { ...bare, ...medium },
  'POST /outreach/media': {
    ...once(
      either(
        exactly({ filename: fileName('mp4'), content_base64: base64(encoded['25 MiB']) }),
        exactly({ filename: fileName('png', 'jpe?g', 'gif'), content_base64: base64(encoded['10 MiB']) }),
      ),
    ),
    ...medium,
  },
  'POST /outreach/<id>/query': { ...change('none'), ...record },
  'POST /outreach/<id>/close': { ...change(exactly({ expected_version: version })), ...record },
  'POST /outreach/contacts': {
    ...change(exactly({ channel_ids: list(id, 1, 100), q: text(0, 100), ...pagingNumbers })),
    answer: sparse<RecordPage<OutreachContact>>(),
  },
  'POST /outreach/estimate': {
    ...change(
      exactly({
        channel_ids: list(id, 1, 100),
        selection: oneOf('condition', 'specific'),
        condition_mode: oneOf('any', 'all'),
        conditions: list(anything, 0, 20),
        customer_ids: list(id, 0, 10_000),
      }),
    ),
    answer: sparse<OutreachEstimate>(),
  },

  'GET /automations': {
    ...parameters({ ...search, ...paging, enabled: oneOf('true', 'false') }),
    answer: trusted<FlowPage>(),
  },
  'GET /automations/resources': { ...bare, answer: sparse<AutomationResources>() },
  'PUT /automations/order': change(
    exactly({ revision: whole(0, 1_000_000_000), versions: versions(1000, 1_000_000_000) }),
  ),
} as const satisfies ConsoleRows
