/** What chats write in place of a picture. */
const placeholder = /^[[【](?:图片|照片|截图|表情|动画表情|image|picture|photo)[\]】]$/i
/** An absolute path, or a `file:` address. */
const path = /^(?:file:|[a-z]:[\\/]|[\\/]).*\.\w+$/i

/**
 * The files of a paste or drop. None if its text is the content: spreadsheets copy their cells as text together with a
 * picture of them. The text that comes with a copied file or picture is only its name, its path or a placeholder.
 */
export function pastedFiles(data: Pick<DataTransfer, 'files' | 'getData'>): File[] {
  const files = [...data.files]
  const names = files.flatMap(({ name }) => [name, name.replace(/\.\w+$/, ''), encodeURIComponent(name)])
  const isName = (line: string) =>
    placeholder.test(line) || path.test(line) || names.includes(line.replace(/^.*[\\/]/, ''))
  const lines = data
    .getData('text/plain')
    .trim()
    .split(/\s*[\r\n]\s*/)
  return lines.every(line => !line || isName(line)) ? files : []
}
