/*
 * Sends quick replies, pictures and files from the shop's people into conversations. Files take
 * two requests: an upload stores the file and returns its view, then a message refers to it by
 * `asset_id`. Sending goes through `sendingIn`, which gets the version that the caller expects,
 * and then through `say`, which returns the conversation with the new message at its end.
 */
import type { PlainRecord } from '#common/checks.ts'
import type { MessageData } from '#common/console/conversations.ts'
import type { Core } from '../../core/core.ts'
import { type Route, refusal } from '../../core/route.ts'
import { type On, storedUnder } from '../console-route.ts'
import { say } from '../inbox/talks.ts'
import type { Files } from '../store/files.ts'
import type { Desk } from '../store/records.ts'
import { sendingIn } from './inbox.ts'

/** The text of a formatted message without its form, for lists. */
const plainText = (html: string) =>
  html
    .replace(/<(?:br|\/p|\/div)\b[^>]*>/gi, ' ')
    .replace(/<[^>]*>/g, '')
    .replace(/&nbsp;/g, ' ')
    .replace(/&lt;/g, '<')
    .replace(/&gt;/g, '>')
    .replace(/&quot;/g, '"')
    .replace(/&amp;/g, '&')
    .trim()

/**
 * `content` is the plain text, and `data` holds what is needed to show the message in its own
 * form.
 */
type Said = { content: string; data: MessageData }

/** One message of a quick reply as the customer gets it. */
function saidBy({ records }: Desk, { type, text = '', asset_id, card_id, channel_id }: PlainRecord): Said {
  if (type === 'image') return { content: '', data: { message_type: 'image', asset_id: String(asset_id) } }
  if (type === 'rich_text') {
    const html = String(text)
    // Tags go before entities are decoded, so an escaped `&lt;b&gt;` stays as the text `<b>`.
    // `&amp;` is decoded last: `&amp;lt;` becomes `&lt;` and isn't decoded a second time.
    return { content: plainText(html), data: { message_type: 'rich_text', html } }
  }
  // A part without a type is text. The quick reply route makes such a part from a reply that has
  // no list of messages.
  if (type === 'text' || type === undefined) return { content: String(text), data: {} }
  // Any other type is sent as a card, named after the card or else the channel. If neither is
  // found, the label stands without a name.
  const card = records.find('card', card_id) ?? records.find('channel', channel_id)
  return { content: `[卡片] ${card?.name ?? ''}`, data: { message_type: 'card' } }
}

/** What people of the shop send beside text: quick replies, pictures and files. */
export const sendingRoutes = (on: On, { ledger }: Pick<Core, 'ledger'>, files: Files): Route[] => {
  const create = { create: true }
  // Makes the same route for both paths. The message's type comes from the stored file, not from
  // the path.
  const sends = (path: '/conversations/<id>/image-messages' | '/conversations/<id>/attachment-messages') =>
    on(
      'POST',
      path,
      (desk, { params, body }) => {
        const talk = sendingIn(desk, params.id, body.expected_version)
        const { id, name, size, media_type } = files.get(desk.workspace, body.asset_id)
        const data = { message_type: String(media_type), asset_id: id, filename: name, bytes: size }
        // The last message of the returned conversation is the one just sent.
        return say(desk, talk, { role: 'agent', data: { ...data, actor_name: desk.me.name } }).messages?.at(-1)
      },
      create,
    )
  return [
    on(
      'POST',
      '/conversations/<id>/quick-reply',
      (desk, { params, body }) => {
        const reply = desk.records.get('quick_reply', body.reply_id)
        // The reply is sent as stored now, so it is refused if it has changed since the user saw
        // it.
        if (reply.version !== body.reply_version) throw refusal(409, '快捷回复已更新，请重新选择')
        const { messages, content, text } = reply.data
        // A reply without a list of messages is sent as one part, from `content` or, if that is
        // empty, from `text`.
        const parts = (Array.isArray(messages) ? messages : [{ text: content || text }]) as PlainRecord[]
        // The expected version is checked once, before the first part. Each `say` then returns the
        // conversation that the next part continues from, so the parts have to go one after
        // another.
        let talk = sendingIn(desk, params.id, body.expected_version)
        for (const part of parts) {
          const { content, data } = saidBy(desk, part)
          talk = say(desk, talk, { role: 'agent', content, data: { ...data, actor_name: desk.me.name } })
        }
        // Returns just the messages sent here: a reply of three parts gives the last three.
        return { items: talk.messages?.slice(-parts.length) }
      },
      create,
    ),
    on(
      'POST',
      '/conversations/<id>/image-uploads',
      async ({ workspace, records }, { params, body }) => {
        // The result isn't used. The lookup comes first so that a refusal from it stops the
        // request before a file is stored.
        records.get('conversation', params.id)
        return files.view(await files.picture(workspace, body))
      },
      create,
    ),
    on(
      'POST',
      '/conversations/<id>/attachment-uploads',
      ({ workspace, records }, { params, body }) => {
        // Comes before the file is stored, for the same reason as with pictures.
        records.get('conversation', params.id)
        return files.view(files.file(workspace, body))
      },
      create,
    ),
    storedUnder(on, ledger, '/conversations/<id>/image-uploads'),
    storedUnder(on, ledger, '/conversations/<id>/attachment-uploads'),
    sends('/conversations/<id>/image-messages'),
    sends('/conversations/<id>/attachment-messages'),
    on('GET', '/conversations/<id>/images/<asset>', ({ workspace }, { params }) =>
      files.whole(workspace, params.asset),
    ),
    on('GET', '/conversations/<id>/attachments/<asset>', ({ workspace }, { params }) =>
      files.whole(workspace, params.asset),
    ),
  ]
}
