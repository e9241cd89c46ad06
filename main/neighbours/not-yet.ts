/** An operation of a feature that its subsystem hasn't built yet: it fails, and says so. */
export const notYet = (feature: string) => async (): Promise<never> => {
  throw new Error(`${feature}尚未开放，请等待后续版本`)
}
