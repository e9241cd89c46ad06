/*
 * Shows a WeChat sign-in code and turns the state of one polling object into what the user sees.
 * Enabling the panel starts an attempt; the store that the attempt writes to then drives the
 * image, the cover, the icon and the line of text. While the panel is disabled nothing is
 * requested, and the button on the cover asks for the agreement instead.
 */
import { CircleAlert, CircleCheck, RefreshCw, ScanLine } from 'lucide-react'
import { useEffect, useState } from 'react'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { Button, Spinner } from '#ui/kit/parts/index.ts'
import { useStore } from '#ui/kit/store.ts'
import { createWechatQr, isCovered, qrLine } from './wechat-qr.ts'

/** The panel keeps the callbacks of its first render. */
type WechatQrLoginPanelProps = {
  /** False until the agreement and the notices are accepted. */
  enabled: boolean
  onAgreement(): void
  onPhoneNeeded(): void
  onSession(snapshot: unknown): void
}

/** Signs in by a QR code that the user scans with WeChat. Unmounting cancels the attempt. */
export function WechatQrLoginPanel({ enabled, onAgreement, onPhoneNeeded, onSession }: WechatQrLoginPanelProps) {
  const [qr] = useState(() => createWechatQr({ bridge: getDesktopBridge, onSession, onPhoneNeeded }))
  const state = useStore(qr.store)
  useEffect(() => {
    if (!enabled) return
    qr.refresh()
    // Also runs when `enabled` turns false, so a withdrawn agreement cancels the attempt just as
    // unmounting does.
    return qr.stop
  }, [enabled, qr])

  // Stopping leaves the last image in the store, so a disabled panel has to cover it itself.
  const covered = !enabled || isCovered(state)
  const troubled = enabled && (state.expired || state.message !== '')
  // A failed poll sets a message but leaves the status at `scanned`; the trouble then wins over
  // the check mark.
  const scanned = enabled && !troubled && state.status === 'scanned'
  const Icon = troubled ? CircleAlert : ScanLine
  return (
    <div className="wechat-qr">
      <div className="code">
        {state.image ? <img src={state.image} alt="微信登录二维码" draggable={false} /> : !covered && <Spinner />}
        {covered && (
          <div className="cover">
            {scanned && <CircleCheck className="icon scanned" aria-hidden="true" />}
            {enabled ? (
              <Button
                variant={scanned ? 'ghost' : 'default'}
                size={scanned ? 'sm' : 'default'}
                aria-label="刷新微信登录二维码"
                title="刷新二维码"
                onClick={qr.refresh}
              >
                <RefreshCw className="icon" />
                刷新
              </Button>
            ) : (
              <Button title="确认使用约定" onClick={onAgreement}>
                确认使用约定
              </Button>
            )}
          </div>
        )}
      </div>
      <p className="beside" role="status">
        <Icon className="icon" aria-hidden="true" />
        <b>{enabled ? qrLine(state) : '请先确认使用约定'}</b>
      </p>
    </div>
  )
}
