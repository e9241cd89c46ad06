import { ChevronRight, ImageOff, Info } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { Button, Checkbox, catchFocus } from '#ui/kit/parts/index.ts'
import { VideoPlayer } from '#ui/kit/parts/player/index.ts'
import './effect-choice.css'

type EffectSwitchRowProps = {
  label: string
  checked: boolean
  onCheckedChange(checked: boolean): void
  disabled?: boolean
}

/** An effect's switch, with its state in words. */
export const EffectSwitchRow = ({ label, checked, onCheckedChange, disabled = false }: EffectSwitchRowProps) => (
  <Checkbox
    className="effect-switch"
    role="switch"
    aria-label={`${label}开关`}
    label={<span aria-live="polite">{checked ? '已开启' : '已关闭'}</span>}
    checked={checked}
    disabled={disabled}
    onChange={onCheckedChange}
  />
)

type EffectChoiceCardProps = {
  title: string
  name: string
  description: string
  /** Fills the cover's area; pictures and videos are fitted in without cropping. */
  cover: ReactNode
  /** The cover is in landscape format. */
  wide?: boolean
  enabled: boolean
  disabled?: boolean
  onToggle(enabled: boolean): void
  onChoose?(): void
  onRemove?(): void
  children?: ReactNode
  chooseLabel?: string
  note?: string
}

/** A choice and its tiles replace each other, with the button that was pressed: the keyboard stays in their panel. */
const useFocusInPanel = () => useEffect(() => () => catchFocus(document.getElementById('effects-tab-panel')), [])

const coverHeadings: Record<string, string> = { 手动画中画: '当前素材', 背景音乐: '当前音乐' }

/** The current choice for an effect, with its switch and its buttons. */
export function EffectChoiceCard(props: EffectChoiceCardProps) {
  const { title, name, description, cover, enabled, disabled = false, onToggle, onChoose, onRemove, children } = props
  const { chooseLabel = '更换模板', note = '封面为模板效果示意，生成后更新右侧成片。' } = props
  useFocusInPanel()
  return (
    <section className="effect-choice" data-wide={props.wide} aria-label={`${title}当前选择`}>
      <figure>
        <figcaption className="small quiet">{coverHeadings[title] ?? '模板封面'}</figcaption>
        <div className="effect-cover">{cover}</div>
      </figure>
      <div className="stack">
        <header className="paper-head">
          <div className="beside">
            <h2 title={name}>{name}</h2>
            <span className="badge now">已选择</span>
          </div>
          <p className="quiet">{description}</p>
        </header>
        <div className="beside enabling">
          <b>启用效果</b>
          <EffectSwitchRow label={title} checked={enabled} disabled={disabled} onCheckedChange={onToggle} />
        </div>
        <div className="beside">
          {onChoose && (
            <Button variant="secondary" size="sm" disabled={disabled} onClick={onChoose}>
              {chooseLabel}
            </Button>
          )}
          {onRemove && (
            <Button variant="outline" size="sm" disabled={disabled} onClick={onRemove}>
              移除选择
            </Button>
          )}
        </div>
        {children}
        {note && (
          <p className="small quiet effect-note">
            <Info className="icon" />
            {note}
          </p>
        )}
      </div>
    </section>
  )
}

type EffectSectionProps = {
  title: string
  description: string
  onMore?(): void
  /** The tiles; a paragraph among them takes a whole row. */
  children: ReactNode
  disabled?: boolean
}

/** A few featured choices, shown while nothing is chosen for an effect. */
export function EffectSection({ title, description, onMore, children, disabled = false }: EffectSectionProps) {
  useFocusInPanel()
  return (
    <section className="stack effect-section" aria-label={`${title}精选`}>
      <header className="beside">
        <div>
          <h2>{title}</h2>
          <p className="quiet">{description}</p>
        </div>
        {onMore && (
          <Button className="push" variant="ghost" size="sm" disabled={disabled} onClick={onMore}>
            查看全部
            <ChevronRight className="icon" />
          </Button>
        )}
      </header>
      <div className="effect-tiles">{children}</div>
    </section>
  )
}

/** The placeholder for a missing picture. */
export const PreviewUnavailable = ({ text = '所选模板封面暂不可用' }: { text?: string }) => (
  <span className="preview-instead small phrases">
    <ImageOff className="icon" />
    {text}
  </span>
)

/** An asset at full size; with `video`, everything but pictures is played. */
export function AssetPreview({ id, name, video = false }: { id: string; name: string; video?: boolean }) {
  const { media, failed, fail } = useMediaLink(id)
  if (failed) return <PreviewUnavailable />
  if (!media)
    return (
      <span className="preview-instead awaited small" role="status">
        正在加载…
      </span>
    )
  if (video && media.asset.kind !== 'pip_image') return <VideoPlayer key={id} src={media.url} label={name} muted />
  return <img src={media.url} alt={name} draggable={false} onError={fail} />
}

type Link = { id: string; media?: Awaited<ReturnType<typeof cloudApi.media>>; failed?: boolean }

/** An asset's record and URL, loaded once for each id. Call `fail` when the URL doesn't work. */
export function useMediaLink(id: string) {
  const [link, setLink] = useState<Link>()
  useEffect(() => {
    let current = true
    cloudApi.media(id).then(
      media => current && setLink({ id, media }),
      () => current && setLink({ id, failed: true }),
    )
    return () => {
      current = false
    }
  }, [id])
  const { media, failed = false } = link?.id === id ? link : {}
  return { media, failed, fail: () => setLink({ id, failed: true }) }
}
