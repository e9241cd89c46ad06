/*
 * Shows the cards that the catalogue returns for one account and card type. The query's state goes
 * to CardCatalogNotice, and the cards are listed below it. Nothing can be selected here; the one
 * edit, removal, is left to the caller.
 */
import { X } from 'lucide-react'
import { CardCatalogNotice, useCardCatalog } from '#ui/console/shared/card-catalog.tsx'
import { RemoveTool } from '#ui/kit/parts/index.ts'

type StaffCardMatchProps = {
  /** The channel account. */
  id: string
  /**
   * For display only, and may be a substitute while the account is loading or unavailable. The
   * query goes by `id`.
   */
  name: string
  type: string
  /** The type's name. */
  label: string
  remove(): void
}

/** Which cards of a type an account could send. Nothing of it is stored: the cloud chooses when it sends. */
export function StaffCardMatch({ id, name, type, label, remove }: StaffCardMatchProps) {
  const path = '/staff-card-catalog'
  const catalog = useCardCatalog({ path, group: 'staff-card-catalog', channelId: id, type })
  // Both are undefined until data arrives. That doesn't count as unconfigured, which is only an
  // explicit `false`; the empty default is what hides the list then.
  const { configured, items = [] } = catalog.data ?? {}
  return (
    <li className="card-match">
      <header className="beside">
        <span className="cut" title={name}>
          {name}
        </span>
        <RemoveTool className="push" label={`移除账号${name}`} onClick={remove}>
          <X className="icon" />
        </RemoveTool>
      </header>
      <CardCatalogNotice
        catalog={catalog}
        loading={`匹配「${label}」中…`}
        unconfigured="该账号的卡片服务尚未配置"
        empty={`该账号暂无「${label}」，请先在平台创建卡片`}
      />
      {configured !== false && items.length > 0 && (
        <>
          <p className="small quiet" role="status">
            {items.length === 1 ? '已匹配卡片' : '已读取多张卡片，自动选择规则待核验'}
          </p>
          <ul>
            {items.map(card => (
              <li key={card.id}>
                <b>{card.name}</b>
                {card.description && ` · ${card.description}`}
              </li>
            ))}
          </ul>
        </>
      )}
    </li>
  )
}
