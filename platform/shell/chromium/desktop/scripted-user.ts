/** The log for tests: dialogs and what was opened in other programs, in order. */
export type LogEntry =
  | { dialog: DialogKind; options: Record<string, unknown>; answered: boolean }
  | { opened: string }
  | { revealed: string }
export type DialogKind = 'open' | 'save' | 'message'
/** Paths for an open dialog, a path or null for a save dialog, a button's label or index for a message. */
export type DialogAnswer = string[] | string | number | null

export type ScriptedUser = ReturnType<typeof createScriptedUser>

/** Answers dialogs in place of the user in tests: with prepared answers, or by keeping them open until one comes. */
export function createScriptedUser() {
  const log: LogEntry[] = []
  const prepared: { dialog: DialogKind; result: DialogAnswer }[] = []
  const open: { dialog: DialogKind; answer(result: DialogAnswer): void }[] = []
  let holding = false

  return {
    log,
    /** Answers the oldest open dialog of this kind, or prepares the answer for the next one. */
    answer(dialog: DialogKind, result: DialogAnswer) {
      const index = open.findIndex(held => held.dialog === dialog)
      if (index >= 0) open.splice(index, 1)[0]?.answer(result)
      else prepared.push({ dialog, result })
    },
    hold(on: boolean) {
      holding = on
    },
    /** Resets for the next test: cancels open dialogs and clears answers and log. */
    reset() {
      holding = false
      prepared.length = 0
      for (const { answer } of open.splice(0)) answer(null)
      log.length = 0
    },
    /** Resolves to the answer, or to undefined when there is none. */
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
