// Source maps of the pages. They lie in dist/maps by the names of their scripts, outside the folders that are shipped.
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync } from 'node:fs'
import { SourceMap } from 'node:module'
import { basename, join } from 'node:path'
import { dist } from './setup.mjs'

const folder = join(dist, 'maps')

/** Takes the source maps out of a built page. */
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

/** A stack trace with the places in the source instead of those in the built scripts. */
export const readTrace = trace =>
  trace.replace(/[^\s()@]*?([\w.-]+\.js):(\d+):(\d+)/g, (place, script, line, column) => {
    const { fileName, lineNumber, columnNumber } = mapOf(script)?.findOrigin(Number(line), Number(column)) ?? {}
    return fileName ? `${fileName.replace(/^(\.\.\/)+/, '')}:${lineNumber}:${columnNumber}` : place
  })
