/*
 * Draws one person of the portrait library according to the status of the record: the code to scan
 * with its countdown, the grid of photos, or a line of text. What is drawn comes from the
 * library's state through the props; the sole state kept here is the ticking clock. A press calls
 * a method of `library`, which changes its store, and the new state comes back down as props.
 */
import { QrCode, Smartphone, TimerOff } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import type { PortraitGroup, PortraitItem } from '#common/creation/persons.ts'
import { Button, LazyPicture, MediaCard, MediaGrid, Spinner } from '#ui/kit/parts/index.ts'
import { authorizationCountdown, portraitStatusLabel } from '../rules.ts'
import type { ViewProps } from './library-view.tsx'
import { photoOf } from './state.ts'

type GroupProps = ViewProps & { group: PortraitGroup }

/** One person: the code to agree with, or the photos that can be used. */
export function GroupView(props: GroupProps) {
  const { status } = props.group
  // An expired person gets the same view as a waiting one, because the button for a new code is
  // there.
  if (status === 'awaiting_authorization' || status === 'expired') return <Authorisation {...props} />
  if (status === 'active') return <Looks {...props} />
  // The request may have reached the cloud although its answer was lost, so no button is offered
  // that could send another one.
  if (status === 'unknown' || status === 'submitting')
    return <p className="quiet">原授权请求结果待核实，请联系管理员查询，当前不会重复创建。</p>
  return <p className="quiet">{portraitStatusLabel(status)}</p>
}

/** This machine's clock, every second. */
function useClock(): number {
  // `Date.now` is handed over uncalled, so that React calls it for the first render alone.
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000)
    // Without this the timer would go on setting state after the view is gone.
    return () => clearInterval(timer)
  }, [])
  return now
}

function Authorisation({ library, state, group }: GroupProps) {
  const countdown = authorizationCountdown(group, useClock())
  // Two ends are told apart: `expired` follows the countdown on this machine's clock, `isOver` the
  // status in the record. While the countdown has run out but the record still says
  // `awaiting_authorization`, the code is hidden, yet a user who has scanned it can still query
  // the status.
  const { expired } = countdown
  // The mark belongs to one person, so a scan reported for another one doesn't hide this code.
  const isScanned = state.scannedId === group.id
  const { busy } = state
  const isOver = group.status === 'expired'
  const Place = expired ? TimerOff : isScanned ? Smartphone : QrCode
  return (
    <div className="authorisation">
      <div className="code">
        {!expired && !isScanned && group.qr_data_url ? (
          <img src={group.qr_data_url} alt="本人形象授权二维码" draggable={false} />
        ) : (
          <Place className="icon" aria-hidden="true" />
        )}
      </div>
      <div className="stack">
        {!isOver && (
          <p className="beside">
            {isScanned && <Spinner />}
            {isScanned
              ? '请在手机上完成本人授权，正在等待授权结果。'
              : '请本人扫码完成形象授权。完成后将自动继续添加照片。'}
          </p>
        )}
        <p className="quiet">{countdown.text}</p>
        <div className="choices-below">
          {!isOver && !isScanned && !expired && (
            <Button disabled={busy} onClick={library.scanned}>
              我已扫码，查询授权状态
            </Button>
          )}
          {!isOver && isScanned && (
            <Button disabled={busy} onClick={library.checkAuthorization}>
              查询授权状态
            </Button>
          )}
          {!isOver && isScanned && !expired && (
            <Button variant="outline" disabled={busy} onClick={library.showCodeAgain}>
              重新显示二维码
            </Button>
          )}
          {(!isScanned || expired) && (
            <Button
              variant={expired && !isScanned ? 'default' : 'outline'}
              disabled={busy}
              onClick={library.refreshCode}
            >
              刷新二维码
            </Button>
          )}
        </div>
      </div>
    </div>
  )
}

/**
 * With `authorizationOnly` just the card of the photo in question stays enabled, as no other photo
 * may be chosen instead.
 */
function Looks({ library, state, group, photo, authorizationOnly }: GroupProps) {
  const looks = state.catalog?.items.filter(({ group_id }) => group_id === group.id) ?? []
  // A photo that is already among this person's looks, in whatever status, isn't offered for
  // adding again.
  const isHere = looks.some(({ asset_id }) => asset_id === photo?.id)
  return (
    <div className="stack people">
      <MediaGrid label={group.name}>
        {looks.map(look => (
          <Look
            key={look.id}
            look={look}
            url={photoOf(state, look)?.url}
            disabled={state.busy || (authorizationOnly && look.asset_id !== photo?.id)}
            onChoose={() => library.chooseLook(look)}
            tools={
              look.status !== 'active' && (
                <Button variant="outline" size="sm" disabled={state.busy} onClick={() => library.lookUp(look)}>
                  查询原记录
                </Button>
              )
            }
          />
        ))}
      </MediaGrid>
      {photo && !isHere && (
        <Button className="own-width" disabled={state.busy} onClick={library.addPhoto}>
          将这张照片添加为外观
        </Button>
      )}
      {!photo && !authorizationOnly && (
        <Button variant="outline" className="own-width" disabled={state.busy} onClick={library.upload}>
          上传新的外观
        </Button>
      )}
    </div>
  )
}

type LookProps = { look: PortraitItem; url?: string; disabled: boolean; onChoose(): void; tools: ReactNode }

function Look({ look: { name, status }, url, disabled, onChoose, tools }: LookProps) {
  // `chooseLook` also demands an active look with a known photo, so a card without either is
  // disabled here instead of being pressed without effect.
  const isUsable = status === 'active'
  return (
    <MediaCard
      picture={url ? <LazyPicture src={url} alt="" /> : <span className="no-photo small quiet">照片暂不可用</span>}
      title={name}
      text={isUsable ? <span className="agreed">✓ 本人已授权</span> : portraitStatusLabel(status)}
      disabled={disabled || !isUsable || !url}
      onClick={onChoose}
      tools={tools}
    />
  )
}
