import { exactly, flag, like, list, oneOf, text, whole } from '../../allow-list/rules.ts'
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
  revision,
  version,
  versions,
} from './forms.ts'

const scope = oneOf('enterprise', 'personal')
const pictureNames = fileName('png', 'jpe?g')

const event = (type: string, content: (text: string) => boolean) =>
  exactly({
    event_type: oneOf(type),
    content: both(text(0, 2000), value => content((value as string).trim())),
    expected_version: version,
  })

const previewChange = { expected_version: integer(1) }
const previewOptions = {
  card_type: (value: unknown) => value === null || oneOf('', 'xiaohongshu', 'douyin', 'douyin_local')(value),
}

/** Shared materials, AI staff, what they know, and trying them out. */
export const staff = {
  'POST /material-assets': once(exactly({ filename: pictureNames, content_base64: base64(encoded['5 MiB']), scope })),
  'POST /material-assets/from-url': once(exactly({ url: both(text(0, 2048), like(/^https:\/\//)), scope })),
  'PUT /materials/<tag_group|tag|quick_group|quick_reply|field>/order': change(exactly({ versions: versions(100) })),

  'PUT /staff/<id>/public-tasks': change(
    exactly({ action: oneOf('add', 'remove'), staff_version: version, task_versions: versions(100) }),
  ),
  'PUT /reference-learning': change(
    exactly({
      expected_version: whole(0),
      items: both(list(exactly({ channel_id: id, enabled: flag }), 0, 1000), value => {
        const channels = (value as { channel_id: string }[]).map(({ channel_id }) => channel_id)
        return new Set(channels).size === channels.length
      }),
    }),
  ),
  'PUT /knowledge-spaces/<id>/staff': change(exactly({ expected_revision: revision, staff_ids: idList(0, 100) })),
  'POST /knowledge-spaces/<id>/documents': once(
    exactly({
      filename: both(fileName('md', 'txt', 'docx?', 'pdf', 'xlsx?', 'csv'), like(/^[^\0-\x1f]*$/)),
      content_base64: base64(encoded['20 MiB']),
    }),
  ),

  'POST /previews': change(exactly({ staff_id: id })),
  'PUT /previews/<id>': change(
    either(
      exactly(
        { ...previewChange, action: oneOf('start', 'reset', 'configure') },
        { ...previewOptions, message_index: () => true },
      ),
      exactly({ ...previewChange, action: oneOf('delete_message'), message_index: whole(0, 199) }, previewOptions),
    ),
  ),
  'POST /previews/<id>/messages': once(exactly({ text: named(2000) })),
  'POST /previews/<id>/images': once(
    exactly({ filename: pictureNames, content_base64: base64(encoded['10 MiB']), expected_version: integer(1) }),
  ),
  'POST /previews/<id>/events': once(
    either(
      event('event_douyin_im_enter', content => content === ''),
      event('event_redbook_im_enter', content => content !== ''),
      event('event_redbook_platform_event', content => content === 'mutual_follow'),
    ),
  ),
} as const satisfies ConsoleRows
