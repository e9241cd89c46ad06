import { useEffect, useRef, useState } from 'react'
import { CHANNEL_STATUS_LABELS, isFinalAuthorization } from '#common/channels/accounts.ts'
import { Button } from '#ui/kit/parts/index.ts'
import { useStore } from '#ui/kit/store.ts'
import type { Authorization } from './authorization.ts'

export const AuthorizationTrouble = ({ error }: { error: string }) =>
  error && (
    <p className="trouble" role="alert">
      {error}
    </p>
  )

/** How the request stands, and what to do next about it. */
export function AuthorizationStatus({ authorization }: { authorization: Authorization }) {
  const { answer, unknown, error, busy } = useStore(authorization.store)
  const isOpen = !answer || !isFinalAuthorization(answer.status)
  const place = useRef<HTMLDivElement>(null)
  // In a small window it would come up out of sight.
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever there is something new to read
  useEffect(() => {
    void place.current?.scrollIntoView({ block: 'nearest' })
  }, [answer, unknown, error])
  return (
    <div ref={place} className="account-authorization">
      <AuthorizationTrouble error={error} />
      {(answer || unknown) && (
        <>
          <div role="status">
            <b>{answer ? (CHANNEL_STATUS_LABELS[answer.status] ?? answer.status) : '授权结果尚未确认'}</b>
            {answer?.message && <p className="quiet">{answer.message}</p>}
          </div>
          {answer?.qr_url && <CodePicture key={answer.qr_url} url={answer.qr_url} />}
          <div className="beside">
            {answer?.authorization_url && (
              <Button variant="outline" disabled={busy} onClick={() => void authorization.openPage()}>
                前往平台完成授权
              </Button>
            )}
            {isOpen && (
              <Button busy={busy} onClick={() => void authorization.query()}>
                {busy ? '正在处理…' : '查询授权结果'}
              </Button>
            )}
          </div>
        </>
      )}
    </div>
  )
}

function CodePicture({ url }: { url: string }) {
  const [failed, setFailed] = useState(false)
  return failed ? (
    <p className="trouble" role="alert">
      二维码无法显示，请查询授权结果
    </p>
  ) : (
    <img className="code" src={url} alt="请扫码完成账号授权" onError={() => setFailed(true)} />
  )
}
