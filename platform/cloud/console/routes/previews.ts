/*
 * Holds trial talks with a staff member in a table of their own, apart from the shop's
 * conversations. A request loads a preview, builds a changed copy of it and stores that through
 * `put`, which raises the version. What the customer does goes through `hear`, which adds it to
 * the messages and lets `answered` add the reply before the one write. What the staff member
 * remembers is kept apart from the messages shown.
 */
import type { PlainRecord } from '#common/checks.ts'
import {
  PREVIEW_EVENTS,
  type PreviewCard,
  type StaffPreview,
  type StaffPreviewMessage,
  type StaffPreviewSent,
} from '#common/staff/preview.ts'
import type { Core } from '../../core/core.ts'
import { checkVersion, type Route, refusal } from '../../core/route.ts'
import { newId } from '../../core/secrets.ts'
import type { On } from '../console-route.ts'
import { DAY } from '../days.ts'
import { contactsIn } from '../inbox/contacts.ts'
import { type Heard, type Memory, respond } from '../staff/respond.ts'
import { staffAt } from '../staff/staff-at.ts'
import type { Files } from '../store/files.ts'
import type { Desk } from '../store/records.ts'

type Message = StaffPreviewMessage
/**
 * `at` is the time of opening in seconds, and `version` rises with each write. `data` lacks
 * `fields`, as `view` takes them from `memory`, so that they are held in one place.
 */
type Preview = {
  id: string
  workspace: string
  staff: string
  version: number
  at: number
  memory: Memory
  /** The staff member has left the rest to people. */
  ended?: boolean
  data: Required<Omit<StaffPreview['data'], 'fields'>>
}

/** An event as the talk shows it: whence the customer comes, or what the platform tells. */
function eventText({ event_type, content }: PlainRecord): string {
  // A mutual follow has a fixed text, whatever content came with it.
  if (event_type === 'event_redbook_platform_event') return '互相关注'
  // Joins the event's name and its content, and leaves out the colon if either is empty or the
  // type is unknown.
  const name = PREVIEW_EVENTS.find(([type]) => type === event_type)?.[1]
  return [name, String(content).trim()].filter(Boolean).join('：')
}

