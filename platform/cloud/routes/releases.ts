/*
 * Serves files below the releases folder to anybody, whole or by range.
 */
import { lstatSync } from 'node:fs'
import { extname, join } from 'node:path'
import { type Routes, refusal, route } from '../core/route.ts'
import { ranged } from './assets.ts'

const ROOT = '/downloads/'
/**
 * No segment may start with a dot, which rules out `..` and hidden files.
 */
const SAFE_PATH = /^(?:[\w-][\w.-]*\/)*[\w-][\w.-]*$/

/** The published releases of the program and its interface: a folder served as static files. */
export const releaseRoutes: Routes = ({ releases }) => [
  route({
    method: 'GET',
    path: `${ROOT}*`,
    open: true,
    handle({ request, headers }) {
      const path = new URL(request.url ?? '', 'http://127.0.0.1').pathname.slice(ROOT.length)
      const file = join(releases, path)
      // `lstatSync` does not follow links, so a path ending in a symbolic link is refused.
      const status = SAFE_PATH.test(path) ? lstatSync(file, { throwIfNoEntry: false }) : undefined
      if (!status?.isFile()) throw refusal(404, '没有这个文件')
      return ranged({ file, size: status.size, format: extname(file).slice(1) }, headers.range)
    },
  }),
]
