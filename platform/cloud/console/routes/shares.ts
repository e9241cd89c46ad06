/*
 * Gives out links to one customer's conversation history and renders that history as a single HTML
 * page. Creating a share stores the digest of a fresh token and puts the token itself into the
 * returned address; opening the address hashes the token again and looks for a share with that
 * digest. The page is built from the current records at each visit, so messages that came after
 * the sharing appear too. Removing the share ends the link, because no digest matches any more.
 */
import type { ConversationMessage } from '#common/console/conversations.ts'
import type { Core } from '../../core/core.ts'
import { originOf, Reply, type Route, refusal, route } from '../../core/route.ts'
import { newId, newToken, sha256 } from '../../core/secrets.ts'
import { type On, storedUnder } from '../console-route.ts'
import { dateTime } from '../days.ts'
import type { Desks } from '../store/desk.ts'
import type { Files } from '../store/files.ts'
import type { Workspace } from '../store/records.ts'

/** `token` is a digest: whoever reads the folder can't open the page. */
type Share = { id: string; token: string; workspace: Workspace; customer: string }

/**
 * The ampersand must be replaced first: done last, it would escape the entities just written, and
 * a less-than sign would show up as text. Single quotes stay as they are, so attribute values in
 * the page must stand in double quotes.
 */
const escaped = (text: unknown) =>
  String(text).replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll('"', '&quot;')

/** A customer's history for whoever holds the link; the page works without an account. */
export const shareRoutes = (
  on: On,
  { store, ledger }: Pick<Core, 'store' | 'ledger'>,
  { desks, files }: { desks: Desks; files: Files },
): Route[] => {
  const shares = store.table<Share>('console-shares')

  function messageOf(workspace: Workspace, customer: string, message: ConversationMessage): string {
    const { role, content, created_at, data } = message
    const isIncoming = role === 'user'
    // A role other than user and assistant counts as a person on the shop's side, named by
    // actor_name when there is one.
    const who = isIncoming ? customer : role === 'assistant' ? 'AI员工' : (data.actor_name ?? '客服')
    const isPicture = data.message_type === 'image' && data.asset_id
    const picture = isPicture && files.whole(workspace, String(data.asset_id))
    // The picture is embedded as a data address, so the page loads nothing else and its policy can
    // forbid all other sources. Without a picture the text is shown, then the file name, then an
    // empty paragraph.
    const body = picture
      ? `<img alt="${escaped(picture.name)}" src="data:${picture.data.mime};base64,${picture.content_base64}">`
      : `<p>${escaped(content || data.filename || '')}</p>`
    return `<li class="${isIncoming ? '' : 'ours'}">${body}<small>${escaped(who)}　${dateTime(created_at)}</small></li>`
  }

  function page({ workspace, customer: id }: Share): Reply {
    const records = desks.recordsOf(workspace)
    const customer = records.get('customer', id)
    const { phone, wechat, summary, location } = customer.data
    // Facts without a value are dropped, so a customer with only a phone number gets one row.
    const facts = Object.entries({ 电话: phone, 微信: wechat, 地区: location?.city, 印象: summary })
      .filter(([, value]) => value)
      .map(([name, value]) => `<dt>${name}</dt><dd>${escaped(value)}</dd>`)
    const messages = records
      .list('conversation')
      .filter(({ data }) => data.customer_id === id)
      .flatMap(({ messages = [] }) => messages.map(message => messageOf(workspace, customer.name, message)))
    const name = escaped(customer.name)
    const content = `<!doctype html><html lang="zh-CN"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>${name}的对话记录</title><style>${style}</style>
<main><h1>${name}</h1><dl>${facts.join('')}</dl><ol>${messages.join('') || '<li><p>暂无对话记录</p></li>'}</ol></main></html>`
    // The policy allows just what the page uses, embedded images and its inline style, so no
    // script runs even if markup slipped into a message. The address contains the token, and
    // no-referrer keeps browsers from passing it on.
    const headers = {
      'Content-Type': 'text/html; charset=utf-8',
      'Content-Security-Policy': "default-src 'none'; img-src data:; style-src 'unsafe-inline'",
      'Referrer-Policy': 'no-referrer',
    }
    return new Reply(200, headers, () => [content])
  }

  return [
    on(
      'POST',
      '/customers/<id>/shares',
      ({ workspace, records }, { params, headers }) => {
        const customer = records.get('customer', params.id).id
        const token = newToken()
        const { id } = shares.put({ id: newId(), token: sha256(token), workspace, customer })
        return { id, url: `${originOf({ headers })}/chat-history/${token}` }
      },
      { create: true },
    ),
    storedUnder(on, ledger, '/customers/<id>/shares', '/customers/<id>/shares/requests/<key>'),
    on('DELETE', '/customers/<id>/shares/<share>', ({ workspace }, { params }) => {
      const share = shares.get(params.share)
      // Both the workspace and the customer in the path must match. A share of another workspace
      // gets the same 404 as one that doesn't exist, so the answer doesn't reveal it.
      if (share?.workspace.id !== workspace.id || share.customer !== params.id) throw refusal(404, '分享不存在或已取消')
      shares.remove(share.id)
    }),
    route({
      method: 'GET',
      path: '/chat-history/<token>',
      open: true,
      // There is no session on this open route: the token alone decides, and the workspace whose
      // records are read comes from the share.
      handle({ params }) {
        const share = shares.all().find(({ token }) => token === sha256(params.token))
        if (!share) throw refusal(404, '分享不存在或已取消')
        return page(share)
      },
    }),
  ]
}

/**
 * Declared after its use in the page, which works because the page is only built on a request,
 * when the module has long been loaded. The pre-wrap rule keeps the line breaks of messages, and
 * `ours` moves the shop's side to the right.
 */
const style = `body { margin: 0; background: #f4f3f1; color: #202020; font: 16px/1.6 system-ui, sans-serif }
main { max-width: 640px; margin: 0 auto; padding: 32px 16px }
h1 { font-size: 24px; margin: 0 0 8px }
dl { display: grid; grid-template-columns: 4em 1fr; gap: 4px 12px; margin: 0 0 32px } dt, small { color: #666 } dd { margin: 0 }
ol { display: grid; gap: 16px; margin: 0; padding: 0; list-style: none } li { display: grid; justify-items: start; gap: 4px }
li.ours { justify-items: end } p { margin: 0; padding: 8px 14px; border-radius: 12px; background: #fff; white-space: pre-wrap; overflow-wrap: anywhere }
li.ours p { background: #ffe8d6 } img { max-width: 70%; border-radius: 12px }`
