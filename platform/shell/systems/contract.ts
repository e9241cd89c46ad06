import type { Filter } from '../index.ts'

/**
 * One of the system's own programs. No shell stands between: each argument arrives as it is, whatever the names and
 * addresses in it hold.
 */
export type Command = {
  program: string
  args: string[]
  /** What it reads from its standard input. */
  input?: string
  env?: Record<string, string>
  /** The codes with which it ends when nothing went wrong; 0 when absent. */
  ends?: number[]
  /** Windows: the arguments bring their own quotes. */
  verbatim?: boolean
  /** Windows: it writes into a console, which nobody wants to see. Its windows would begin hidden, too. */
  console?: boolean
}

/** What the user is asked for: the name and place of a new file, or a folder. */
export type PathQuestion = {
  title?: string
  /** A folder that exists, where the dialog begins. */
  folder?: string
  /** The proposed name of a new file. */
  name?: string
  filters?: Filter[]
  /** The system's id of the window that the dialog belongs to. */
  window?: string | null
}

/** All that the program has to know of an operating system beyond Node and the browser. */
export type System = {
  openAddress(url: string): Command
  openFolder(path: string): Command
  /** Shows a file in its folder. */
  reveal(path: string): Command
  /** The dialogs write the chosen path, or nothing when the user cancels. */
  saveDialog(question: PathQuestion): Command
  folderDialog(question: PathQuestion): Command
  /** A message of a program that has no window yet. */
  tell(title: string, message: string): Command
  /** What it says when no dialog can open. */
  noDialog: string
}
