// The pages' source maps, kept in dist/maps, outside the folders that are shipped.
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync } from 'node:fs'
import { SourceMap } from 'node:module'
import { basename, join } from 'node:path'
import { dist } from './setup.mjs'

const folder = join(dist, 'maps')

/** Moves the source maps out of a built page's folder. */
export function keepMaps(page) {
  mkdirSync(folder, { recursive: true })
  for (const file of readdirSync(page, { recursive: true }))
    if (file.endsWith('.map')) renameSync(join(page, file), join(folder, basename(file)))
}

const maps = new Map()

function mapOf(script) {
  const file = join(folder, `${script}.map`)
  if (!maps.has(script))
    maps.set(script, existsSync(file) ? new SourceMap(JSON.parse(readFileSync(file, 'utf8'))) : null)
  return maps.get(script)
}

/** Translates the positions in a stack trace to the source files. */
export const readTrace = trace =>
  trace.replace(/[^\s()@]*?([\w.-]+\.js):(\d+):(\d+)/g, (place, script, line, column) => {
    const { fileName, lineNumber, columnNumber } = mapOf(script)?.findOrigin(Number(line), Number(column)) ?? {}
    return fileName ? `${fileName.replace(/^(\.\.\/)+/, '')}:${lineNumber}:${columnNumber}` : place
  })
