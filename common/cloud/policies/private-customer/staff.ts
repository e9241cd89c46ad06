/*
 * Declares the accepted requests for AI staff, the knowledge they use and the previews in which
 * they are tried out. A preview is created for one member of staff, then changed by its id and
 * sent messages, pictures or events. Creating and configuring go through `change`, while whatever
 * is sent into the conversation, like a document upload, goes through `once`. Bodies whose members
 * depend on an action or event type are written as alternatives with `either`, so each combination
 * has its own complete check.
 */
import type { StoredPicture } from '../../../console/materials.ts'
import type { ConsoleRecord, RecordPage } from '../../../console/records.ts'
import type { DocumentDownload, ReferenceLearning, SpaceStaffBinding } from '../../../staff/knowledge.ts'
import type { StaffPreview, StaffPreviewSent } from '../../../staff/preview.ts'
import type { AiStaff } from '../../../staff/records.ts'
import type { SmartTask } from '../../../staff/tasks.ts'
import { trusted } from '../../answers/shapes.ts'
import { exactly, flag, like, list, oneOf, text, whole } from '../../request-checks.ts'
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
  idList,
  integer,
  named,
  once,
  paging,
  parameters,
  revision,
  search,
  version,
  versions,
} from './forms.ts'

/**
 * Covers png, jpg and jpeg, since the `e` in the pattern is optional.
 */
const pictureNames = fileName('png', 'jpe?g')

/**
 * Builds the check for one event type, because each type has its own rule for the content. The
 * cast relies on `text` having passed first. The rule sees trimmed text, so " mutual_follow " with
 * spaces around it passes for the platform event.
 */
const event = (type: string, content: (text: string) => boolean) =>
  exactly({
    event_type: oneOf(type),
    content: both(text(0, 2000), value => content((value as string).trim())),
    expected_version: version,
  })

/**
 * Spread into both forms of a preview change, so neither passes without the expected version.
 */
const previewChange = { expected_version: integer(1) }
/**
 * Optional in both forms of a preview change, and null is accepted besides the listed words.
 * `message_index` stays out because the forms differ: deleting needs one from 0 to 199, while the
 * other actions tolerate any value.
 */
const previewOptions = {
  card_type: (value: unknown) => value === null || oneOf('', 'xiaohongshu', 'douyin', 'douyin_local')(value),
}

/**
 * Creating, reading and changing a preview all answer with it.
 */
const preview = { answer: trusted<StaffPreview>() }
/**
 * Shared by messages, pictures and events, the three ways to send something into a preview.
 */
const previewSent = { answer: trusted<StaffPreviewSent>() }

/** AI staff, their knowledge, and test conversations. */
export const staff = {
  'GET /staff-field-catalog': { ...bare, answer: trusted<{ items: ConsoleRecord[] }>() },
  'GET /smart-tasks': {
    ...parameters({
      ...search,
      ...paging,
      task_type: oneOf('', 'public', 'custom'),
      staff_id: id,
      action: oneOf('', 'message', 'pause'),
      trigger: oneOf('', 'keyword', 'intent', 'note_card', 'image', 'event'),
    }),
    answer: trusted<RecordPage<SmartTask>>(),
  },
  'PUT /staff/<id>/public-tasks': {
    ...change(exactly({ action: oneOf('add', 'remove'), staff_version: version, task_versions: versions(100) })),
    answer: trusted<AiStaff>(),
  },

  'GET /reference-learning': { ...bare, answer: trusted<ReferenceLearning>() },
  'PUT /reference-learning': {
    ...change(
      exactly({
        expected_version: whole(0),
        items: both(list(exactly({ channel_id: id, enabled: flag }), 0, 1000), value => {
          // A channel may appear once, since two entries could disagree on `enabled`. Channels a,
          // b, a give three entries but a set of two, so the body fails. An empty list passes with
          // zero on both sides.
          const channels = (value as { channel_id: string }[]).map(({ channel_id }) => channel_id)
          return new Set(channels).size === channels.length
        }),
      }),
    ),
    answer: trusted<ReferenceLearning>(),
  },
  'GET /knowledge-spaces/<id>/staff': { ...bare, answer: trusted<SpaceStaffBinding>() },
  'PUT /knowledge-spaces/<id>/staff': {
    ...change(exactly({ expected_revision: revision, staff_ids: idList(0, 100) })),
    answer: trusted<SpaceStaffBinding>(),
  },
  'POST /knowledge-spaces/<id>/documents': {
    ...once(
      exactly({
        filename: both(fileName('md', 'txt', 'docx?', 'pdf', 'xlsx?', 'csv'), like(/^[^\0-\x1f]*$/)),
        content_base64: base64(encoded['20 MiB']),
      }),
    ),
    answer: trusted<ConsoleRecord>(),
  },

  'GET /knowledge-documents/<id>/download': { ...bare, answer: trusted<DocumentDownload>() },

  'POST /previews': { ...change(exactly({ staff_id: id })), ...preview },
  'GET /previews/<id>': { ...bare, ...preview },
  'GET /previews/<id>/images/<id>': { ...bare, answer: trusted<StoredPicture>() },
  'PUT /previews/<id>': {
    ...change(
      either(
        exactly(
          { ...previewChange, action: oneOf('start', 'reset', 'configure') },
          { ...previewOptions, message_index: () => true },
        ),
        exactly({ ...previewChange, action: oneOf('delete_message'), message_index: whole(0, 199) }, previewOptions),
      ),
    ),
    ...preview,
  },
  'POST /previews/<id>/messages': { ...once(exactly({ text: named(2000) })), ...previewSent },
  'POST /previews/<id>/images': {
    ...once(
      exactly({ filename: pictureNames, content_base64: base64(encoded['10 MiB']), expected_version: integer(1) }),
    ),
    ...previewSent,
  },
  'POST /previews/<id>/events': {
    ...once(
      either(
        event('event_douyin_im_enter', content => content === ''),
        event('event_redbook_im_enter', content => content !== ''),
        event('event_redbook_platform_event', content => content === 'mutual_follow'),
      ),
    ),
    ...previewSent,
  },
} as const satisfies ConsoleRows
