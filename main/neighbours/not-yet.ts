/** The honest answer of a feature that its subsystem hasn't built yet. */
export function notYet(feature: string): () => never {
  return () => {
    throw new Error(`${feature}尚未开放，请等待后续版本`)
  }
}
