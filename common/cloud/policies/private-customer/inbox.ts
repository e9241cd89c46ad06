/*
 * Describes the requests for conversations, their messages and their files. A file takes two
 * steps: an upload that carries the content and answers with an id, then a message that only names
 * an asset by id. Both steps need an idempotency key, as do text messages and quick replies,
 * whereas taking control of a conversation is an update without one. In message paging,
 * `before_sequence` may not start with a zero, although `limit` may.
 */
import {
  type Conversation,
  type ConversationAttachment,
  type ConversationDetail,
  type ConversationListPage,
  controlActions,
  conversationFilters,
  type MessagePage,
} from '../../../console/conversations.ts'
import type { StoredPicture } from '../../../console/materials.ts'
import type { ConsoleRecord } from '../../../console/records.ts'
import { trusted } from '../../answers/shapes.ts'
import { digits, exactly, like, oneOf, whole } from '../../request-checks.ts'
import { bare } from '../../request-rows.ts'
import {
  base64,
  both,
  type ConsoleRows,
  change,
  either,
  encoded,
  fileName,
  id,
  integer,
  named,
  once,
  optionalId,
  paging,
  parameters,
  search,
  version,
} from './forms.ts'

/**
 * The endings are parts of a regular expression, so `jpe?g` covers both `jpg` and `jpeg`, in upper
 * or lower case. The limit is 13,981,016 base64 characters, not bytes.
 */
const picture = exactly({ filename: fileName('png', 'jpe?g', 'gif'), content_base64: base64(encoded['10 MiB']) })
/**
 * The media type must agree with the ending: `a.mp4` sent as `file` fails here because of its
 * ending and as a film because of its type.
 */
const document = exactly({
  filename: fileName('pptx?', 'pdf', 'txt', 'docx?', 'xlsx?', 'csv', 'zip', 'rar', 'gz'),
  media_type: oneOf('file'),
  content_base64: base64(encoded['20 MiB']),
})
/**
 * Shares the attachment upload with `document`. The differing `media_type` values keep a body from
 * passing both checks.
 */
const film = exactly({
  filename: fileName('mp4'),
  media_type: oneOf('video'),
  content_base64: base64(encoded['20 MiB']),
})
/**
 * Used when a file is uploaded and when that upload is looked up by key, so both give the same
 * answer.
 */
const uploaded = { answer: trusted<{ id: string }>() }
/**
 * One rule for image and attachment messages. The body has no content, only the asset's id and the
 * expected version, which must be at least 1.
 */
const fileMessage = once(exactly({ asset_id: id, expected_version: integer(1) }))

/** Conversations and their messages. */
export const inbox = {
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
  'GET /conversations/<id>': { ...bare, answer: trusted<ConversationDetail>() },
  'PUT /conversations/<id>/control': {
    ...change(
      exactly(
        { expected_version: version, action: oneOf(...controlActions) },
        { staff_id: optionalId, member_id: optionalId },
      ),
    ),
    answer: trusted<Conversation>(),
  },
  'GET /conversation-resources/<channel|staff|quick_reply|field|tag|tag_group>': {
    ...bare,
    answer: trusted<{ items: ConsoleRecord[] }>(),
  },

  'GET /conversations/<id>/messages': {
    ...parameters({
      before_sequence: both(digits(1, Number.MAX_SAFE_INTEGER, 12), like(/^[1-9]/)),
      limit: paging.limit,
    }),
    answer: trusted<MessagePage>(),
  },
  'POST /conversations/<id>/messages': once(exactly({ expected_version: version, text: named(3000) })),
  'POST /conversations/<id>/quick-reply': once(
    exactly({ expected_version: version, reply_id: id, reply_version: whole(1) }),
  ),

  'POST /conversations/<id>/image-uploads': { ...once(picture), ...uploaded },
  'GET /conversations/<id>/image-uploads/<key>': { ...bare, ...uploaded },
  'POST /conversations/<id>/image-messages': fileMessage,
  'GET /conversations/<id>/images/<id>': { ...bare, answer: trusted<StoredPicture>() },
  'POST /conversations/<id>/attachment-uploads': { ...once(either(film, document)), ...uploaded },
  'GET /conversations/<id>/attachment-uploads/<key>': { ...bare, ...uploaded },
  'POST /conversations/<id>/attachment-messages': fileMessage,
  'GET /conversations/<id>/attachments/<id>': { ...bare, answer: trusted<ConversationAttachment>() },
} as const satisfies ConsoleRows
