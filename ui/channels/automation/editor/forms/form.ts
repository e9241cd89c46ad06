import type { AutomationNode } from '#common/channels/flows/records.ts'

/** The form of one kind of step. Its changes go on top of whatever the step holds by then. */
export type NodeFormProps<Node extends AutomationNode> = {
  node: Node
  change(part: Partial<Node>): void
  /** Makes another step of it under the same id. */
  renew(make: (node: Node) => Node): void
}
