/** The built-in packages of the agent runtime carry this prefix in profiles and entries. Nothing is ever installed by it. */
const scope = '@deepseek-ai/'

export const builtIn = (name: string): string => `${scope}${name}`

/** The short name of a built-in package, or nothing for a package of the program's own. */
export const builtInName = (name: string): string | undefined =>
  name.startsWith(scope) ? name.slice(scope.length) : undefined
