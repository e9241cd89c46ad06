import { pathForms } from '#common/cloud/request-rows.ts'

/** The names between angle brackets in a path pattern. */
export type NamesIn<Path extends string> = Path extends `${string}<${infer Name}>${infer Rest}`
  ? Name | NamesIn<Rest>
  : never

/**
 * A path pattern as an expression with one group a name: `/v1/assets/<id>/media`.
 * `<id>`, `<sha>`, `<key>` and `<slug>` have their own forms, any other name is one path segment; `*` is any rest.
 */
export function pathPattern(path: string): RegExp {
  const parts = path.split(/(<\w+>|\*)/).map(part => {
    if (part === '*') return '.*'
    const name = /^<(\w+)>$/.exec(part)?.[1]
    return name ? `(?<${name}>${pathForms.get(name) ?? '[^/]+'})` : part.replace(/[.~+?()[\]{}|^$\\]/g, '\\$&')
  })
  return new RegExp(`^${parts.join('')}$`)
}
