/*
 * Lets the user choose a platform and an account, capture its data and see the stored diagnosis
 * for it. The selection, the running step and the last error live in the shared diagnosis state.
 * `ConnectBar` writes the selection and `DiagnosisTab` looks up the diagnosis by the same
 * selection, so the lower part follows the account field. A capture that is still open locks the
 * selection until it is resolved or given up.
 */
import { useEffect } from 'react'
import type { DiagnosisPlatform } from '#common/companion/state.ts'
import {
  Button,
  EmptyFace,
  FailedFace,
  Failure,
  Field,
  Input,
  intoView,
  onEnter,
  Segments,
} from '#ui/kit/parts/index.ts'
import { GiveUpButton } from '../give-up-button.tsx'
import { useCompanion, useCompanionPage, useDiagnosis } from '../page/context.ts'
import { lastOf, UNREACHED } from '../page/diagnosis.ts'
import { DiagnosisView } from './diagnosis-view.tsx'
import './diagnosis.css'

/** "账号诊断". */
export function DiagnosisTab() {
  const { diagnosis, load } = useCompanionPage()
  const isUnread = useCompanion(state => state.unread)
  const platform = useDiagnosis(state => state.platform)
  const account = useDiagnosis(state => state.account)
  // Depends on the selection as well as on the stored diagnoses, so it is looked up again as the
  // user types.
  const shown = useCompanion(({ companion }) => lastOf(companion.diagnoses, { platform, account }))
  // Whatever `show` returns goes to React as the effect's cleanup, so it has to be a function or
  // nothing.
  useEffect(() => diagnosis.show(), [diagnosis])
  // Without the store a capture couldn't be saved, and earlier diagnoses would seem lost.
  if (isUnread)
    return (
      <FailedFace
        title="账号诊断没有打开"
        text="已有的诊断暂时读取不到，重试成功后会回到这里。"
        onRetry={() => void load()}
      />
    )
  return (
    <>
      <ConnectBar isFirst={!shown} />
      {shown ? (
        <DiagnosisView diagnosis={shown} />
      ) : (
        <EmptyFace title="了解账号，再决定下一条内容" text="连接公开账号，读取真实作品和可得指标。" />
      )}
    </>
  )
}

/** In the order in which they are offered. */
const platforms: readonly { id: DiagnosisPlatform; name: string; hint: string }[] = [
  { id: 'douyin', name: '抖音', hint: '抖音账号主页链接（推荐）' },
  { id: 'xiaohongshu', name: '小红书', hint: '小红书主页链接或用户 ID' },
  { id: 'channels', name: '视频号', hint: '视频号 sph ID 或 finder username' },
]

/** Selects an account and captures its data. Before the first capture, its button is the main one. */
function ConnectBar({ isFirst }: { isFirst: boolean }) {
  const { diagnosis } = useCompanionPage()
  const platform = useDiagnosis(state => state.platform)
  const account = useDiagnosis(state => state.account)
  // Shared with the analysis: while that runs, this bar is locked too.
  const busy = useDiagnosis(state => state.busy)
  const error = useDiagnosis(state => state.error)
  const capabilities = useDiagnosis(state => state.capabilities)
  // Set while an earlier capture is unresolved. If nothing runs at that time, the button asks for
  // that request again, and giving it up is offered beside it.
  const capture = useDiagnosis(state => state.capture)

  // Changing the selection now would make the form show another account than the one the open
  // request is for.
  const isLocked = busy !== null || capture !== null
  const capability = capabilities?.find(({ id }) => id === platform)
  // Compared with the exported message itself. This error gets a retry that loads again; other
  // errors show only their cause.
  const isUnreached = error === UNREACHED
  // An open capture may be queried even if the platform is unavailable by now, since nothing new
  // is started. A new one needs a platform known to be available and an account that isn't blank,
  // so it can't start before the capabilities are loaded. The Enter key checks this flag itself,
  // because it bypasses the button's disabled state.
  const canCapture = busy === null && (capture !== null || (capability?.available === true && account.trim() !== ''))
  return (
    <div className="sheet connect-account">
      <Segments
        label="平台"
        value={platform}
        options={platforms.map(({ id, name }) => ({
          value: id,
          label: name,
          disabled: isLocked,
          title: capabilities?.find(each => each.id === id)?.reason || undefined,
        }))}
        onChange={diagnosis.choosePlatform}
      />
      <Field label="账号 ID 或主页链接">
        <Input
          placeholder={platforms.find(({ id }) => id === platform)?.hint}
          value={account}
          disabled={isLocked}
          onChange={({ target }) => diagnosis.set({ account: target.value })}
          onKeyDown={onEnter(() => canCapture && void diagnosis.captureSnapshot())}
        />
      </Field>
      {capture && !busy && (
        <GiveUpButton
          text="这个账号可能已经采集完成。放弃后不能再取回，重新采集会另外计费。"
          onGiveUp={() => void diagnosis.giveUpCapture()}
        />
      )}
      <Button
        variant={isFirst ? 'default' : 'secondary'}
        busy={busy === 'capture'}
        disabled={!canCapture}
        onClick={() => void diagnosis.captureSnapshot()}
      >
        {busy ? '处理中…' : capture ? '查询原采集请求' : '连接并采集'}
      </Button>
      {capabilities && !capability?.available && (
        <p className="quiet whole">{capability?.reason || '平台账号采集暂不可用'}</p>
      )}
      {error && (
        // Shown wherever the user is: the failed action may have started at the end of the works.
        <div key={error} ref={intoView} className="whole">
          <Failure
            title={isUnreached ? '现在不能采集' : '这一步没有完成'}
            cause={error}
            action={
              isUnreached && (
                <Button variant="outline" size="sm" onClick={() => void diagnosis.load()}>
                  重试
                </Button>
              )
            }
          />
        </div>
      )}
    </div>
  )
}
