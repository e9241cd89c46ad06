/**
 * Types a Markdown file imported with `?raw` as its plain text.
 */
declare module '*.md?raw' {
  const text: string
  export default text
}
