/*
 * Runs the file-picking script in an isolated world of the page, then asks the browser for the
 * path of each file in the list it returns. An error at any step reaches the caller as one Failure
 * with the cause attached.
 */
import { Failure } from '#common/failure.ts'
import type { Filter } from '../../index.ts'
import type { Session } from '../browser/protocol.ts'
import { callOf } from '../page-scripts.ts'

/** Has the browser ask for files, as it does for a page's own field; the page itself never learns of them. */
export async function pickFiles(
  { session, targetId }: { session: Session; targetId: string },
  { multiple = false, filters = [] }: { multiple?: boolean; filters?: Filter[] },
): Promise<string[]> {
  const endings = filters.flatMap(filter => filter.extensions)
  // The endings png and jpg become ".png,.jpg"; a "*" among them drops the whole list.
  const accept = endings.includes('*') ? '' : endings.map(ending => `.${ending}`).join(',')
  try {
    // A page's main frame has the same id as its target.
    const world = await session.send('Page.createIsolatedWorld', { frameId: targetId, worldName: 'shell-files' })
    const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
      contextId: world.executionContextId,
      expression: callOf('pick-files', JSON.stringify({ accept, multiple })),
      awaitPromise: true,
      userGesture: true,
    })
    // The list has to come back as a handle, since the paths are looked up from the file objects.
    if (exceptionDetails || !result.objectId) throw new Error(exceptionDetails?.text ?? 'The page gave no list')
    const { objectId } = result
    const { result: entries } = await session.send('Runtime.getProperties', { objectId, ownProperties: true })
    // Keeps the entries named 0, 1 and so on, and leaves out others such as `length`.
    const files = entries.flatMap(({ name, value }) => (/^\d+$/.test(name) && value?.objectId ? value.objectId : []))
    const found = await Promise.all(files.map(file => session.send('DOM.getFileInfo', { objectId: file })))
    session.tell('Runtime.releaseObject', { objectId })
    return found.map(file => file.path)
  } catch (cause) {
    throw new Failure('文件选择窗口未能打开，请重试', { cause })
  }
}
