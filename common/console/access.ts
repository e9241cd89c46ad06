/** Access to the console: enterprises, permissions and the event stream. */

/** The path prefix of the console's requests. Their rows name the rest of the path. */
export const consoleRoot = '/v1/private-customer'

export type ConsoleAccess = { access?: string }
export type Workspace = { id: string; name: string }
export type NamedPlatform = { id: string; name: string }
export type ConsoleBootstrap = {
  workspace: Workspace
  permissions?: { menus?: readonly string[] }
  channels?: readonly NamedPlatform[]
}
/** New events. `cursor` is where the next request continues. */
export type ConsoleEvents = { cursor: number; items: readonly unknown[] }
