/*
 * Shows a QR code and, as another way in, a button that copies the link. Both addresses start from
 * webSite(), and the button stays whether or not the image loads.
 */
import { Copy, Gift } from 'lucide-react'
import { useState } from 'react'
import { webSite } from '#ui/kit/desktop/bridge.ts'
import { copyText } from '#ui/kit/notices/copy-text.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button } from '#ui/kit/parts/index.ts'
import './promotion.css'

/** "推广与奖励": the QR code of the partner programme, whose pages open in WeChat. */
export function MyReferralPage() {
  // Set when the image fails and not reset here, so the text stays in its place until the page is
  // mounted anew.
  const [lost, setLost] = useState(false)
  // Both outcomes are handled in one then, so a rejected copy ends in a toast.
  const copy = () =>
    copyText(`${webSite()}/partners`).then(
      () => toast.success('链接已复制'),
      () => toast.error('复制失败，请稍后重试'),
    )
  return (
    <section className="sheet referral">
      <Gift className="icon" aria-hidden="true" />
      <h1>推广与奖励</h1>
      <p className="quiet">微信扫码，查看推广物料、推荐成果与奖励。</p>
      {lost ? (
        <p className="code phrases" role="status">
          二维码暂时无法加载，可复制链接到微信打开。
        </p>
      ) : (
        <img
          className="code"
          src={`${webSite()}/v1/public/sales/partners/entry-qr`}
          alt="微信扫码进入推广应用"
          onError={() => setLost(true)}
        />
      )}
      <Button onClick={copy}>
        <Copy className="icon" />
        复制微信入口
      </Button>
    </section>
  )
}
