import './profile.css'
import { BadgeCheck, Copy, ExternalLink, Info, Mars, TriangleAlert, Venus } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { Customer } from '#common/console/customers.ts'
import { copyText } from '#ui/kit/notices/copy-text.ts'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import { Button, classes, Tool, Tooltip, TooltipContent, TooltipTrigger } from '#ui/kit/parts/index.ts'
import { openCustomerProfilePage } from '../../shared/requests/desktop.ts'
import { secondText } from '../../shared/times.ts'
import { allowedAvatarUrl, redbookOf, regionOf, shownText, virtualNumbers, visitRows } from './facts.ts'

type AvatarProps = { customer: Customer; alt: string; large?: boolean }

/** The customer's picture; until it has loaded, or without one, the first character of the name. */
function CustomerAvatar({ customer, alt, large }: AvatarProps) {
  const address = allowedAvatarUrl(customer.data.avatar)
  const [loaded, setLoaded] = useState('')
  return (
    <span className={classes('avatar customer-avatar', large && 'large')}>
      {(!address || loaded !== address) && <span aria-hidden="true">{[...(customer.name ?? '')][0]}</span>}
      {address && (
        <img
          key={address}
          src={address}
          alt={alt}
          referrerPolicy="no-referrer"
          draggable={false}
          hidden={loaded !== address}
          onLoad={() => setLoaded(address)}
        />
      )}
    </span>
  )
}

const verifications: Record<string, string> = { 1: '个人认证', 2: '企业认证' }

/** The customer's picture, name and region. The children stand beside the name. */
export function CustomerIdentity({ customer, children }: { customer: Customer; children?: ReactNode }) {
  const { gender, verify_type } = redbookOf(customer)
  const region = regionOf(customer)
  const verified = verifications[shownText(verify_type)]
  return (
    <div className="customer-identity">
      <CustomerAvatar customer={customer} alt={customer.name} large />
      <div>
        <div className="beside">
          <h3 className="cut" title={customer.name}>
            {customer.name}
          </h3>
          {shownText(gender) === '0' && <Mars className="icon male" role="img" aria-label="男" />}
          {shownText(gender) === '1' && <Venus className="icon female" role="img" aria-label="女" />}
          {children}
        </div>
        {verified && (
          <span className="badge">
            <BadgeCheck className="icon" aria-hidden="true" />
            {verified}
          </span>
        )}
        {region && <p className="small quiet">IP 属地：{region}</p>}
      </div>
    </div>
  )
}

/** The same in a table row. */
export const CustomerListIdentity = ({ customer }: { customer: Customer }) => (
  <span className="beside customer-in-list">
    <CustomerAvatar customer={customer} alt="" />
    <span className="cut" title={customer.name}>
      {customer.name}
    </span>
  </span>
)

export function CopyCustomerIdButton({ id }: { id: string }) {
  const copy = () =>
    copyText(id).then(
      () => toast.success('复制成功'),
      () => toast.error('复制失败，请重试'),
    )
  return (
    <Tool className="customer-copy" label="复制顾客ID" tip={`${id} 点击复制`} onClick={copy}>
      <Copy className="icon" />
    </Tool>
  )
}

/** Read-only facts about a customer. A panel is hidden when it has nothing to show. */

const Panel = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="customer-panel">
    <h3>{title}</h3>
    {children}
  </section>
)

const counts = [
  ['follows', '关注'],
  ['fans', '粉丝'],
  ['interaction', '获赞与收藏'],
] as const
const cardKeys = ['red_id', 'follows', 'fans', 'interaction', 'home_link']

export function XiaohongshuProfileCard({ customer }: { customer: Customer }) {
  const [busy, setBusy] = useState(false)
  const info = redbookOf(customer)
  if (!cardKeys.some(key => key in info)) return null
  const open = async () => {
    setBusy(true)
    await openCustomerProfilePage(customer.id).catch(toastFailure)
    setBusy(false)
  }
  return (
    <Panel title="小红书信息">
      <p>小红书号：{shownText(info.red_id) || '-'}</p>
      {shownText(info.desc) && <p className="quiet">{shownText(info.desc)}</p>}
      <dl className="customer-counts">
        {counts.map(([key, label]) => (
          <div key={key}>
            <dt>{label}</dt>
            <dd>{Number(info[key]) === 0 ? '-' : shownText(info[key]) || '-'}</dd>
          </div>
        ))}
      </dl>
      <Button variant="outline" size="sm" busy={busy} disabled={!shownText(info.home_link)} onClick={open}>
        <ExternalLink className="icon" />
        查看小红书主页
      </Button>
    </Panel>
  )
}

type CustomerVisitInfoProps = { customer: Customer; channels: readonly { id: string; name: string }[] }

export const CustomerVisitInfo = ({ customer, channels }: CustomerVisitInfoProps) => (
  <Panel title="访问信息">
    <dl className="customer-facts">
      {visitRows(customer, channels).map(([label, text]) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd>{text}</dd>
        </div>
      ))}
    </dl>
  </Panel>
)

export function DouyinVirtualNumbers({ customer }: { customer: Customer }) {
  const numbers = virtualNumbers(customer)
  if (!numbers?.length) return null
  return (
    <dl className="customer-facts">
      {numbers.map(({ number, real, expiry, expired }) => {
        const facts = [`关联手机号：${real}`, `虚拟号到期时间：${secondText(expiry)}`]
        const Mark = expired ? TriangleAlert : Info
        return (
          <div key={`${number} ${facts}`}>
            <dt>虚拟号</dt>
            <dd className="beside">
              {number}
              <Tooltip delayDuration={100}>
                <TooltipTrigger
                  className="virtual-mark"
                  aria-label={facts.join('；')}
                  data-expired={expired || undefined}
                >
                  <Mark className="icon" />
                  {expired && '已过期'}
                </TooltipTrigger>
                <TooltipContent>
                  {facts.map(fact => (
                    <p key={fact}>{fact}</p>
                  ))}
                </TooltipContent>
              </Tooltip>
            </dd>
          </div>
        )
      })}
    </dl>
  )
}

export function CustomerImpression({ customer, showEmpty = false }: { customer: Customer; showEmpty?: boolean }) {
  const { summary, impression_tags } = customer.data
  const text = shownText(summary)
  const tags = Array.isArray(impression_tags) ? impression_tags.filter(tag => typeof tag === 'string') : []
  if (!text && !showEmpty) return null
  return (
    <Panel title="顾客印象">
      {text ? (
        <>
          <p>{text}</p>
          {tags.length > 0 && (
            <div className="customer-chips">
              {tags.map(tag => (
                <span key={tag} className="badge">
                  {tag}
                </span>
              ))}
            </div>
          )}
          <small className="small quiet">此分析由AI生成，仅供参考</small>
        </>
      ) : (
        <p className="quiet">暂无顾客印象</p>
      )}
    </Panel>
  )
}
