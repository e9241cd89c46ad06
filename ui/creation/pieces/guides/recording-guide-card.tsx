import { Info, Mic, Video } from 'lucide-react'
import { useId } from 'react'
import filming from './filming.jpg'
import { type RecordingKind, recordingGuide } from './recording-guides.ts'
import './guides.css'

type Props = {
  kind: RecordingKind
  /** One video from the front and one from the side. */
  paired?: boolean
}

/** What to look after while recording, beside the place where the recording is uploaded. */
export function RecordingGuideCard({ kind, paired = false }: Props) {
  const { title, subtitle, specs, steps, footer } = recordingGuide(kind, paired)
  const titleId = useId()
  const Icon = kind === 'voice' ? Mic : Video
  return (
    <aside className="recording-guide" data-kind={kind} aria-labelledby={titleId}>
      <header className="beside">
        <Icon className="icon" aria-hidden="true" />
        <h3 id={titleId}>{title}</h3>
      </header>
      {subtitle && <p className="small quiet">{subtitle}</p>}
      {kind === 'avatar' && (
        <img
          src={filming}
          width={360}
          height={640}
          alt={
            paired
              ? '正面视频构图示意；侧面视频另行拍摄并上传。'
              : '竖屏拍摄示意：人物正面朝向镜头，头顶留白，光线明亮。'
          }
        />
      )}
      <ul className="guide-specs">
        {specs.map(({ value, label }) => (
          <li key={label}>
            <b>{value}</b>
            <small className="small quiet">{label}</small>
          </li>
        ))}
      </ul>
      <ol className="guide-steps">
        {steps.map((step, index) => (
          <li key={step.title}>
            <span className="quiet">{String(index + 1).padStart(2, '0')}</span>
            <p>
              <b>{step.title}</b>
              <span className="small quiet">{step.description}</span>
            </p>
          </li>
        ))}
      </ol>
      {footer && (
        <p className="beside small quiet">
          <Info className="icon" aria-hidden="true" />
          {footer}
        </p>
      )}
    </aside>
  )
}
