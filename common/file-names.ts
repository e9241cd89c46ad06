/**
 * Leaves out characters that control the direction of writing (bidi controls): a file "…fdp.exe" would read "…exe.pdf".
 * Arabic and Hebrew are readable without them.
 */
export const withoutBidiControls = (text: string): string => text.replace(/\p{Bidi_Control}/gu, '')

/** Two or more blanks in a row, also with invisible characters between them. */
const GAP = /(?:[\p{Zs}\u2800\u3164]\p{DI}*){2,}/gu

/**
 * A file's name as it is shown or offered, in which a program can't pass for a document: without bidi controls, and with
 * one space in place of a wide gap, which would push the ending out of sight.
 */
export const shownFileName = (name: string): string => withoutBidiControls(name).replace(GAP, ' ')
