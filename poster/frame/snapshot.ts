/** A copy of a workspace state without the pictures that the cloud keeps anyway. */
export const workspaceSnapshot = (value: unknown): unknown =>
  JSON.parse(
    JSON.stringify(value, (_name, part) => {
      if (!part?.artifact_id) return part
      const { src, ...rest } = part
      return rest
    }) ?? 'null',
  )
