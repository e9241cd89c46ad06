/** Two or more blanks in a row, also with invisible characters between them. */
const GAP = /(?:[\p{Zs}\u2800\u3164]\p{DI}*){2,}/gu

/**
 * A file's name as it is shown or offered, so that nobody takes a program for a document. Characters that control the
 * direction of writing (bidi controls) are left out, as "…fdp.exe" would read "…exe.pdf"; Arabic and Hebrew names are
 * readable without them. A wide gap becomes one space, as it would push the ending out of sight.
 */
export const shownFileName = (name: string): string => name.replace(/\p{Bidi_Control}/gu, '').replace(GAP, ' ')
