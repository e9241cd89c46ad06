import './profile.css'
import { BadgeCheck, Copy, Mars, Venus } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { Customer } from '#common/console/customers.ts'
import { copyText } from '#ui/kit/notices/copy-text.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { classes, Tool } from '#ui/kit/parts/index.ts'
import { allowedAvatarUrl, redbookOf, regionOf, shownText } from './facts.ts'

type AvatarProps = { customer: Customer; alt: string; large?: boolean }

/** The customer's picture once it is there; until then, and without one, the first character of the name. */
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

/** Who the customer is. What belongs beside the name comes as children. */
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

/** The same in a line of a table. */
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
