/** Lets one task at a time hold it: others are turned away, they don't wait. */
export function createTaskLock(onBusyChange: (busy: boolean) => void) {
  let holder: symbol | undefined
  return {
    isBusy: () => holder !== undefined,
    /** The way to release it, or nothing while somebody else holds it. Releasing twice does nothing. */
    acquire(): (() => void) | undefined {
      if (holder) return undefined
      const mine = Symbol('task')
      holder = mine
      onBusyChange(true)
      return () => {
        if (holder !== mine) return
        holder = undefined
        onBusyChange(false)
      }
    },
  }
}
