/** Notices that belong to no call of the page. They are queued until a page fetches them. */
export function createProgramNotices(tellPage: () => void) {
  const waiting = new Set<string>()
  return {
    add(sentence: string): void {
      waiting.add(sentence)
      tellPage()
    },
    take(): string[] {
      const sentences = [...waiting]
      waiting.clear()
      return sentences
    },
  }
}

export type ProgramNotices = ReturnType<typeof createProgramNotices>
