/** Saves a screen's unsaved work; its failure refuses the update. */
export type BeforeUpdateSave = () => Promise<void>

const saves = new Set<{ save: BeforeUpdateSave; order: number }>()

/** Has `save` run before the program is replaced by a new version. Returns the way to take it back. */
export function registerBeforeUpdateSave(save: BeforeUpdateSave, order = 0): () => void {
  const entry = { save, order }
  saves.add(entry)
  return () => void saves.delete(entry)
}

/** One after another, lower orders first: a later save may store what an earlier one has just written. */
export async function runBeforeUpdateSaves(): Promise<void> {
  for (const { save } of [...saves].sort((a, b) => a.order - b.order)) await save()
}
