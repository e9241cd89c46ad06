type Path = string[]
/**
 * A value that isn't part of the message itself. Functions and promises can't be cloned: the other world gets a proxy
 * for them. Long texts are sent ahead as events of their own, since cloning them within an object blocks the page.
 */
type Link = { path: Path; kind: 'function' | 'promise' | 'text'; id: number }
type Packed = { value: unknown; links: Link[]; texts?: string[] }
type Failure = { name: string; message: string }
type Message =
  | ({ type: 'call'; id: number } & Packed)
  | ({ type: 'return' } & Packed)
  | ({ type: 'throw' } & Failure)
  | ({ type: 'resolve'; id: number } & Packed)
  | ({ type: 'reject'; id: number } & Failure)
  | ({ type: 'expose'; name: string } & Packed)

/**
 * Connects the page's main world with the isolated world. They share only the document, so they call each other by
 * custom events on it: these are synchronous, and the browser clones their `detail`. `receives` and `sends` are event
 * names that the page's scripts can't know. Self-contained, as it is injected as text.
 */
export default function createCrossing(
  receives: string,
  sends: string,
  onExpose?: (name: string, value: unknown) => void,
) {
  // Kept in variables, since the page may replace these globals later.
  const Envelope = CustomEvent
  const dispatch = document.dispatchEvent.bind(document)
  const detailOf = Object.getOwnPropertyDescriptor(Envelope.prototype, 'detail')?.get

  const functions = new Map<number, (...values: unknown[]) => unknown>()
  const promises = new Map<number, { resolve(value: unknown): void; reject(error: unknown): void }>()
  /** The long texts that have arrived for the next message. */
  let arrived: string[] = []
  let last = 0
  let answer: Message | null = null

  function post(message: Message) {
    const { texts = [], ...rest } = message as Message & Partial<Packed>
    // An empty text resets the other side's list.
    if (texts.length > 0) for (const text of ['', ...texts]) dispatch(new Envelope(sends, { detail: text }))
    dispatch(new Envelope(sends, { detail: rest }))
  }
  const failure = (error: unknown): Failure =>
    error instanceof Error ? { name: error.name, message: error.message } : { name: 'Error', message: String(error) }
  const raise = ({ name, message }: Failure) => (name === 'TypeError' ? new TypeError(message) : new Error(message))

  const isPromise = (value: object): value is PromiseLike<unknown> =>
    'then' in value && typeof value.then === 'function'
  /** Plain objects and arrays. Others, such as buffers and files, are cloned by the browser. */
  const isRecord = (value: object) => {
    const prototype = Object.getPrototypeOf(value)
    return Array.isArray(value) || prototype === null || Object.getPrototypeOf(prototype) === null
  }
  /** In characters. */
  const LONG_TEXT = 100_000
  const isLong = (value: unknown) => typeof value === 'string' && value.length > LONG_TEXT
  const needsLink = (value: unknown): boolean =>
    typeof value === 'function' ||
    isLong(value) ||
    (typeof value === 'object' &&
      value !== null &&
      (isPromise(value) || (isRecord(value) && Object.values(value).some(needsLink))))

  function pack(value: unknown): Packed {
    const links: Link[] = []
    const texts: string[] = []
    const copy = (member: unknown, path: Path): unknown => {
      if (!needsLink(member)) return member
      if (typeof member === 'string') {
        links.push({ path, kind: 'text', id: texts.push(member) - 1 })
        return null
      }
      const id = ++last
      if (typeof member === 'function') {
        functions.set(id, member as () => unknown)
        links.push({ path, kind: 'function', id })
        return null
      }
      if (isPromise(member as object)) {
        Promise.resolve(member).then(
          result => post({ type: 'resolve', id, ...pack(result) }),
          error => post({ type: 'reject', id, ...failure(error) }),
        )
        links.push({ path, kind: 'promise', id })
        return null
      }
      if (Array.isArray(member)) return Array.from(member, (inner, index) => copy(inner, [...path, String(index)]))
      const copies = Object.entries(member as object).map(([key, inner]) => [key, copy(inner, [...path, key])])
      return Object.fromEntries(copies)
    }
    return { value: copy(value, []), links, texts }
  }

  const ownMember = (owner: unknown, key: string): unknown =>
    typeof owner === 'object' && owner !== null && Object.hasOwn(owner, key) ? Reflect.get(owner, key) : undefined

  function unpack({ value, links }: Packed): unknown {
    const root = { value }
    const texts = arrived
    arrived = []
    for (const { path, kind, id } of links) {
      const steps = ['value', ...path]
      const name = steps.pop() ?? ''
      // The path comes from the page: only own members are followed, and only a null placeholder is replaced.
      const owner = steps.reduce<unknown>(ownMember, root) as Record<string, unknown>
      if (ownMember(owner, name) !== null) continue
      if (kind === 'text') owner[name] = texts.at(id)
      else if (kind === 'function') owner[name] = (...values: unknown[]) => call(id, values)
      else owner[name] = new Promise((resolve, reject) => promises.set(id, { resolve, reject }))
    }
    return root.value
  }

  function call(id: number, values: unknown[]): unknown {
    answer = null
    const sent = pack(values)
    post({ type: 'call', id, ...sent })
    const reply = answer as Message | null
    answer = null
    if (reply?.type !== 'return') throw reply?.type === 'throw' ? raise(reply) : new Error('The page is closing')
    const result = unpack(reply)
    const passed = sent.links.filter(({ kind }) => kind === 'function')
    if (typeof result !== 'function' || passed.length === 0) return result
    return (...rest: unknown[]) => {
      try {
        return result(...rest)
      } finally {
        // An unsubscribed listener would keep everything in memory that it refers to, such as a closed dialog.
        for (const link of passed) functions.delete(link.id)
      }
    }
  }

  function run(message: Message & { type: 'call' }): Message {
    try {
      return { type: 'return', ...pack(functions.get(message.id)?.(...(unpack(message) as unknown[]))) }
    } catch (error) {
      return { type: 'throw', ...failure(error) }
    }
  }

  document.addEventListener(
    receives,
    event => {
      const message = detailOf?.call(event) as Message | string
      if (message === '') arrived = []
      else if (typeof message === 'string') arrived.push(message)
      else if (message.type === 'return' || message.type === 'throw') answer = message
      else if (message.type === 'call') post(run(message))
      else if (message.type === 'expose') onExpose?.(message.name, unpack(message))
      else {
        const waiting = promises.get(message.id)
        promises.delete(message.id)
        if (message.type === 'resolve') waiting?.resolve(unpack(message))
        else waiting?.reject(raise(message))
      }
    },
    true,
  )

  return { expose: (name: string, value: object) => post({ type: 'expose', name, ...pack(value) }) }
}
