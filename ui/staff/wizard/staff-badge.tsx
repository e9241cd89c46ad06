/*
 * Renders the badge from the draft and, after creation, from the stored record. The record
 * supplies the portrait and takes precedence for the name, while role, fields and industry still
 * come from the draft.
 */
import { createElement } from 'react'
import type { AiStaff, StaffData } from '#common/staff/records.ts'
import { StaffPortrait } from '#ui/kit/drawings/index.ts'
import { ProductLogo } from '#ui/kit/parts/index.ts'
import { industryPicture } from './industry-picture.ts'

/**
 * Shown for a name, role or field count that isn't there yet. The count depends on the template:
 * without one it is unknown, but with one and no fields it reads 0.
 */
const unknown = '— — · — —'

type StaffBadgeProps = {
  name: string
  data: StaffData
  /** Once hired, it has a face of its own. */
  created: AiStaff | null
}

/** The new colleague's badge, filled in as the choices are made. */
export const StaffBadge = ({ name, data, created }: StaffBadgeProps) => (
  <aside className="staff-badge" aria-label="员工名片">
    <div className="picture">{data.industry && createElement(industryPicture(data.industry), { whole: true })}</div>
    <div className="face-place">
      {created ? <StaffPortrait id={created.id} size={64} /> : <ProductLogo size={56} />}
    </div>
    <dl>
      <dt>名称</dt>
      <dd className="name">{(created?.name ?? name) || unknown}</dd>
      <dt>角色</dt>
      <dd>{data.template || unknown}</dd>
      <dt>收集字段</dt>
      <dd>{data.template ? `${data.fields.length} 个字段` : unknown}</dd>
    </dl>
    <hr />
    <small>MORVIA AI AGENT</small>
    <dl className="trade">
      <dt>行业</dt>
      <dd>
        {data.industry}
        {data.sub_industry && `/${data.sub_industry}`}
      </dd>
    </dl>
  </aside>
)
