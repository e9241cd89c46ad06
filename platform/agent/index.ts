/** The agent runtime's contract, and what a plugin takes into its own bundle. */

export type * from './contract.ts'
export { defineTool } from './tool.ts'
