export type UploadRules = {
  /** As of a file input: ".png,image/*". */
  accept?: string
  multiple?: boolean
  /** The sentence that says why this file can't be used, or nothing; decides alone where it is given. */
  check?(file: File): string | null | undefined
}

/** Only the picker is held to `accept`, and only until the user asks it for all files. */
function accepts(accept: string, { name, type }: File): boolean {
  return accept.split(',').some(entry => {
    const kind = entry.trim().toLowerCase()
    if (kind.startsWith('.')) return name.toLowerCase().endsWith(kind)
    return kind.endsWith('/*') ? type.startsWith(kind.slice(0, -1)) : type === kind
  })
}

/** Parts what was picked into the files that can be used and the sentences about the others. */
export function sortUploads(picked: readonly File[], { accept, multiple, check }: UploadRules) {
  if (!multiple && picked.length > 1) return { files: [], troubles: ['一次只能选择一个文件'] }
  const troubleOf = check ?? (file => (!accept || accepts(accept, file) ? undefined : '不支持此文件格式'))
  const files: File[] = []
  const troubles = new Set<string>()
  for (const file of picked) {
    const trouble = troubleOf(file)
    if (trouble) troubles.add(trouble)
    else files.push(file)
  }
  return { files, troubles: [...troubles] }
}
