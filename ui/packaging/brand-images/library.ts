/*
 * Keeps the state of one account's brand images and carries out their changes in the cloud.
 * Components read `store` and call the returned methods, which put their outcome back into it.
 * Saving or deleting the opened picture goes through `write`, a batch of new files through
 * `savePending`; they share the `busy` flag, so one can't start during the other, and after
 * success they read the list again. Answers reach the state only between `open` and the call of
 * the function it returns.
 */
import type { BrandImageCategory } from '#common/bridge/records.ts'
import type { BrandAsset } from '#common/creation/media.ts'
import { cleanBridgeError } from '#common/failure.ts'
import type { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { checkBrandImageFile } from '#ui/creation/model/media/brand-images.ts'
import { createStore } from '#ui/kit/store.ts'

export const MAX_NAME = 80

type Naming = { name: string; category: BrandImageCategory }
type PendingUpload = Naming & { file: File; error?: string; done: boolean }

export type LibraryState = {
  /** Undefined until the list has been read. */
  items?: readonly BrandAsset[]
  /** The picture whose details are shown, with the user's changes. */
  opened?: Naming & { item: BrandAsset; replacement?: File }
  /**
   * Rows are addressed by index, so the order must not change while a batch is open; saved rows
   * stay in it, marked `done`.
   */
  pending: readonly PendingUpload[]
  dialog?: 'upload' | 'delete'
  busy: boolean
  error: string
}

export type LibraryNeeds = {
  cloud: Pick<typeof cloudApi, 'brandAssets' | 'uploadBrandAsset' | 'updateBrandAsset' | 'deleteBrandAsset'>
  /** Shows a success message. */
  done(sentence: string): void
}

export type BrandLibrary = ReturnType<typeof createBrandLibrary>

/**
 * A blank name doesn't count against a file here: the upload may be started, and `upload` then
 * reports the missing name.
 */
export const canUpload = ({ done, file }: PendingUpload) => !done && !checkBrandImageFile(file)

/** The state and the operations of one account's brand images. */
export function createBrandLibrary({ cloud, done }: LibraryNeeds) {
  const store = createStore<LibraryState>({ pending: [], busy: false, error: '' })
  let isOpen = false
  // Numbers the reads, so that only the latest one started may change the state. If read 3 answers
  // before read 2, then 2 is no longer equal to `loads` and its list is dropped.
  let loads = 0

  async function load() {
    const own = ++loads
    // A failure carries no `items`, so a list read earlier stays visible beside the error.
    const change = await cloud.brandAssets().then(
      ({ items }) => ({ items, error: '' }),
      error => ({ error: cleanBridgeError(error, '图片资产读取失败') }),
    )
    if (isOpen && own === loads) store.set(change)
  }

  const changePending = (index: number, change: Partial<PendingUpload>) =>
    store.set({ pending: store.read().pending.map((each, at) => (at === index ? { ...each, ...change } : each)) })

  function changeOpened(change: Partial<LibraryState['opened']>) {
    const { opened } = store.read()
    if (opened) store.set({ opened: { ...opened, ...change } })
  }

  async function upload({ name, category, file }: PendingUpload): Promise<Partial<PendingUpload>> {
    // Trouble with the file comes before a missing name. Both are returned and not thrown, so the
    // batch goes on with the next file.
    const trouble = checkBrandImageFile(file) ?? (name.trim() ? undefined : '请输入资产名称')
    if (trouble) return { error: trouble }
    return cloud.uploadBrandAsset(name.trim(), category, file).then(
      () => ({ done: true, error: undefined }),
      error => ({ error: cleanBridgeError(error, '上传失败，请重试') }),
    )
  }

  /** Changes the opened picture in the cloud; `work` returns the state to show afterwards. */
  async function write(work: () => Promise<Partial<LibraryState>>, success: string, failure: string) {
    if (store.read().busy) return
    store.set({ busy: true, error: '' })
    try {
      const change = await work()
      if (!isOpen) return
      store.set({ ...change, busy: false })
      done(success)
      // `load` turns its own failure into state, so a failed read isn't reported as a failed save.
      await load()
    } catch (error) {
      if (isOpen) store.set({ busy: false, error: cleanBridgeError(error, failure) })
    }
  }

  const viewOf = (item: BrandAsset) => ({ item, name: item.name, category: item.category })

  return {
    store,
    load,
    /** Reads the list. The returned function stops all requests and updates: another account may have signed in. */
    open(): () => void {
      isOpen = true
      void load()
      // Requests under way aren't aborted; the `isOpen` checks after each wait drop their results.
      return () => {
        isOpen = false
      }
    },
    showDialog(dialog: LibraryState['dialog']) {
      // Asking to delete clears an older error, which the confirm dialog would otherwise show.
      if (!store.read().busy) store.set({ dialog, ...(dialog === 'delete' && { error: '' }) })
    },

    chooseFiles(files: readonly File[], category: BrandImageCategory) {
      // Only the last extension is cut: 'b.v2.jpg' becomes 'b.v2'. Unfit files are kept in the
      // batch with their error.
      const pending = files.map(file => ({
        file,
        category,
        done: false,
        error: checkBrandImageFile(file),
        name: file.name.replace(/\.[^.]+$/, '').slice(0, MAX_NAME),
      }))
      if (pending.length > 0) store.set({ pending, dialog: 'upload' })
    },
    describePending(index: number, naming: Partial<Naming>) {
      const { file } = store.read().pending[index] ?? {}
      // A new name clears a message about the name or a failed upload, but brings back trouble
      // with the file itself. A new category leaves the message alone.
      changePending(index, { ...naming, ...(file && 'name' in naming && { error: checkBrandImageFile(file) }) })
    },
    /** Uploads the unsaved files, one after another. */
    async savePending() {
      const { pending, busy } = store.read()
      if (busy) return
      store.set({ busy: true })
      for (const [index, each] of pending.entries()) {
        if (each.done) continue
        const outcome = await upload(each)
        if (!isOpen) return
        changePending(index, outcome)
      }
      // Read anew, since the `pending` from the start of the loop lacks the outcomes. An
      // incomplete batch stays open, and the next attempt skips what is done.
      const isComplete = store.read().pending.every(each => each.done)
      store.set({ busy: false, ...(isComplete && { pending: [], dialog: undefined }) })
      if (isComplete) done('图片已保存')
      await load()
    },

    /** Without an item: returns to the list and reloads it. */
    show(item?: BrandAsset) {
      store.set({ opened: item && viewOf(item), error: '' })
      if (!item) void load()
    },
    describe: (naming: Partial<Naming>) => changeOpened(naming),
    /** Without a file: keeps the present picture. */
    replace(file?: File) {
      if (store.read().busy) return
      // Without a file there is nothing to check, and the replacement is removed. A refused file
      // only sets the error.
      const error = (file && checkBrandImageFile(file)) ?? ''
      store.set({ error })
      if (!error) changeOpened({ replacement: file })
    },
    async save() {
      const { opened } = store.read()
      if (!opened) return
      const { item, category, replacement } = opened
      const name = opened.name.trim()
      const work = async () => {
        const saved = await (replacement
          ? cloud.uploadBrandAsset(name, category, replacement, item.id)
          : cloud.updateBrandAsset(item.id, name, category))
        // The user may have left or opened another picture meanwhile; its draft must not be
        // overwritten. Otherwise the saved item becomes the new draft, without a replacement.
        return store.read().opened?.item.id === item.id ? { opened: viewOf(saved) } : {}
      }
      await write(work, '已保存', '保存失败')
    },
    async remove() {
      const id = store.read().opened?.item.id
      if (!id) return
      const work = async () => {
        await cloud.deleteBrandAsset(id)
        // Taken out here as well, so the picture is gone even if the following read fails.
        return { opened: undefined, dialog: undefined, items: store.read().items?.filter(item => item.id !== id) }
      }
      await write(work, '已删除', '删除失败')
    },
  }
}
