/** The built-in packages of the agent runtime carry this prefix in profiles and entries. Nothing is ever installed by it. */
const scope = '@deepseek-ai/'

export const builtIn = (name: string): string => `${scope}${name}`

/** The short name of a built-in package, or nothing for a package of the program's own. */
export const builtInName = (name: string): string | undefined =>
  name.startsWith(scope) ? name.slice(scope.length) : undefined

/** The mentor's agents, by which the host, its plugins and the page know a conversation with her. */
export const MENTOR_PRESET = 'morvia-ip-mentor'
