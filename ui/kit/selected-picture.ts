/**
 * For a click on a picture in editable text. The browser leaves the caret where it was, mostly out of view, and the next
 * key would change the text there.
 */
export function selectPicture(picture: Node): void {
  const selection = picture.ownerDocument?.getSelection()
  const range = new Range()
  range.selectNode(picture)
  selection?.removeAllRanges()
  selection?.addRange(range)
}

export const holdsOnlyPicture = (range: Range) =>
  !range.toString() && range.cloneContents().querySelector('img') !== null

/** Moves a range that holds only a picture behind it: an insertion would replace the picture. */
export function leavePicture(range: Range): void {
  if (holdsOnlyPicture(range)) range.collapse(false)
}

/** For `beforeinput`: Enter begins a line behind a selected picture. By default it would replace the picture. */
export function breakBehindPicture({ inputType, target }: InputEvent): void {
  const selection = (target as Node).ownerDocument?.getSelection()
  if (selection?.rangeCount && /^insert(?:Paragraph|LineBreak)$/.test(inputType)) leavePicture(selection.getRangeAt(0))
}
