import { readFileSync } from 'node:fs'
import type { PageOptions } from '../../index.ts'
import type { Session } from '../browser/protocol.ts'
import type { IsolatedOptions } from '../page-options.ts'
import { callOf, type PageScript, scriptOf } from '../page-scripts.ts'
import { MOST_MESSAGE_BYTES } from '../serving/sockets.ts'
import { BINDING, WORLD } from './bridge.ts'

const bundles = new Map<string, string>()

/** A bundled bridge script as an expression: the file leaves its function in the variable `bridge`. */
function bridgeFunction(path: string): string {
  const code = bundles.get(path) ?? readFileSync(path, 'utf8')
  bundles.set(path, code)
  return `(() => {${code}\nreturn bridge})()`
}

/** Has every document of a page start with the bridge's two ends: one among its scripts, one in a world beside them. */
export async function installWorlds(
  session: Session,
  page: PageOptions,
  options: Pick<IsolatedOptions, 'names' | 'label' | 'system'> & { own: PageScript[] },
): Promise<void> {
  const { names, label, system, own } = options
  const isolated: IsolatedOptions = {
    names,
    label,
    system,
    binding: BINDING,
    mostBytes: MOST_MESSAGE_BYTES,
    args: page.args ?? {},
  }
  const scripts = [...own.map(scriptOf), ...(page.bridge ? [bridgeFunction(page.bridge)] : [])]
  const beside = callOf(
    'isolated-world',
    scriptOf('crossing'),
    scriptOf('parcels'),
    JSON.stringify(isolated),
    scriptOf('every-frame'),
    `[${scripts.join(',')}]`,
  )
  const among = callOf('page-world', scriptOf('crossing'), JSON.stringify(names))
  await Promise.all([
    session.send('Runtime.addBinding', { name: BINDING, executionContextName: WORLD }),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source: among }),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source: beside, worldName: WORLD }),
  ])
}
