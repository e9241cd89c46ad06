/** The agent runtime's contract, and what a plugin takes into its own bundle. */

export type * from './contract.ts'
export { defineTool } from './contract.ts'
export { Remote, RemoteError, TypertRemoteService } from './remote.ts'
export { FileSystemSkillProvider } from './skills/file-provider.ts'
