/** A non-blocking lock: `acquire` fails at once while another task holds it. */
export function createTaskLock(onBusyChange: (busy: boolean) => void) {
  let holder: symbol | undefined
  return {
    isBusy: () => holder !== undefined,
    /** Returns a function that releases the lock, or undefined while it is held. Releasing is idempotent. */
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
