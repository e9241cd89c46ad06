/*
 * Checks a request, binds it to the signed-in account and hands it to the operation of that name.
 * Each call gets its user's store, a shared lazy read of the records and a scope that is checked
 * again before anything is returned. Stores are kept for the controller's lifetime, so that
 * whenIdle can wait for all of them.
 */
import { accountScope } from '#common/account.ts'
import { Failure } from '#common/failure.ts'
import { checkInput, type Operations } from './calls.ts'
import { accountOperations } from './operations/accounts.ts'
import { articleOperations } from './operations/articles.ts'
import { platformOperations } from './operations/platform.ts'
import type { ImageImport } from './outside/images.ts'
import type { WechatPlatform } from './platform/index.ts'
import { articleOf, createGrowthStore, type GrowthStore } from './store/index.ts'
import { createTasks, type TaskOptions } from './tasks/index.ts'

export type GrowthControllerOptions = TaskOptions & {
  /** Holds a folder for each user. */
  root: string
  platform?: WechatPlatform
  imageImport?: ImageImport
}

/** Runs every article operation for the account that is signed in when it is asked for. */
export function createGrowthController({ root, platform, imageImport, ...options }: GrowthControllerOptions) {
  const { snapshot } = options
  const stores = new Map<string, GrowthStore>()
  const tasks = createTasks(options)
  const operations: Operations = {
    ...articleOperations,
    ...accountOperations,
    ...platformOperations,
    ...tasks.operations,
    // Stands after the spreads to replace the plain version: tasks are resumed before the state is
    // read.
    async state(call) {
      await tasks.resume(call)
      return articleOperations.state(call)
    },
    async imageImport({ given }) {
      if (!imageImport) throw new Failure('图片读取服务连接失败，请重试')
      return imageImport(given.url)
    },
  }

  function storeOf(ownerId: string): GrowthStore {
    const store = stores.get(ownerId) ?? createGrowthStore(root, ownerId)
    stores.set(ownerId, store)
    return store
  }

  return {
    async execute(input: unknown): Promise<unknown> {
      const { operation, given } = checkInput(input)
      if (!snapshot()?.user?.id) throw new Failure('请先登录Morvia账号')
      const scope = accountScope(snapshot, '账号已变化，请重新打开文章')
      const store = storeOf(scope.ownerId)
      // Lazy and memoised: the records may be large, and operations that only write never need them.
      let copy: ReturnType<GrowthStore['read']> | undefined
      async function read() {
        // Keeps the promise and not the data, so that callers overlapping within one operation
        // share a single read.
        copy ??= store.read()
        const data = await copy
        scope.check()
        return data
      }
      const article = async () => articleOf(await read(), given.articleId)
      const result = await operations[operation]({ given, scope, store, read, article, platform })
      // The account may have changed during the work. What was stored stays, but the answer is
      // withheld.
      scope.check()
      return result
    },

    async whenIdle(): Promise<void> {
      await tasks.whenIdle()
      // The stores are listed after the tasks have finished, so one opened meanwhile is waited for
      // too.
      await Promise.all([...stores.values()].map(store => store.whenIdle()))
      await platform?.whenIdle()
    },
  }
}
