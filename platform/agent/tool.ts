import type { Tool } from './contract.ts'

/** Keeps the types of a tool's arguments and answer together. */
export const defineTool = <Arguments, Value>(tool: Tool<Arguments, Value>): Tool<Arguments, Value> => tool
