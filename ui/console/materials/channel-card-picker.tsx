/*
 * Lets the user pick a sub-channel and then, for the types that have cards, one card from its
 * catalogue. The chosen ids belong to the parent and come back as props; this component keeps just
 * the dialog and search state. Picking a sub-channel reports it and opens the dialog, which in
 * turn enables the catalogue request. Search filters the loaded items locally, and picking a card
 * reports both ids and closes the dialog.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { searchedText } from '#common/checks.ts'
import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogTitle,
  NativeSelect,
  SearchInput,
} from '#ui/kit/parts/index.ts'
import { CardCatalogNotice, useCardCatalog } from '../shared/card-catalog.tsx'
import { Options } from '../shared/options.tsx'
import { consoleKey } from '../shared/requests/catalog.ts'
import { customerRequest } from '../shared/requests/request.ts'
import { DOUYIN_CARD_LABELS, type DouyinCard } from './messages.ts'

type ChannelCardPickerProps = {
  type: DouyinCard
  channelId: string
  cardId: string
  disabled: boolean
  /**
   * Called without a card id when the sub-channel changes, and with one when a card is picked.
   */
  onChange(channelId: string, cardId?: string): void
}

/** Chooses a card that exists on a Douyin account. */
export function ChannelCardPicker({ type, channelId, cardId, disabled, onChange }: ChannelCardPickerProps) {
  const channels = useQuery({
    queryKey: consoleKey('card-channels'),
    queryFn: () => customerRequest('GET', '/channel-cards/resources'),
    retry: false,
  })
  // The dialog also requires that the picker is not disabled. Being disabled hides it without
  // resetting this state.
  const [open, setOpen] = useState(false)
  const [search, setSearch] = useState('')
  const label = DOUYIN_CARD_LABELS[type]
  // For "collect_card" the sub-channel alone is the choice: there is no card button, and neither
  // the dialog nor the catalogue request starts.
  const hasCards = type !== 'collect_card'
  const catalog = useCardCatalog({
    path: '/channel-cards',
    group: 'native-cards',
    channelId,
    type,
    enabled: open && hasCards,
  })
  const cards = catalog.data?.items ?? []
  const wanted = searchedText(search).toLowerCase()
  // Ignores case and looks in name and description together. The default keeps the word
  // "undefined" from becoming searchable on cards without a description.
  const found = cards.filter(({ name, description = '' }) => `${name} ${description}`.toLowerCase().includes(wanted))
  // Looked up among all loaded cards, not the found ones, so typing a search does not change the
  // button's text. Before the catalogue has loaded, a card id without a match gets a general
  // label.
  const chosen = cards.find(({ id }) => id === cardId)

  // Clears the search on opening as well as on closing, so an old search never narrows a newly
  // opened list.
  function turn(next: boolean) {
    setSearch('')
    setOpen(next)
  }
  return (
    <div className="card-picker">
      <NativeSelect
        aria-label="卡片子渠道"
        disabled={disabled || channels.isLoading}
        value={channelId}
        onChange={event => {
          onChange(event.target.value)
          // Opens the card list straight after a choice of sub-channel; going back to the empty
          // first option closes it instead.
          turn(hasCards && event.target.value !== '')
        }}
      >
        <Options
          first="请选择子渠道"
          options={
            channels.data?.items.filter(({ types }) => types.includes(type)).map(({ id, name }) => [id, name]) ?? []
          }
        />
      </NativeSelect>
      {channels.error && !channels.data && (
        <p className="beside small trouble" role="alert">
          {channels.error.message}
          <Button variant="link" className="small" onClick={() => void channels.refetch()}>
            重试
          </Button>
        </p>
      )}
      {channelId && hasCards && (
        <Button variant="outline" disabled={disabled} onClick={() => turn(true)}>
          {chosen?.name ?? (cardId ? '查看/更换卡片' : `选择${label}`)}
        </Button>
      )}
      <Dialog open={open && !disabled} onOpenChange={turn}>
        <DialogContent>
          <DialogTitle>选择抖音{label}</DialogTitle>
          <SearchInput
            aria-label="搜索卡片"
            placeholder="搜索..."
            maxLength={100}
            value={search}
            onChange={event => setSearch(event.target.value)}
          />
          <DialogBody className="card-choices">
            <CardCatalogNotice catalog={catalog} loading="加载中..." unconfigured="该子渠道的卡片服务尚未配置" />
            {found.map(({ id, name, description }) => (
              <button
                key={id}
                type="button"
                className="row"
                aria-pressed={id === cardId}
                onClick={() => {
                  onChange(channelId, id)
                  turn(false)
                }}
              >
                <span className="words">
                  <b>{name}</b>
                  <span className="small quiet">{description}</span>
                </span>
              </button>
            ))}
            {catalog.data && found.length === 0 && <p className="quiet">暂无数据</p>}
          </DialogBody>
        </DialogContent>
      </Dialog>
    </div>
  )
}
