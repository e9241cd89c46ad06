import { accountScope, type SnapshotSource } from '#common/account.ts'
import { Failure } from '#common/failure.ts'
import { notYet } from '../neighbours/not-yet.ts'
import { accountOperations } from './operations/accounts.ts'
import { articleOperations } from './operations/articles.ts'
import type { Operations } from './operations/index.ts'
import { checkInput } from './operations/input.ts'
import { platformOperations } from './operations/platform.ts'
import type { ImageImport } from './outside/images.ts'
import type { WechatPlatform } from './platform/index.ts'
import { articleOf, createGrowthStore, type GrowthStore } from './store/index.ts'

const operations: Operations = {
  ...articleOperations,
  ...accountOperations,
  ...platformOperations,
  async imageImport({ imageImport, given }) {
    if (!imageImport) throw new Failure('图片读取服务连接失败，请重试')
    return imageImport(given.url)
  },
  generate: notYet('文章生成'),
  task: notYet('文章生成'),
  cancel: notYet('文章生成'),
  accept: notYet('文章生成'),
  retryMedia: notYet('文章生成'),
}

export type GrowthControllerOptions = {
  /** Holds a folder for each user. */
  root: string
  snapshot: SnapshotSource
  platform?: WechatPlatform
  imageImport?: ImageImport
}

/** Runs every article operation for the account that is signed in when it is asked for. */
export function createGrowthController({ root, snapshot, platform, imageImport }: GrowthControllerOptions) {
  const stores = new Map<string, GrowthStore>()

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
      // Read once and only when asked for: saving reads for itself, and the records may be large.
      let copy: ReturnType<GrowthStore['read']> | undefined
      async function read() {
        copy ??= store.read()
        const data = await copy
        scope.check()
        return data
      }
      const article = async () => articleOf(await read(), given.articleId)
      const result = await operations[operation]({ given, scope, store, read, article, platform, imageImport })
      scope.check()
      return result
    },

    async whenIdle(): Promise<void> {
      await Promise.all([...stores.values()].map(store => store.whenIdle()))
      await platform?.whenIdle()
    },
  }
}
