import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import type { ConversationSetting } from '#common/console/conversations.ts'
import { deepEqual } from '#common/deep-equal.ts'
import { cleanBridgeError, messageOf } from '#common/failure.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { useGuardedEditor } from '../shared/editors/editor-guard.tsx'
import { useUnsavedTexts } from '../shared/editors/unsaved-texts.ts'
import { useSaveWhenLeft } from '../shared/editors/use-save-when-left.ts'
import { consoleKey } from '../shared/requests/catalog.ts'
import { isOutdated, isUnclear, workspaceScopeKey } from '../shared/requests/request.ts'

const MOST_PHRASES = 20_000
const LONGEST_PHRASE = 1000

/** A whole number of seconds within the limits; invalid input counts as the minimum. */
export const seconds = (typed: number): number => Math.min(600, Math.max(1, Math.trunc(typed) || 1))

/** Adds phrases without duplicates; `cut` is true if some didn't fit. */
export function withPhrases(phrases: readonly string[], entries: readonly string[]): { list: string[]; cut: boolean } {
  const list = [...new Set([...phrases, ...entries].map(entry => entry.trim()).filter(Boolean))]
  if (list.some(phrase => phrase.length > LONGEST_PHRASE)) throw new Error('固定短语内容过长')
  return { list: list.slice(0, MOST_PHRASES), cut: list.length > MOST_PHRASES }
}

export function checkExpressions(expressions: readonly string[]): void {
  for (const expression of expressions) {
    if (!expression.trim()) throw new Error('正则表达式不能为空')
    try {
      new RegExp(expression)
    } catch {
      throw new Error('请输入有效的正则表达式')
    }
  }
}

/**
 * A setting and its unsaved edits. It can be edited while a save runs; what was typed meanwhile stays unsaved. After a
 * save with an unclear outcome the setting is read instead of saved again: if it holds the sent content the save is
 * confirmed, otherwise its version is the base of the next save.
 */
export function useSetting<Data, Form>(
  section: string,
  form: {
    read(): Promise<ConversationSetting<Data>>
    write(body: { expected_version: number; data: Data }): Promise<ConversationSetting<Data>>
    of(data: Data): Form
    /** The data that a save sends. Throws an error message for invalid input. */
    dataOf(form: Form): Data
  },
) {
  type Setting = ConversationSetting<Data>
  const queries = useQueryClient()
  const queryKey = consoleKey('settings', section)
  const query = useQuery({
    queryKey,
    queryFn: form.read,
    retry: false,
  })
  const [loaded, setLoaded] = useState<Setting | null>(null)
  const [value, setValue] = useState<Form | null>(null)
  const [changed, setChanged] = useState(false)
  const [saving, setSaving] = useState(false)
  /** What was sent without a clear answer. */
  const [unclear, setUnclear] = useState<Form | null>(null)
  const unknown = unclear !== null
  const running = useRef(false)
  const latest = useLatest(value)

  function adopt(setting: Setting) {
    setLoaded(setting)
    setValue(form.of(setting.data))
    setChanged(false)
    setUnclear(null)
  }
  /** The cloud holds `saved`. What was typed since is based on it. */
  function confirm(setting: Setting, saved: Form) {
    if (deepEqual(latest.current, saved)) adopt(setting)
    else {
      setLoaded(setting)
      setUnclear(null)
    }
  }
  const { data } = query
  // A newer version never replaces unsaved edits, but it does as soon as they are saved or discarded.
  if (data && !changed && !saving && (!loaded || data.version > loaded.version)) adopt(data)

  async function run(work: (isHere: () => boolean) => Promise<boolean>): Promise<boolean> {
    const scope = workspaceScopeKey()
    running.current = true
    setSaving(true)
    try {
      return await work(() => scope === workspaceScopeKey())
    } finally {
      running.current = false
      setSaving(false)
    }
  }

  async function saveConversationSetting(): Promise<boolean> {
    if (running.current || !loaded || value === null || unknown) return false
    let sent: Data
    try {
      sent = form.dataOf(value)
    } catch (error) {
      toast.error(messageOf(error))
      return false
    }
    return run(async isHere => {
      try {
        const answer = await form.write({ expected_version: loaded.version, data: sent })
        if (!isHere()) return true
        confirm(answer, value)
        queries.setQueryData(queryKey, answer)
        toast.success('保存成功')
        return true
      } catch (error) {
        toast.error(cleanBridgeError(error, '设置暂时无法保存'))
        if (isUnclear('with time-out', error)) setUnclear(value)
        // The error asks the user to open the setting again, which then shows the newest version.
        if (isOutdated(error)) void query.refetch()
        return false
      }
    })
  }

  async function checkConversationSetting(): Promise<void> {
    if (running.current || unclear === null) return
    await run(async isHere => {
      try {
        const answer = await form.read()
        if (!isHere()) return true
        if (deepEqual(answer.data, form.dataOf(unclear))) {
          confirm(answer, unclear)
          toast.success('已确认保存')
        } else {
          setLoaded(answer)
          setUnclear(null)
          setChanged(true)
          drop()
          toast.info('已读取当前版本，请核对后重新保存')
        }
        queries.setQueryData(queryKey, answer)
      } catch (error) {
        toast.error(cleanBridgeError(error, '当前配置暂时无法读取'))
      }
      return true
    })
  }

  const { leave, drop } = useSaveWhenLeft(!saving && !unknown, () => changed && void saveConversationSetting())
  useUnsavedTexts(changed, value, loaded?.data)
  useGuardedEditor({
    dirty: changed || unknown,
    locked: saving && '正在保存…',
    async save() {
      if (!unknown) return saveConversationSetting()
      // Ends the question if the last save is confirmed. Otherwise the user is told, and can save again.
      await checkConversationSetting()
      return false
    },
    discard: () => loaded && adopt(loaded),
  })

  return {
    value,
    changed,
    saving,
    unknown,
    disabled: saving || unknown,
    failure: loaded ? null : query.error,
    retry: () => void query.refetch(),
    edit(next: Form) {
      setValue(next)
      setChanged(true)
    },
    save: saveConversationSetting,
    /** Saves the edits, after a save that is running now. */
    leave: () => leave('setting'),
    check: checkConversationSetting,
  }
}
export type SettingState = Pick<ReturnType<typeof useSetting>, 'saving' | 'unknown' | 'check' | 'failure' | 'retry'>
