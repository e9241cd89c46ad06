import type { PageContext, PageServices } from '../contract.ts'

/**
 * The same context with some services replaced, for installing a module in another way: what it registers still ends
 * with `ctx`.
 */
export function withServices(ctx: PageContext, replaced: Partial<PageServices>): PageContext {
  const inner: PageContext = Object.create(ctx)
  return Object.assign(inner, {
    get: (name: keyof PageServices) => (name in replaced ? replaced[name] : ctx.get(name)),
    child: (...options: Parameters<PageContext['child']>) => withServices(ctx.child(...options), replaced),
  })
}
