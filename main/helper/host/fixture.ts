/*
 * Plays both ends of a `HostChannel` in memory, without a second process. Delivery is synchronous:
 * listeners have run by the time `say` returns.
 */
import { EventEmitter } from 'node:events'
import type { ChildMessage, MainMessage } from '#common/agent/channel.ts'
import type { HostChannel } from './channel.ts'

/** A fake channel: `sent` holds the child's messages, `say` sends one as the main process. */
export function testChannel() {
  const events = new EventEmitter()
  const sent: ChildMessage[] = []
  let connected = true
  const listen = (name: string) => (listener: (message: MainMessage) => void) => {
    events.on(name, listener)
    return () => void events.off(name, listener)
  }
  const channel: HostChannel = {
    get connected() {
      return connected
    },
    send(message, done = () => {}) {
      // Recorded even after `close`, and reported as sent at once, so a failing send can't be
      // tested with this channel.
      sent.push(message)
      done(null)
    },
    onMessage: listen('message'),
    onLoss: listen('loss'),
    close() {
      // Set before the event, so listeners for the loss already see the channel as closed.
      connected = false
      events.emit('loss')
    },
  }
  return {
    channel,
    sent,
    say: (message: MainMessage) => void events.emit('message', message),
    said: <Kind extends ChildMessage['kind']>(kind: Kind) =>
      sent.filter((message): message is Extract<ChildMessage, { kind: Kind }> => message.kind === kind),
  }
}
