/*
 * Links AI staff to tasks and knowledge spaces, keeps the documents they draw on, and runs test
 * conversations with them. The linking routes compare versions or a revision before they write,
 * then answer with what is stored afterwards. A preview lives in its own table rather than in the
 * workspace's records: each action builds a changed copy, lets the staff member answer where that
 * is due, and stores it with the next version. What the staff member remembers travels in the
 * preview from one answer to the next.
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
import { type OnRequest, pageOf } from '../console-route.ts'
import { DAY } from '../days.ts'
import type { Files } from '../files.ts'
import { contactsIn } from '../inbox/contacts.ts'
import { inOrder, recordView } from '../kinds.ts'
import type { Session } from '../records.ts'
import { type CustomerAction, type Memory, respond } from '../staff/respond.ts'
import { bindingOf, bindStaff, learningOf, linkTask, setLearning, staffAt, staffOf } from '../staff/staff-records.ts'

/** The tasks, knowledge spaces and customer fields of AI staff. */
export const staffRoutes = (on: OnRequest): Route[] => [
  on('GET', '/smart-tasks', (session, { query }) => {
    // A missing parameter becomes an empty string, which `fits` takes as no filter. The name
    // search needs no such case, since every name includes the empty string.
    const ask = (name: string) => query.get(name) ?? ''
    const fits = (wanted: string, value: unknown) => !wanted || wanted === value
    const rows = inOrder(session, 'smart_task').filter(
      task =>
        task.name.toLowerCase().includes(ask('q').toLowerCase()) &&
        fits(ask('task_type'), task.data.type) &&
        fits(ask('action'), task.data.action) &&
        fits(ask('trigger'), task.data.trigger) &&
        (!ask('staff_id') || staffOf(task).includes(ask('staff_id'))),
    )
    const { items, total } = pageOf(rows, query)
    return { items: items.map(row => recordView(session.records, row)), total }
  }),
  on('PUT', '/staff/<id>/public-tasks', ({ records }, { params, body }) => {
    const staff = records.get('staff', params.id)
    checkVersion(body.staff_version, staff.version)
    // This goes through all tasks before the first one is linked, so a stale version or a task
    // that isn't public refuses the request with no task changed.
    const tasks = Object.entries(body.task_versions as PlainRecord).map(([id, version]) => {
      const task = records.get('smart_task', id)
      checkVersion(version, task.version)
      if (task.data.type !== 'public') throw refusal(422, '专属任务只属于一位AI员工')
      return task
    })
    for (const task of tasks) linkTask(records, task, staff.id, body.action === 'add')
    return recordView(records, records.save(staff, staff.version, {}))
  }),
  on('GET', '/staff-field-catalog', session => ({
    items: inOrder(session, 'field').map(field => recordView(session.records, field)),
  })),

  on('GET', '/knowledge-spaces/<id>/staff', ({ records }, { params }) =>
    bindingOf(records, records.get('knowledge_space', params.id).id),
  ),
  on('PUT', '/knowledge-spaces/<id>/staff', ({ records }, { params, body }) => {
    const { id } = records.get('knowledge_space', params.id)
    // The revision is that of the space's staff links, not the version of the space itself, so
    // editing the space elsewhere isn't what this compares.
    if (body.expected_revision !== bindingOf(records, id).revision) throw refusal(409, '关联已在别处更新，请刷新后重试')
    bindStaff(records, id, body.staff_ids as string[])
    return bindingOf(records, id)
  }),
]

