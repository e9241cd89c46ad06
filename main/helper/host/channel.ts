/*
 * Wraps the IPC side of a process in a small interface, so that the host's code depends on
 * `HostChannel` and a test can supply another one. Listeners go straight onto the process and are
 * taken off by the function returned.
 */
import type { ChildMessage, MainMessage } from '#common/agent/channel.ts'
import type { Off } from '#common/agent/context.ts'

/** The child's IPC channel to the main process. Messages that can't be sent are dropped, unless a callback is given. */
export type HostChannel = {
  readonly connected: boolean
  send(message: ChildMessage, done?: (error: Error | null) => void): void
  onMessage(receive: (message: MainMessage) => void): Off
  onLoss(tell: () => void): Off
  close(): void
}

type Child = Pick<NodeJS.Process, 'connected' | 'on' | 'off' | 'send' | 'disconnect'>

export function processChannel(child: Child = process): HostChannel {
  const listen = (event: 'message' | 'disconnect', listener: (message: MainMessage) => void): Off => {
    child.on(event as 'message', listener as NodeJS.MessageListener)
    return () => void child.off(event, listener)
  }
  return {
    get connected() {
      return child.connected === true
    },
    send(message, done = () => {}) {
      // `send` is undefined in a process started without IPC. Passing `done` also keeps Node from
      // raising a failed send as an `error` event.
      if (child.connected && child.send) child.send(message, undefined, undefined, done)
      else done(new Error('The channel to the main process is closed'))
    },
    onMessage: receive => listen('message', receive),
    onLoss: tell => listen('disconnect', tell),
    close() {
      // Disconnecting twice would be an error, so a repeated close does nothing.
      if (child.connected) child.disconnect()
    },
  }
}
