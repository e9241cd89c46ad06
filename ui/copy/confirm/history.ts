import type { SavedCopy } from '#common/cloud/answers/texts.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { serialQueue } from '#common/queues.ts'
import type { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { replaceCopy } from '#ui/creation/model/workflow/changes.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { createStore } from '#ui/kit/store.ts'
import { KEPT_IN_HISTORY, openingOf, type TextWork } from '../requests/index.ts'
import type { Variants } from './variants.ts'

export type HistoryNeeds = Pick<TextWork, 'workflow' | 'flush'> & {
  cloud: Pick<typeof cloudApi, 'copyHistory' | 'saveCopyHistory' | 'deleteCopyHistory'>
  variants: Variants
}

/** A save outlives its dialog and its page. Whoever opens the history meanwhile waits, or would save the same again. */
const oneSaveAtATime = serialQueue()

/** The history dialog: what the cloud has kept, and what can be done with an entry. */
export function createCopyHistory({ workflow, flush, cloud, variants }: HistoryNeeds) {
  const store = createStore({
    open: false,
    items: [] as readonly SavedCopy[],
    loading: false,
    error: '',
    selected: null as string | null,
    /** The entry whose deletion waits for the user's word. */
    doomed: null as string | null,
    deleting: false,
    varying: false,
  })
  let opening = 0

  /** Moves the project's own history to the cloud, entry by entry. Answers why it has stopped, or nothing. */
  async function sendOwn(isOpen: () => boolean): Promise<string> {
    try {
      for (const { id, title, content } of workflow.read().copyHistory) {
        if (!isOpen()) break
        await cloud.saveCopyHistory(content, openingOf(title, 160))
        workflow.update(state => ({ ...state, copyHistory: state.copyHistory.filter(entry => entry.id !== id) }))
        await flush()
      }
      return ''
    } catch (error) {
      return `本机旧文案迁移未完成：${cleanBridgeError(error, '本机旧文案迁移失败')}`
    }
  }

  function close() {
    opening++
    store.set({ open: false, selected: null })
  }

  return {
    store,
    close,
    select: (selected: string) => store.set({ selected }),
    askToDelete: (doomed: string | null) => store.set({ doomed }),

    async open() {
      const mine = ++opening
      const isOpen = () => mine === opening
      store.set({ open: true, loading: true, error: '', selected: null })
      const trouble = await oneSaveAtATime(() => sendOwn(isOpen))
      if (!isOpen()) return
      const listed = await cloud
        .copyHistory()
        .then(({ items }) => ({ items, error: trouble }))
        .catch(error => ({ error: cleanBridgeError(error, '获取文案历史失败') }))
      if (isOpen()) store.set({ ...listed, loading: false })
    },

    /** Has a variant of the selected entry written, and offers it as the copy. */
    async vary() {
      const { selected, varying, items } = store.read()
      if (!selected || varying) return
      const token = workflow.captureCopyDraft()
      store.set({ varying: true })
      try {
        const listed = items.map(({ id }) => id)
        const copy = await variants.make(selected, listed)
        if (!copy) return
        if (await workflow.requestCopyReplacement(copy, state => replaceCopy(state, copy), token)) close()
        else toast.info(KEPT_IN_HISTORY)
      } catch (error) {
        toast.error(cleanBridgeError(error, '文字生成失败'))
      } finally {
        store.set({ varying: false })
      }
    },

    async remove() {
      const { doomed, deleting } = store.read()
      if (!doomed || deleting) return
      store.set({ deleting: true })
      try {
        if ((await variants.pending())?.id === doomed) throw new Error('请先核对这条文案的裂变请求，再删除历史')
        await cloud.deleteCopyHistory(doomed)
        const { items, selected } = store.read()
        store.set({ items: items.filter(({ id }) => id !== doomed), doomed: null })
        if (selected === doomed) store.set({ selected: null })
      } catch (error) {
        toast.error(cleanBridgeError(error, '删除文案历史失败'))
      } finally {
        store.set({ deleting: false })
      }
    },
  }
}

export type CopyHistory = ReturnType<typeof createCopyHistory>