/** The documents in knowledge spaces, and the references learnt from notes. */
export const knowledgeRoutes = (on: OnRequest, files: Files): Route[] => [
  on(
    'POST',
    '/knowledge-spaces/<id>/documents',
    ({ workspace, records, userId }, { params, body }) => {
      const { id: space_id } = records.get('knowledge_space', params.id)
      // media_type comes after the body's fields, so a client can't have the upload treated as
      // another type. The record keeps only the asset id and the size; the download route follows
      // that id to the content.
      const { id: asset_id, name, size: bytes } = files.file(workspace, { ...body, media_type: 'file' })
      return recordView(
        records,
        records.add('knowledge_document', name, { space_id, asset_id, bytes }, { owner: userId }),
      )
    },
    { create: true },
  ),
  on('GET', '/knowledge-documents/<id>/download', ({ workspace, records }, { params }) => {
    const { name, data } = records.get('knowledge_document', params.id)
    const file = files.whole(workspace, String(data.asset_id))
    return { filename: name, content_base64: file.content_base64, sha256: file.data.sha256 }
  }),

  on('GET', '/reference-learning', ({ records }) => learningOf(records).view),
  on('PUT', '/reference-learning', (session, { body }) => {
    // The version is checked against a fresh read, and the answer is read once more after the
    // change, so the client gets the version to send next.
    checkVersion(body.expected_version, learningOf(session.records).view.version)
    setLearning(session, body.items as { channel_id: string; enabled: boolean }[])
    return learningOf(session.records).view
  }),
]

type Message = StaffPreviewMessage
type Preview = {
  id: string
  workspace: string
  staff: string
  version: number
  /**
   * Seconds, set once on creation. Later messages don't move it, so the day counts from the
   * opening and not from the last use.
   */
  at: number
  memory: Memory
  /** The staff member has handed the conversation to people. */
  ended?: boolean
  /**
   * The fields are left out because `view` takes them from the memory, which keeps a single copy
   * of them.
   */
  data: Required<Omit<StaffPreview['data'], 'fields'>>
}

/** An event as the conversation shows it: where the customer comes from, or a platform's notice. */
function eventText({ event_type, content }: PlainRecord): string {
  // This event has a fixed text, and its content is ignored.
  if (event_type === 'event_redbook_platform_event') return '互相关注'
  const name = PREVIEW_EVENTS.find(([type]) => type === event_type)?.[1]
  // Empty parts are dropped before joining: an unknown type leaves just the content, and blank
  // content just the name, without a stray colon.
  return [name, String(content).trim()].filter(Boolean).join('：')
}

