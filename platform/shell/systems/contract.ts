import type { Filter } from '../index.ts'

/**
 * A command of the operating system. It is spawned without a shell, so file names and URLs in its arguments need no
 * quoting.
 */
export type Command = {
  program: string
  args: string[]
  /** Its standard input. */
  input?: string
  env?: Record<string, string>
  /** The exit codes of success; 0 when absent. */
  ends?: number[]
  /** Windows: the arguments are already quoted. */
  verbatim?: boolean
  /** Windows: hides the console window of a console program. Its other windows would start hidden, too. */
  console?: boolean
}

/** The options of a dialog for a new file's path or for a folder. */
export type PathQuestion = {
  title?: string
  /** The existing folder that the dialog opens in. */
  folder?: string
  /** The suggested file name. */
  name?: string
  filters?: Filter[]
}

/** The differences between operating systems that neither Node nor the browser covers. */
export type System = {
  openAddress(url: string): Command
  openFolder(path: string): Command
  /** Shows a file in its folder. */
  reveal(path: string): Command
  /** Dialogs print the chosen path, or nothing when the user cancels. */
  saveDialog(question: PathQuestion): Command
  folderDialog(question: PathQuestion): Command
  /** Shows a message when the program has no window yet. */
  tell(title: string, message: string): Command
  /** The error message when a dialog can't be opened. */
  noDialog: string
}
