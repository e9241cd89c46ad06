/*
 * Draws a mock video frame with a style's picture laid over it in several places, and lines up
 * three such cards on a sheet. The card takes its picture from `poster` or, failing that, from the
 * table of built-in previews; one style name swaps the pictures for a drawn figure.
 */
import { Sheet } from '#ui/kit/parts/showcase/sheet.tsx'
import { StylePreviewVideo } from './previews.tsx'
import './poster.css'
import { STYLE_PACKAGING_PREVIEWS } from '#ui/creation/settings/pictures.ts'

/** A presenter in a suit, as a decoration. */
const StylePersonFigure = ({ className }: { className?: string }) => (
  <svg className={className} viewBox="0 0 160 190" aria-hidden="true">
    <path d="M14 190c2-46 24-66 66-66s64 20 66 66z" fill="var(--ink)" />
    <path d="M60 126l20 40 20-40-20-8z" fill="var(--sheet)" />
    <path d="M80 136v28" stroke="var(--accent-text)" strokeWidth="5" strokeLinecap="round" />
    <rect x="69" y="100" width="22" height="32" rx="10" fill="var(--draw-clay)" />
    <ellipse cx="80" cy="68" rx="36" ry="42" fill="var(--draw-peach)" />
    <path d="M42 66c-6-66 82-66 76 0-6-8-10-16-11-24-18 8-38 8-52 4-2 8-7 14-13 20z" fill="var(--ink)" />
    <path d="M67 70v3m26-3v3M69 89q11 9 22 0" fill="none" stroke="var(--ink)" strokeWidth="4" strokeLinecap="round" />
  </svg>
)

/**
 * `active` only matters for a built-in example, which then plays its clip; `onPosterError` is only
 * attached to the image of a given `poster`.
 */
type Props = { name: string; active: boolean; poster?: string; onPosterError?(): void }

/** A card that shows a style as a layer over a video; `poster` replaces the style's own example. */
function StylePackagingPoster({ name, active, poster, onPosterError }: Props) {
  // A name without a preview and without a `poster` renders nothing. An empty `poster` does too,
  // because `??` falls back only on null or undefined.
  const picture = poster ?? STYLE_PACKAGING_PREVIEWS.get(name)?.poster
  if (!picture) return null
  // This name gets the figure in the strip, ring, panel and memo, even when a `poster` is given.
  // The check above still applies, so it needs a picture that is then not shown.
  const isDrawn = name === 'Vox风格'
  return (
    <div className="style-poster">
      <span className="caption small quiet">STYLE LAYER · 01</span>
      {isDrawn ? (
        <StylePersonFigure className="faded" />
      ) : (
        <div className="strip">
          {poster ? (
            <img src={poster} alt={`${name}风格参考图`} onError={onPosterError} />
          ) : (
            <StylePreviewVideo name={name} active={active} />
          )}
        </div>
      )}
      <div className="ring">{isDrawn && <StylePersonFigure />}</div>
      <div className="panel">{isDrawn ? <StylePersonFigure /> : <img src={picture} alt="" />}</div>
      <p className="words">
        <span className="small quiet">让视频更有丰富表达</span>
        <b>风格包装</b>
        <b>系统自动匹配添加</b>
      </p>
      <p className="memo small">
        {isDrawn && <StylePersonFigure />}
        {isDrawn ? '动画画中画' : name}
      </p>
    </div>
  )
}

/** Shown on the page of all controls. */
export const StyleSheet = () => (
  <Sheet title="风格包装" wide>
    <div className="scenes">
      <StylePackagingPoster name="Vox风格" active={false} />
      <StylePackagingPoster name="手工剪纸拼贴风" active={false} />
      <StylePackagingPoster name="MG动画" active />
    </div>
  </Sheet>
)