/** Test conversations with a staff member. They expire after a day. */
export const previewRoutes = (on: OnRequest, { store }: Pick<Core, 'store'>, files: Files): Route[] => {
  const previews = store.table<Preview>('console-previews')
  const create = { create: true }
  // The session's clock runs in milliseconds, while `at` and DAY are in seconds. A preview made at
  // second 1,000 is over once the clock passes 87,400,000.
  const isOver = ({ at }: Preview, now: number) => now / 1000 - at > DAY

  function get({ workspace, now }: Session, id: string): Preview {
    const preview = previews.get(id)
    // The table is shared by all workspaces, so the owner is compared here. A foreign preview
    // looks like a missing one, while an expired one gets its own status, 410.
    if (preview?.workspace !== workspace.id) throw refusal(404, '预览不存在，请重新打开')
    if (isOver(preview, now)) throw refusal(410, '预览已过期，请重新打开')
    return preview
  }
  // Every change is stored through here, which raises the version by one. A new preview starts at
  // 0 and is therefore first seen as version 1.
  const put = (preview: Preview) => view(previews.put({ ...preview, version: preview.version + 1 }))
  const view = ({ id, version, data, memory }: Preview): StaffPreview => ({
    id,
    version,
    data: { ...data, fields: memory.fields },
  })

  /** Adds the staff member's answer to the tester's last action. */
  function answered(session: Session, preview: Preview, heard: CustomerAction): Preview {
    const { staff: id, data, memory: before, ended: hasEnded } = preview
    // The staff record is read for each answer, so an edit to the staff member shows in the
    // running preview from the next message on.
    const staff = staffAt(session, files, session.records.get('staff', id), { preview: data.card_type })
    // Once the staff member has left, `respond` is no longer asked and the memory stays as it was.
    // Each further message then gets only the notice that the AI has stopped, until the preview is
    // started anew or reset.
    const {
      says,
      memory,
      leaves: ended,
    } = hasEnded ? { says: [], memory: before, leaves: true } : respond(staff, before, heard)
    const messages: Message[] = says.map(said => ({ role: 'assistant', ...said }))
    if (ended) messages.push({ role: 'assistant', content: 'AI 停止接待', message_type: 'event' })
    // Returns a copy and stores nothing; the caller passes it to `put`, so a message and its
    // answer count as one version.
    return { ...preview, memory, ended, data: { ...data, messages: [...data.messages, ...messages] } }
  }
  function receiveMessage(
    session: Session,
    preview: Preview,
    key: string | null,
    heard: CustomerAction & Pick<Message, 'asset_id'>,
  ): StaffPreviewSent {
    // Only the start action sets this flag, and reset clears it again.
    if (!preview.data.started) throw refusal(409, '请先开始对话')
    const { type: message_type, content, asset_id } = heard
    const { data } = preview
    const messages = [...data.messages, { role: 'user', content, message_type, asset_id }]
    // The request's key is recorded in the same write as the message, so the view that comes back
    // already lists it as succeeded.
    const requests = { ...data.requests, [String(key)]: { status: 'succeeded' as const } }
    // The tester's message has to be in the list before `answered` runs, because that appends the
    // answers at its end.
    const now = answered(session, { ...preview, data: { ...data, messages, requests } }, heard)
    return { preview: put(now), status: 'succeeded' }
  }
  /** The preview without its messages. */
  const anew = (preview: Preview, started: boolean): Preview => ({
    ...preview,
    memory: { fields: {} },
    ended: false,
    data: { ...preview.data, messages: [], started, requests: {} },
  })

  return [
    on('POST', '/previews', (session, { body }) => {
      const { id: staff } = session.records.get('staff', body.staff_id)
      // Opening a preview also clears out the expired ones of every workspace. Reading an expired
      // preview only refuses it and leaves it stored.
      for (const old of previews.all()) if (isOver(old, session.now)) previews.remove(old.id)
      const data: Preview['data'] = { messages: [], started: false, card_type: '', requests: {} }
      const at = Math.floor(session.now / 1000)
      return put({ id: newId(), workspace: session.workspace.id, staff, version: 0, at, memory: { fields: {} }, data })
    }),
    on('GET', '/previews/<id>', (session, { params }) => view(get(session, params.id))),
    on('PUT', '/previews/<id>', (session, { params, body }) => {
      const preview = get(session, params.id)
      checkVersion(body.expected_version, preview.version)
      // The card type is taken from every PUT, whatever its action, so a request without one sets
      // it back to empty.
      const data = { ...preview.data, card_type: (body.card_type ?? '') as PreviewCard }
      const chosen = { ...preview, data }
      switch (body.action) {
        case 'start':
          // The history and memory are wiped first, then the staff member may speak before the
          // tester has written anything. The start action itself doesn't appear as a message.
          return put(answered(session, anew(chosen, true), { type: 'start', content: '' }))
        case 'reset':
          return put(anew(chosen, false))
        // Only the shown message goes: the memory keeps what was learnt from it. An index outside
        // the list removes nothing, yet the version still rises.
        case 'delete_message':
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
      (session, { params, body, key }) => {
        const content = String(body.text)
        return receiveMessage(session, get(session, params.id), key, {
          type: 'text',
          content,
          ...contactsIn(session.records, content),
        })
      },
      create,
    ),
    on(
      'POST',
      '/previews/<id>/images',
      async (session, { params, body, key }) => {
        // Checked before the upload, so that a stale request doesn't store a picture.
        checkVersion(body.expected_version, get(session, params.id).version)
        const { id: asset_id } = await files.picture(session.workspace, body)
        // The preview is read again because others may have changed it while the picture was being
        // stored. Going on with the earlier copy would overwrite their messages.
        return receiveMessage(session, get(session, params.id), key, { type: 'image', content: '', asset_id })
      },
      create,
    ),
    on(
      'POST',
      '/previews/<id>/events',
      (session, { params, body, key }) => {
        const preview = get(session, params.id)
        checkVersion(body.expected_version, preview.version)
        // Events don't count as writing. After two events and no text the next event is still the
        // first; after one text or picture it no longer is.
        const hasWritten = preview.data.messages.some(
          ({ role, message_type }) => role === 'user' && message_type !== 'event',
        )
        return receiveMessage(session, preview, key, { type: 'event', content: eventText(body), isFirst: !hasWritten })
      },
      create,
    ),
    on('GET', '/previews/<id>/images/<asset>', ({ workspace }, { params }) => files.whole(workspace, params.asset)),
  ]
}
