/** What the program asked of the user and of the desktop, in order, for tests to read. */
export type LogEntry =
  | { dialog: DialogKind; options: Record<string, unknown>; answered: boolean }
  | { opened: string }
  | { revealed: string }
export type DialogKind = 'open' | 'save' | 'message'
/** Paths for an open dialog, a path or null for a save dialog, a button's label or place for a message. */
export type DialogAnswer = string[] | string | number | null

export type Rehearsal = ReturnType<typeof createRehearsal>

/** Takes the user's part in a test: answers dialogs as told beforehand, or leaves them open until told. */
export function createRehearsal() {
  const log: LogEntry[] = []
  const prepared: { dialog: DialogKind; result: DialogAnswer }[] = []
  const open: { dialog: DialogKind; answer(result: DialogAnswer): void }[] = []
  let holding = false

  return {
    log,
    /** Answers the oldest dialog of this kind that stands open, else the next one. */
    answer(dialog: DialogKind, result: DialogAnswer) {
      const index = open.findIndex(held => held.dialog === dialog)
      if (index >= 0) open.splice(index, 1)[0]?.answer(result)
      else prepared.push({ dialog, result })
    },
    hold(on: boolean) {
      holding = on
    },
    /** Another test goes on with this program: cancels what is open, and knows of nothing that was. */
    reset() {
      holding = false
      prepared.length = 0
      for (const { answer } of open.splice(0)) answer(null)
      log.length = 0
    },
    /** Undefined when nobody has an answer. */
    async ask(dialog: DialogKind, options: Record<string, unknown>): Promise<DialogAnswer | undefined> {
      const entry = { dialog, options, answered: false }
      log.push(entry)
      const index = prepared.findIndex(answer => answer.dialog === dialog)
      let result = index >= 0 ? prepared.splice(index, 1)[0]?.result : undefined
      if (index < 0 && holding) result = await new Promise(answer => open.push({ dialog, answer }))
      entry.answered = result !== undefined
      return result
    },
  }
}
