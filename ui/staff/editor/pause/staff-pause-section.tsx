/*
 * Edits the rules that pause the AI: the customer's mood, keywords, and messages sent from the
 * platform's side. Everything shown comes from the shared draft and goes back through change,
 * except the keyword being typed, which stays local until it is added. Keywords are kept as one
 * text with a line for each, and platform settings as an object with the platform as key.
 * Platforms without stored settings are shown with defaults, which are written only once something
 * is changed in their row.
 */
import { useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import type { PlatformPause } from '#common/staff/records.ts'
import { KeywordTags } from '#ui/console/shared/keywords.tsx'
import { Options } from '#ui/console/shared/options.tsx'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Checkbox, Input, NativeSelect, onEnter, onLeave, Table } from '#ui/kit/parts/index.ts'
import { mergeKeywords } from '#ui/staff/shared/keywords.ts'
import { PAUSE_PLATFORMS } from '#ui/staff/shared/vocabularies.ts'
import type { StaffForm } from '../../shared/form.ts'
import { PauseWhitelistPopover } from './pause-whitelist-popover.tsx'

/**
 * Stands in for a platform with nothing stored. As a constant it gives the popover the same empty
 * whitelist on each render, and the popover relies on that to see whether its draft was touched.
 */
const noPause: PlatformPause = { enabled: false, recover_seconds: null, whitelist: [] }
/**
 * The seconds are strings because a select's value is one. The row turns the choice back into a
 * number, so "30" is stored as 30, and the empty choice is stored as null, meaning no recovery.
 */
const recoveries = ['15', '30', '60', '90'].map(seconds => [seconds, `${seconds}秒`] as const)

/** When a staff member stops answering, and a person is called for. */
export function StaffPauseSection({ data, change }: StaffForm) {
  const [typed, setTyped] = useState('')
  // Splitting an empty text gives one empty entry, which the filter drops, so no keywords means an
  // empty list. While pause_keyword_enabled is unset, the length of this list decides how the
  // switch is shown: on with one keyword or more, off with none.
  const keywords = data.pause_keywords.split('\n').filter(Boolean)
  const putKeywords = (list: readonly string[]) => change('pause_keywords', list.join('\n'))

  // Runs both on Enter and on leaving the field. Blank input returns early, so leaving an empty
  // field does nothing, and leaving it after Enter doesn't add the keyword a second time.
  function add() {
    if (!typed.trim()) return
    try {
      putKeywords(mergeKeywords(keywords, [typed]))
      // Comes after the merge, which may throw. A refused keyword then stays in the field, where
      // the user can correct it.
      setTyped('')
    } catch (error) {
      toast.error(cleanBridgeError(error, '关键词无效'))
    }
  }
  return (
    <div className="staff-pause">
      <section className="stack">
        <header>
          <h3>暂停规则</h3>
          <p className="quiet">触发条件满足时立即暂停 AI 接待，等待人工介入</p>
        </header>
        <div className="stack">
          <Checkbox
            role="switch"
            label="情绪暂停"
            checked={data.pause_emotion}
            onChange={checked => change('pause_emotion', checked)}
          />
          <p className="small quiet">顾客情绪不好时（含投诉、愤怒、催促等情绪信号），暂停接待</p>
        </div>
        <div className="stack">
          <Checkbox
            role="switch"
            label="关键词暂停"
            checked={data.pause_keyword_enabled ?? keywords.length > 0}
            onChange={checked => change('pause_keyword_enabled', checked)}
          />
          <p className="small quiet">当顾客消息中出现指定关键词时，暂停接待</p>
          <KeywordTags className="staff-keywords" keywords={keywords} removeLabel="删除关键词" onChange={putKeywords} />
          <Input
            aria-label="暂停关键词"
            placeholder="请输入内容并按回车"
            value={typed}
            onChange={event => setTyped(event.target.value)}
            onKeyDown={onEnter(add)}
            // Whoever forgets to press Enter would save, and believe that the keyword is there.
            onBlur={onLeave(add)}
          />
        </div>
      </section>

      <section className="stack">
        <header>
          <h3>平台侧消息暂停</h3>
          <p className="quiet">
            接收到平台侧发送的消息时自动暂停，恢复时间可配置。命中「消息白名单」的消息不触发暂停。
          </p>
        </header>
        <Table className="staff-platforms">
          <tbody>
            {PAUSE_PLATFORMS.map(([platform, label]) => {
              // Later spreads win, so stored values replace the defaults, and a platform with no
              // entry gets the defaults alone.
              const pause = { ...noPause, ...data.pause_platforms[platform] }
              // Writes the whole entry and keeps the other platforms. Choosing 30 seconds for a
              // platform without an entry stores enabled false, recover_seconds 30 and an empty
              // whitelist.
              const put = (part: Partial<PlatformPause>) =>
                change('pause_platforms', { ...data.pause_platforms, [platform]: { ...pause, ...part } })
              return (
                <tr key={platform}>
                  <th scope="row">{label}</th>
                  <td>
                    <Checkbox
                      role="switch"
                      label={<span className="only-spoken">{label}平台消息暂停</span>}
                      checked={pause.enabled}
                      onChange={enabled => put({ enabled })}
                    />
                  </td>
                  <td>
                    <NativeSelect
                      aria-label={`${label}暂停恢复时间`}
                      value={pause.recover_seconds ?? ''}
                      onChange={({ target }) => put({ recover_seconds: target.value ? Number(target.value) : null })}
                    >
                      <Options first="暂停后不恢复" options={recoveries} />
                    </NativeSelect>
                  </td>
                  <td>
                    <PauseWhitelistPopover
                      label={label}
                      disabled={!pause.enabled}
                      rules={pause.whitelist}
                      onChange={whitelist => put({ whitelist })}
                    />
                  </td>
                </tr>
              )
            })}
          </tbody>
        </Table>
        <p className="small quiet">
          对话开始的第一条消息如果是来自平台侧的消息，更可能是欢迎语/触达消息，AI仍然正常接待
        </p>
      </section>
    </div>
  )
}
