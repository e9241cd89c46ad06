/*
 * Draws the portrait library from a state snapshot and passes what the user does back to the
 * `library` object. One part shows the people to choose from, ready-made or authorised, and
 * another adds a new person. Once a person is picked, the status of that record decides between
 * the QR code, the photos and a plain notice. A photo given by the caller changes the offers
 * throughout: it is then assigned to a person, where otherwise an upload is offered. Apart from
 * the ticking clock, these views keep no state of their own.
 */
import { ArrowLeft, QrCode, Smartphone, TimerOff } from 'lucide-react'
import { type ReactNode, useEffect, useId, useState } from 'react'
import type { PortraitCatalog, PortraitGroup, PortraitItem, PortraitPreset } from '#common/creation/persons.ts'
import { Button, Input, LazyPicture, MediaCard, MediaGrid, NativeSelect, Spinner } from '#ui/kit/parts/index.ts'
import {
  authorizationCountdown,
  authorizedPortraitPersons,
  type PortraitPhoto,
  portraitPresetImage,
  portraitStatusLabel,
  visiblePortraitPresets,
} from '../rules.ts'
import type { PortraitLibrary } from './portrait-library.ts'
import { type LibraryState, photoOf } from './state.ts'

type ViewProps = {
  library: PortraitLibrary
  state: LibraryState
  /** The photo that is to be authorised. */
  photo?: PortraitPhoto
  /**
   * Limits the dialog to authorising the given photo: ready-made people and upload buttons
   * disappear, and only the look whose `asset_id` is that photo's id can be chosen.
   */
  authorizationOnly: boolean
}

/** All people who can be chosen. */
export function LibraryView(props: ViewProps & { catalog: PortraitCatalog }) {
  const { library, state, photo, authorizationOnly, catalog } = props
  const presets = authorizationOnly ? [] : visiblePortraitPresets(catalog.presets)
  // Counts on the status alone, so a person without a usable photo yet can still be picked as the
  // owner of the given photo. The select below keeps the value "" because a choice moves on to
  // that person at once; the empty option finds nobody and passes null.
  const agreed = catalog.groups.filter(({ status }) => status === 'active')
  return (
    <div className="stack people">
      {presets.length > 0 && <Presets library={library} state={state} presets={presets} />}
      {!state.presetKey && (
        <>
          {photo && agreed.length > 0 && (
            <Part title="选择照片所属人物">
              <NativeSelect
                aria-label="照片所属人物"
                value=""
                disabled={state.busy}
                onChange={event => library.show(agreed.find(({ id }) => id === event.target.value) ?? null)}
              >
                <option value="">请选择已有形象</option>
                {agreed.map(({ id, name }) => (
                  <option key={id} value={id}>
                    {name}
                  </option>
                ))}
              </NativeSelect>
            </Part>
          )}
          <OwnPeople library={library} state={state} catalog={catalog} />
        </>
      )}
    </div>
  )
}

const Part = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="stack">
    <h3>{title}</h3>
    {children}
  </section>
)

/**
 * Presets with the same key are looks of one person. A preset without a group name falls back to
 * its own name and so stands as a person by itself, unless another key is equal.
 */
const keyOf = ({ group_name, name }: PortraitPreset) => group_name || name

/**
 * Shows two levels with `presetKey` as the switch: empty lists one card per person, anything else
 * lists the looks with that key. The back button returns to the first level by setting the key to
 * "".
 */
function Presets(props: Pick<ViewProps, 'library' | 'state'> & { presets: readonly PortraitPreset[] }) {
  const { library, state, presets } = props
  const chosen = presets.filter(preset => keyOf(preset) === state.presetKey)
  // The Set keeps the order in which keys first appear, and every key comes from a preset, so no
  // list is empty. Presets with the keys A, B, A become [[A, A], [B]], and the card of A takes its
  // picture from the first look and says 2.
  const people = [...new Set(presets.map(keyOf))].map(key => presets.filter(preset => keyOf(preset) === key))
  return (
    <Part title="预设数字人">
      {state.presetKey ? (
        <>
          <Button variant="outline" size="sm" className="own-width" onClick={() => library.showPreset('')}>
            <ArrowLeft className="icon" />
            全部预设形象
          </Button>
          <MediaGrid label={state.presetKey}>
            {chosen.map(preset => (
              <MediaCard
                key={preset.id}
                picture={<LazyPicture src={portraitPresetImage(preset)} alt="" />}
                title={preset.name}
                text={preset.group_name}
                disabled={state.busy}
                onClick={() => library.choosePreset(preset)}
              />
            ))}
          </MediaGrid>
        </>
      ) : (
        <MediaGrid label="预设数字人">
          {people.map(looks => (
            <MediaCard
              key={looks[0] && keyOf(looks[0])}
              picture={<LazyPicture src={looks[0] && portraitPresetImage(looks[0])} alt="" />}
              title={looks[0] && keyOf(looks[0])}
              text={`${looks.length} 个外观`}
              onClick={() => library.showPreset(looks[0] ? keyOf(looks[0]) : '')}
            />
          ))}
        </MediaGrid>
      )}
    </Part>
  )
}

