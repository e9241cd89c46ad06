/** The prefix of the agent runtime's built-in packages in profiles. No such package is ever installed. */
const scope = '@deepseek-ai/'

export const builtIn = (name: string): string => `${scope}${name}`

/** The short name of a built-in package, or undefined for any other package. */
export const builtInName = (name: string): string | undefined =>
  name.startsWith(scope) ? name.slice(scope.length) : undefined

/** The agent preset of the mentor, by which its conversations are recognised. */
export const MENTOR_PRESET = 'morvia-ip-mentor'

export const webTools = { search: 'web_search', fetch: 'web_fetch' } as const