/** Where somebody talks to a staff member as a customer would, for a day. */
export const previewRoutes = (on: On, { store }: Pick<Core, 'store'>, files: Files): Route[] => {
  const previews = store.table<Preview>('console-previews')
  const create = { create: true }
  // `now` is in milliseconds and `at` in seconds. A preview that is exactly a day old can still be
  // used.
  const isOver = ({ at }: Preview, now: number) => now / 1000 - at > DAY

  // A preview of another workspace gets the same answer as one that doesn't exist, so its
  // existence isn't given away.
  function get({ workspace, now }: Desk, id: string): Preview {
    const preview = previews.get(id)
    if (preview?.workspace !== workspace.id) throw refusal(404, '预览不存在，请重新打开')
    if (isOver(preview, now)) throw refusal(410, '预览已过期，请重新打开')
    return preview
  }
  // The only way a preview is written, so each change raises the version once. A new preview is
  // made with version 0 and first shown with 1.
  const put = (preview: Preview) => view(previews.put({ ...preview, version: preview.version + 1 }))
  const view = ({ id, version, data, memory }: Preview): StaffPreview => ({
    id,
    version,
    data: { ...data, fields: memory.fields },
  })

  /** The staff member's part, after whatever the customer has just done. */
  function answered(desk: Desk, preview: Preview, heard: Heard): Preview {
    // Returns a copy and stores nothing, which is left to the caller. After the staff member has
    // left, `respond` isn't called and the memory stays as it was, so each further message gets
    // just the notice of leaving.
    const { staff: id, data, memory: before, ended: hasEnded } = preview
    // The staff record is read at each turn, so changes to it take effect in the middle of a talk.
    const staff = staffAt(desk, files, desk.records.get('staff', id), { preview: data.card_type })
    const {
      says,
      memory,
      leaves: ended,
    } = hasEnded ? { says: [], memory: before, leaves: true } : respond(staff, before, heard)
    const messages: Message[] = says.map(said => ({ role: 'assistant', ...said }))
    if (ended) messages.push({ role: 'assistant', content: 'AI 停止接待', message_type: 'event' })
    return { ...preview, memory, ended, data: { ...data, messages: [...data.messages, ...messages] } }
  }
  function hear(
    desk: Desk,
    preview: Preview,
    key: string | null,
    heard: Heard & Pick<Message, 'asset_id'>,
  ): StaffPreviewSent {
    if (!preview.data.started) throw refusal(409, '请先开始对话')
    const { type: message_type, content, asset_id } = heard
    const { data } = preview
    // The customer's message is added before `answered` runs, so that the replies come after it.
    const messages = [...data.messages, { role: 'user', content, message_type, asset_id }]
    // Notes the request under its key as succeeded. It is stored in the same write as the
    // messages, so neither is there without the other.
    const requests = { ...data.requests, [String(key)]: { status: 'succeeded' as const } }
    const now = answered(desk, { ...preview, data: { ...data, messages, requests } }, heard)
    return { preview: put(now), status: 'succeeded' }
  }
  /** As before its first word. */
  const anew = (preview: Preview, started: boolean): Preview => ({
    ...preview,
    memory: { fields: {} },
    ended: false,
    data: { ...preview.data, messages: [], started, requests: {} },
  })

  return [
    on('POST', '/previews', (desk, { body }) => {
      const { id: staff } = desk.records.get('staff', body.staff_id)
      // Previews that are over, of any workspace, are cleared away when somebody opens a new one.
      for (const old of previews.all()) if (isOver(old, desk.now)) previews.remove(old.id)
      const data: Preview['data'] = { messages: [], started: false, card_type: '', requests: {} }
      const at = Math.floor(desk.now / 1000)
      return put({ id: newId(), workspace: desk.workspace.id, staff, version: 0, at, memory: { fields: {} }, data })
    }),
    on('GET', '/previews/<id>', (desk, { params }) => view(get(desk, params.id))),
    on('PUT', '/previews/<id>', (desk, { params, body }) => {
      const preview = get(desk, params.id)
      checkVersion(body.expected_version, preview.version)
      // The card type is taken with every action, and a body without one clears it.
      const data = { ...preview.data, card_type: (body.card_type ?? '') as PreviewCard }
      const chosen = { ...preview, data }
      switch (body.action) {
        case 'start':
          // Starting empties the talk and the memory, then lets the staff member speak first.
          return put(answered(desk, anew(chosen, true), { type: 'start', content: '' }))
        case 'reset':
          // Empties the talk as well, but without a greeting, and messages are refused until the
          // next start.
          return put(anew(chosen, false))
        case 'delete_message':
          // Takes the message out of the talk shown but not out of the memory, so what the staff
          // member learned from it stays. An index that matches no message removes nothing.
          return put({
            ...chosen,
            data: { ...data, messages: data.messages.filter((_, index) => index !== body.message_index) },
          })
        default:
          return put(chosen)
      }
    }),
    on(
      'POST',
      '/previews/<id>/messages',
      (desk, { params, body, key }) => {
        const content = String(body.text)
        return hear(desk, get(desk, params.id), key, { type: 'text', content, ...contactsIn(desk.records, content) })
      },
      create,
    ),
    on(
      'POST',
      '/previews/<id>/images',
      async (desk, { params, body, key }) => {
        // Checked before the picture is stored, so that a request with an old version leaves no
        // file behind.
        checkVersion(body.expected_version, get(desk, params.id).version)
        const { id: asset_id } = await files.picture(desk.workspace, body)
        // The preview is read again, because it may have changed while the picture was awaited.
        return hear(desk, get(desk, params.id), key, { type: 'image', content: '', asset_id })
      },
      create,
    ),
    on(
      'POST',
      '/previews/<id>/events',
      (desk, { params, body, key }) => {
        const preview = get(desk, params.id)
        checkVersion(body.expected_version, preview.version)
        // Earlier events don't count as writing: after a mutual follow alone, the next event is
        // still marked as first.
        const hasWritten = preview.data.messages.some(
          ({ role, message_type }) => role === 'user' && message_type !== 'event',
        )
        return hear(desk, preview, key, { type: 'event', content: eventText(body), isFirst: !hasWritten })
      },
      create,
    ),
    on('GET', '/previews/<id>/images/<asset>', ({ workspace }, { params }) => files.whole(workspace, params.asset)),
  ]
}
