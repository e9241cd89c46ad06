/**
 * A file's name as it is shown or offered, without characters that control the direction of writing (bidi controls):
 * "…fdp.exe" would read "…exe.pdf". Arabic and Hebrew names are readable without them.
 */
export const shownFileName = (name: string): string => name.replace(/\p{Bidi_Control}/gu, '')
