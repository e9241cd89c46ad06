import { Button, classes } from '#ui/kit/parts/index.ts'
import { useGrowth, useGrowthPage, usePlatform } from '../page/context.ts'
import { GrowthModal } from '../pieces/growth-modal.tsx'
import { bindingEnd } from './rules.ts'

/** The code that the owner of an official account scans. */
export function BindDialog() {
  const page = useGrowthPage()
  const { bindAccount } = usePlatform()
  const authorization = useGrowth(state => state.authorization)
  const busy = useGrowth(state => state.platformBusy)
  if (!authorization) return null
  const waits = authorization.status === 'pending'
  return (
    <GrowthModal
      title="绑定公众号"
      onClose={() => page.set({ dialog: null, syncBase: null })}
      footer={
        <Button variant={waits ? 'outline' : 'default'} busy={busy} onClick={bindAccount}>
          重新扫码
        </Button>
      }
    >
      <div className={classes('growth-binding', !waits && 'ended')} role="status">
        {waits ? (
          <>
            {authorization.qrImage && <img src={authorization.qrImage} alt="微信官方公众号授权二维码" />}
            <p>请用微信扫码，选择公众号并确认授权。</p>
            <p className="small quiet">也可以在已打开的微信官方页面完成授权。</p>
          </>
        ) : (
          <p>{bindingEnd(authorization)}</p>
        )}
      </div>
    </GrowthModal>
  )
}
