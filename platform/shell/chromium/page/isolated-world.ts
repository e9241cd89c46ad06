import type { BridgeHost } from '../../index.ts'
import type { IsolatedOptions } from '../page-options.ts'
import type createCrossing from './crossing.ts'
import type createParcels from './parcels.ts'

type Reply = { id: number; value?: unknown; error?: string } | { id?: undefined; event: string; args: unknown[] }

/**
 * Runs in the isolated world, out of reach of the page's scripts, and connects the program's bridge script to the main
 * process. Self-contained, as it is injected as text.
 */
export default function isolatedWorld(
  crossing: typeof createCrossing,
  parcels: typeof createParcels,
  options: IsolatedOptions,
  everyFrame: (isMac: boolean, isView: boolean) => void,
  scripts: ((host: BridgeHost) => void)[],
) {
  const world = globalThis as unknown as Record<string, unknown>
  const binding = world[options.binding] as ((text: string) => void) | undefined
  delete world[options.binding]
  everyFrame(options.system.platform === 'darwin', options.isView)
  // A view is itself a frame of the window's page.
  if ((options.isView ? window.parent : window) !== window.top || !binding) return

  const { expose } = crossing(options.names.beside, options.names.page)
  const { pack, unpack, asBytes } = parcels()
  const calls = new Map<number, { channel: string; resolve(value: unknown): void; reject(error: Error): void }>()
  const listeners = new Map<string, Set<(...args: never[]) => void>>()
  const files: File[] = []
  let last = 0

  function receive(message: Reply) {
    if (message.id === undefined) {
      for (const listener of [...(listeners.get(message.event) ?? [])]) listener(...(message.args as never[]))
      return
    }
    const call = calls.get(message.id)
    calls.delete(message.id)
    if (message.error === undefined) call?.resolve(message.value)
    else call?.reject(new Error(`Error invoking remote method '${call.channel}': Error: ${message.error}`))
  }

  /** Delivers answers and events faster than the debugging protocol. Only pages that the program serves have one. */
  const socket = location.hostname.includes(`.${options.label}.`) ? openSocket() : null
  function openSocket() {
    const key = crypto.randomUUID()
    const opening = new WebSocket(`ws://${location.host}/~shell/${key}`)
    opening.binaryType = 'arraybuffer'
    // Sent through the binding, which proves to the main process which document has opened the socket.
    opening.onopen = () => binding?.(`~socket ${key}`)
    /** Collects a text that comes in pieces: all but the last one start with a "+". */
    let begun = ''
    opening.onmessage = ({ data }) => {
      if (typeof data !== 'string') return receive(unpack(new Uint8Array(data)) as Reply)
      if (data.startsWith('+')) {
        begun += data.slice(1)
        return
      }
      const text = begun + data
      begun = ''
      receive(unpack(text) as Reply)
    }
    return opening
  }
  /** While a page unloads, messages through its socket get lost. */
  let isLeaving = false
  const leave = () => {
    isLeaving = true
    setTimeout(() => {
      isLeaving = false
    }, 1000)
  }
  addEventListener('beforeunload', leave, true)
  addEventListener('pagehide', leave, true)
  const takesSocket = () => socket?.readyState === WebSocket.OPEN && !isLeaving

  /** In characters. The binding blocks the page for a third of a second per million. */
  const LONG_TEXT = 100_000

  /**
   * Sends through the binding, which is ordered and loses nothing even during unload. Only bytes and long texts take
   * the socket, if it's available.
   */
  function send(id: number, data: string | Uint8Array<ArrayBuffer>[]) {
    const isText = typeof data === 'string'
    if (takesSocket() && (!isText || data.length > LONG_TEXT)) {
      binding?.(`~bytes ${id}`)
      return socket?.send(new Blob(isText ? asBytes(data) : data))
    }
    if (isText) return binding?.(data)
    const letters = data.flatMap(part => Array.from(part, byte => String.fromCharCode(byte)))
    binding?.(`~base64 ${btoa(letters.join(''))}`)
  }
  binding('~open')

  /** Called by the main process. */
  world[options.names.beside] = {
    receive(data: string, encoded: boolean) {
      receive(unpack(encoded ? Uint8Array.from(atob(data), letter => letter.charCodeAt(0)) : data) as Reply)
    },
    takeFile(index: number) {
      const file = files[index]
      delete files[index]
      return file
    },
  }

  const invoke = (channel: string, ...args: unknown[]) =>
    new Promise<unknown>((resolve, reject) => {
      const id = ++last
      const data = pack({ id, channel, args }, undefined, takesSocket())
      const size = typeof data === 'string' ? 0 : data.reduce((sum, part) => sum + part.length, 0)
      if (size > options.mostBytes) throw new Error('文件过大，无法处理')
      calls.set(id, { channel, resolve, reject })
      send(id, data)
    })
  const host: BridgeHost = {
    args: options.args,
    system: options.system,
    expose,
    invoke,
    ask(channel) {
      const request = new XMLHttpRequest()
      request.open('GET', `/~ask/${encodeURIComponent(channel)}`, false)
      request.send()
      return JSON.parse(request.responseText)
    },
    on(event, listener) {
      const own = (...args: never[]) => listener(...args)
      const group = listeners.get(event) ?? new Set()
      listeners.set(event, group.add(own))
      return () => void group.delete(own)
    },
    pathForFile: file => invoke('~file', files.push(file as File) - 1) as Promise<string>,
  }
  for (const script of scripts) script(host)
}
