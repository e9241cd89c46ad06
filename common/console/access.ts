/** Who may use the console, for which enterprise, and what has changed there. */

/** Where the console's requests lie at the cloud; each is named by its path below this. */
export const consoleRoot = '/v1/private-customer'

export type ConsoleAccess = { access?: string }
export type Workspace = { id: string; name: string }
export type NamedPlatform = { id: string; name: string }
export type ConsoleBootstrap = {
  workspace: Workspace
  permissions?: { menus?: readonly string[] }
  channels?: readonly NamedPlatform[]
}
/** What has happened since the last look; `cursor` is where the next one begins. */
export type ConsoleEvents = { cursor: number; items: readonly unknown[] }
