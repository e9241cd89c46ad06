/** Sentences for the user that no call of the page is waiting for. They are kept until a page that can show them asks. */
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
