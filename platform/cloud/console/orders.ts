/*
 * Turns console orders into changes: `takeOrders` installs one handler on `consoleOrders`, which
 * branches on `order.do`. Customer and colleague orders work on a session from `workspaces.latest`
 * and throw a refusal when their target isn't found. An access order instead changes the shared
 * `access` object, then notifies the workspaces.
 */
import type { Core } from '../core/core.ts'
import type { ConsoleOrder } from '../core/orders.ts'
import { refusal } from '../core/route.ts'
import type { Files } from './files.ts'
import { control, isOpen, receiveMessage, writeComment } from './inbox/talks.ts'
import type { Access } from './permissions.ts'
import type { Session } from './records.ts'
import type { Workspaces } from './workspaces.ts'

type OrderTo<Do extends ConsoleOrder['do']> = Extract<ConsoleOrder, { do: Do }>

/** Sends a message or comment from a customer, who is found by name or added. */
function customerWrites(session: Session, files: Files, order: Omit<OrderTo<'customer'>, 'do'>) {
  const { records, workspace } = session
  const { text, name = '新来的顾客', account = '', picture, file, filename = '需求.txt', below } = order
  if (text === undefined && !picture && !file) throw refusal(422, 'Writes what? "text" is missing')
  const accounts = records.list('channel')
  // Matches a part of the account's name or its exact platform, and the first match wins. The
  // inner `name` is the account's and hides the customer's.
  const channel = accounts.find(({ name, data }) => name.includes(account) || data.platform === account)
  if (!channel) throw refusal(422, `Its accounts are ${accounts.map(row => row.name).join(', ') || 'none'}`)
  // The list is oldest first, so of several customers with the same name the one added last
  // writes.
  const known = records.list('customer').findLast(customer => customer.name === name)
  const customer =
    known ??
    records.add('customer', name, {
      channel: String(channel.data.platform),
      channel_id: channel.id,
      fields: {},
      tag_ids: [],
    })
  if (below !== undefined) {
    // `session.now` is in milliseconds, comment times are in seconds.
    const comment_at = Math.floor(session.now / 1000)
    writeComment(records, customer, { channel_id: channel.id, text: text ?? '', source_title: below, comment_at })
    return
  }
  const place = { customer, channelId: channel.id }
  // Text, picture and file each become a message of their own, in this order, so one order can
  // send three.
  if (text !== undefined) receiveMessage(session, { ...place, content: text })
  if (picture) {
    const { id, name: filename, size: bytes } = files.sample(workspace, 'photo.jpg', '照片.jpg')
    receiveMessage(session, { ...place, data: { message_type: 'image', asset_id: id, filename, bytes } })
  }
  if (file) {
    const content_base64 = Buffer.from(file).toString('base64')
    const { id, size: bytes } = files.file(workspace, { filename, media_type: 'file', content_base64 })
    receiveMessage(session, { ...place, data: { message_type: 'file', asset_id: id, filename, bytes } })
  }
}

function colleagueActs(workspaces: Workspaces, order: OrderTo<'colleague'>) {
  const session = workspaces.latest(order.name ?? '阿南')
  const { records } = session
  if ('conversation' in order) {
    // Closed conversations may bear the same name, so only open ones count, and the latest of them
    // is taken.
    const talk = records.list('conversation').findLast(row => row.name === order.conversation && isOpen(row))
    if (!talk) throw refusal(404, 'No open conversation has this name')
    control(session, talk, { action: order.action, expected_version: talk.version })
    return
  }
  const row = records.list(order.kind).find(({ name }) => name === order.record)
  if (!row) throw refusal(404, 'No record of this kind has this name')
  if ('action' in order) return records.remove(row)
  // Saving under the version just read raises it by one, so a client still holding the old version
  // is refused, as after a real colleague's edit. Data is merged one level deep: members that the
  // order leaves out stay.
  records.save(row, row.version, { name: order.rename ?? row.name, data: { ...row.data, ...order.data } })
}

/** Carries out orders that play customers and colleagues, or change who sees the console. */
export function takeOrders(
  { consoleOrders }: Pick<Core, 'consoleOrders'>,
  needs: { workspaces: Workspaces; access: Access; files: Files },
) {
  const { workspaces, access, files } = needs
  consoleOrders.carryOut = order => {
    if (order.do === 'customer') customerWrites(workspaces.latest(), files, order)
    if (order.do === 'colleague') colleagueActs(workspaces, order)
    // `access` is changed in place because `menusOf` reads the same object. A member left out of
    // the order keeps its value, while an empty menu list is taken as given.
    if (order.do === 'console-access') {
      access.level = order.access ?? access.level
      access.menus = order.menus ?? access.menus
      workspaces.tellAll('access')
    }
  }
}
