import type { HostContext } from './contract.ts'

/** An error whose message the caller may see. Check `code`, not `instanceof`: every plugin bundles its own copy. */
export class RemoteError extends Error {
  readonly code: string
  readonly details: unknown

  constructor(code: string, message: string, details: unknown = {}) {
    super(message)
    this.name = 'RemoteError'
    this.code = code
    this.details = details
  }
}

const opened = Symbol.for('agent.remote-methods')

/** Exposes methods of a service class to remote callers. The others stay out of reach. */
export function Remote<Instance>(
  Class: abstract new (...args: never[]) => Instance,
  ...methods: (keyof Instance & string)[]
): void {
  const prototype = Class.prototype as { [opened]?: readonly string[] }
  Object.defineProperty(prototype, opened, { value: [...(prototype[opened] ?? []), ...methods], configurable: true })
}

/** A plugin's service whose exposed methods answer POST api/<namespace>/<method> while its context lives. */
export abstract class TypertRemoteService {
  readonly ctx: HostContext

  constructor(ctx: HostContext, namespace: string) {
    this.ctx = ctx
    ctx.inject(['typert'], scope => {
      const self = this as unknown as Record<string, unknown> & { [opened]?: readonly string[] }
      const methods = Object.fromEntries(
        (self[opened] ?? []).map(name => [
          name,
          (request: unknown) => {
            const method = self[name]
            if (typeof method !== 'function') throw new RemoteError('gateway/not-found', `${namespace}/${name}`)
            return method.call(this, request)
          },
        ]),
      )
      scope.use('typert').expose(namespace, methods)
    })
  }
}
