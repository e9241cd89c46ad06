type Node = { type: string; value?: string; children?: Node[] }

const broken = (text: string): Node[] =>
  text
    .split('\n')
    .flatMap((value, at) => [...(at ? [{ type: 'break' }] : []), ...(value ? [{ type: 'text', value }] : [])])

/** Lines end where the writer ended them, and `<br>` is one, as models write it into tables. */
export function lineBreaks() {
  const visit = (node: Node) => {
    if (!node.children) return
    node.children = node.children.flatMap(child => {
      visit(child)
      if (child.type === 'text' && child.value?.includes('\n')) return broken(child.value)
      return child.type === 'html' && /^<br\s*\/?>$/i.test(child.value ?? '') ? { type: 'break' } : child
    })
  }
  return visit
}