function OwnPeople({ library, state, catalog }: Pick<ViewProps, 'library' | 'state'> & { catalog: PortraitCatalog }) {
  // `cover` and `count` are made for the cards only; the rest pattern in the map below takes them
  // off again, so `library.show` receives the group without them.
  const people = authorizedPortraitPersons(catalog, state.media)
  // Matters only when `people` is empty: an active group then means that somebody has agreed but
  // no photo can be shown yet, so rereading is offered instead of the hint to upload a first
  // photo.
  const isWaiting = catalog.groups.some(({ status }) => status === 'active')
  return (
    <Part title="我的人物">
      {people.length > 0 ? (
        <MediaGrid label="我的人物">
          {people.map(({ cover, count, ...group }) => (
            <MediaCard
              key={group.id}
              picture={<LazyPicture src={cover.url} alt={`${group.name}已授权形象`} />}
              title={group.name}
              text={
                <>
                  <span className="agreed">✓ 本人已授权</span>
                  <br />
                  {`${count} 个可用外观`}
                </>
              }
              disabled={state.busy}
              onClick={() => library.show(group)}
            />
          ))}
        </MediaGrid>
      ) : isWaiting ? (
        <div className="beside">
          <p className="quiet">形象照片暂未就绪，请稍后重新读取。</p>
          <Button variant="outline" size="sm" disabled={state.busy} onClick={library.reread}>
            重新读取形象
          </Button>
        </div>
      ) : (
        <p className="quiet">暂无已授权形象，上传本人照片后即可开始。</p>
      )}
    </Part>
  )
}

/** Adds a new person; always in sight below the others. */
export function NewPerson({ library, state, photo, authorizationOnly }: ViewProps) {
  // Ties the label to the input with an id that stays unique even if the component is on the page
  // twice.
  const id = useId()
  return (
    <>
      {state.catalog?.authorization_available ? (
        <>
          <div className="new-name beside">
            <label htmlFor={id} className="small">
              形象名称
            </label>
            <Input
              id={id}
              value={state.name}
              maxLength={100}
              disabled={state.busy}
              onChange={event => library.setName(event.target.value)}
            />
          </div>
          <Button variant={photo ? 'default' : 'secondary'} disabled={state.busy} onClick={library.addPerson}>
            新增人物授权
          </Button>
        </>
      ) : (
        <span>本人形象授权暂不可用，可先使用自定义人物。</span>
      )}
      {!authorizationOnly && !photo && (
        <Button variant="outline" disabled={state.busy} onClick={library.upload}>
          上传人物照片
        </Button>
      )}
    </>
  )
}

type GroupProps = ViewProps & { group: PortraitGroup }

/** One person: the QR code for the authorisation, or the photos that can be used. */
export function GroupView(props: GroupProps) {
  // An expired request goes to the same view as a waiting one, because the button for a new code
  // is there. For `unknown` and `submitting` the outcome of the request is unclear, so the user
  // gets a notice without any button that could create a second one. Any other status shows just
  // its label.
  const { status } = props.group
  if (status === 'awaiting_authorization' || status === 'expired') return <Authorisation {...props} />
  if (status === 'active') return <Looks {...props} />
  if (status === 'unknown' || status === 'submitting')
    return <p className="quiet">原授权请求结果待核实，请联系管理员查询，当前不会重复创建。</p>
  return <p className="quiet">{portraitStatusLabel(status)}</p>
}

/** The time of this machine, updated every second. */
function useClock(): number {
  // `Date.now` is passed uncalled, so React calls it once for the first value instead of on every
  // render.
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000)
    // Without this cleanup the timer would go on ticking after the view has gone.
    return () => clearInterval(timer)
  }, [])
  return now
}

/**
 * Combines three facts: whether the record has expired, whether the countdown has run out and
 * whether the user claims to have scanned the code. The claim only changes what is shown and
 * offered; `group.status` decides in `GroupView` when this view gives way to the photos.
 */
function Authorisation({ library, state, group }: GroupProps) {
  // `useClock` renders this view again every second, which keeps the countdown text moving and
  // lets `expired` turn true without an answer from the cloud.
  const countdown = authorizationCountdown(group, useClock())
  const { expired } = countdown
  // Compared by id, so a scan claimed for one person does not carry over to another.
  const isScanned = state.scannedId === group.id
  const { busy } = state
  // Differs from `expired`, which follows the clock: the time can run out here while the record
  // still says it is waiting. Somebody who has scanned can then still query the status as well as
  // renew the code, since the agreement may have been given in time; somebody who has not scanned
  // can only renew.
  const isOver = group.status === 'expired'
  // Stands in the place of the code when that is not shown. Running out of time outranks the scan,
  // and the QR icon remains for a live code whose image is absent.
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

function Looks({ library, state, group, photo, authorizationOnly }: GroupProps) {
  // A catalog that has not loaded counts as one without looks, so the grid is merely empty.
  const looks = state.catalog?.items.filter(({ group_id }) => group_id === group.id) ?? []
  // True when the given photo is already a look of this person; the button to add it is then left
  // out, so it is not offered twice. Without a photo the upload button takes its place, except
  // when only authorising.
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

/**
 * Can be chosen only when the look is active and has a URL, whatever `disabled` says. `tools` is
 * drawn independently of that, so a look that is not active can still have its record queried.
 */
function Look({ look: { name, status }, url, disabled, onChoose, tools }: LookProps) {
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
