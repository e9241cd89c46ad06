import type { DefaultSettingKey, DefaultSettings } from '#common/creation/default-settings.ts'
import { createStore } from '#ui/kit/store.ts'
import type { cloudApi } from '../cloud/cloud-api.ts'

/** Changes an account's default settings, one at a time. */
export function createSettingsChange(
  needs: Pick<typeof cloudApi, 'updateDefaultSetting' | 'resetDefaultSettings'> & {
    /** Whether the account of these settings is still signed in. */
    holds(): boolean
    /** The settings as they were last read, and the place of newer ones. */
    loaded(): DefaultSettings | undefined
    keep(settings: DefaultSettings): void
    /** Gives up readings that are under way: their answers are older than the change. */
    stopReading(): Promise<void>
    readAgain(): void
  },
) {
  const store = createStore({ saving: false })
  const check = () => {
    if (!needs.holds()) throw new Error('账号已切换，请重新加载')
  }

  return {
    store,
    /** Without a category the system's defaults come back. */
    async change(category?: DefaultSettingKey, value?: unknown): Promise<DefaultSettings> {
      check()
      const before = needs.loaded()
      if (!before || store.read().saving) throw new Error('请等待默认设置加载或修改完成')
      store.set({ saving: true })
      try {
        await needs.stopReading()
        check()
        const after = category
          ? await needs.updateDefaultSetting(before.revision, category, value)
          : await needs.resetDefaultSettings(before.revision)
        check()
        needs.keep(after)
        return after
      } catch (error) {
        // The cloud refuses a change of settings that are no longer the newest.
        if (needs.holds()) needs.readAgain()
        throw error
      } finally {
        store.set({ saving: false })
      }
    },
  }
}
