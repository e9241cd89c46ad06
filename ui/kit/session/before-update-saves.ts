/** Saves a screen's unsaved work; a rejection blocks the update. The message of a `Failure` is shown to the user. */
type BeforeUpdateSave = () => Promise<void>

/** The order for the projects, which aren't saved, and refuse an update, while something is ordered for one of them. */
export const PROJECTS = 20

/** The order for what only refuses an update: a rejection stops the saves that follow. */
export const AFTER_ALL_SAVES = 30

const saves = new Set<{ save: BeforeUpdateSave; order: number }>()

/**
 * Registers a save that runs before the program is replaced by a new version. Returns a function that unregisters it.
 */
export function registerBeforeUpdateSave(save: BeforeUpdateSave, order = 0): () => void {
  const entry = { save, order }
  saves.add(entry)
  return () => void saves.delete(entry)
}

/**
 * Runs the saves one after another, lower orders first: a later save may store what an earlier one has just written.
 */
export async function runBeforeUpdateSaves(): Promise<void> {
  for (const { save } of [...saves].sort((a, b) => a.order - b.order)) await save()
}
