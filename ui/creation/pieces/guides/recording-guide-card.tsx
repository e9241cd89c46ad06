/*
 * Keeps the instructions for recording a voice or filming an avatar as plain data and draws the
 * fitting one as a card. `recordingGuide` picks the guide by kind and number of cameras, and the
 * component lays out its specs and steps. New wording needs a change in the data only.
 */
import { Info, Mic, Video } from 'lucide-react'
import { useId } from 'react'
import filming from './filming.jpg'
import './guides.css'

/**
 * The card uses each spec's `label` and each step's `title` as React keys, so they must be unique
 * within a guide. The file sizes given to the user repeat the limits in `avatarVideoTrouble`: a
 * single video may have exactly 256 MB, while each of a pair must stay below 1 GB. Change them
 * together.
 */
type RecordingGuide = {
  title: string
  subtitle: string
  specs: readonly { value: string; label: string }[]
  steps: readonly { title: string; description: string }[]
  footer: string
}

/**
 * Also the key type of the guide table, so a new kind doesn't compile until it has a guide.
 */
type RecordingKind = 'voice' | 'avatar'

/**
 * Shared by the guides for one and for two cameras, so an edit here shows in both.
 */
const light = { title: '光线与画面', description: '保持光线明亮，不背光，不使用明显的美颜滤镜。' }

/** Instructions for usable recordings. */
const recordingGuides: Readonly<Record<RecordingKind, RecordingGuide>> = {
  voice: {
    title: '音色录制指引',
    subtitle: '',
    specs: [
      { value: '10–15 秒', label: '建议时长' },
      { value: 'MP3', label: '推荐格式' },
    ],
    steps: [
      { title: '格式与时长', description: '建议录制 10–15 秒，保存为 MP3 格式。' },
      { title: '去掉首尾静音', description: '音频开头和结尾不要留多余的空白或静音。' },
      { title: '保留自然人声', description: '声音自然饱满、情感丰富，录音中没有明显噪音。' },
    ],
    footer: '',
  },
  avatar: {
    title: '形象视频拍摄指引',
    subtitle: '竖屏口播素材，按这份清单准备。',
    specs: [
      { value: '1080P', label: '清晰度' },
      { value: '30 帧', label: '帧率' },
      { value: '约 1 分钟', label: '视频时长' },
      { value: '≤ 256 MB', label: '文件大小' },
    ],
    steps: [
      { title: '竖屏构图', description: '镜头距人物 1–1.5 米，头顶预留 1/3 空白，正脸完整入镜。' },
      { title: '动作自然', description: '可以自然做手势；手不遮脸，不低头、不侧脸。' },
      { title: '配合口播', description: '念“1234”，嘴巴稍微张开。' },
      light,
    ],
    footer: '开拍前逐项确认，拍好后检查画面。',
  },
}

/** For a person filmed by two cameras, from the front and from the side. */
const pairedGuide: RecordingGuide = {
  title: '双镜头形象视频拍摄指引',
  subtitle: '同一人的正面与侧面视频，分别准备后上传。',
  specs: [
    { value: '1080P', label: '清晰度' },
    { value: '30 帧', label: '帧率' },
    { value: '每份约 1 分钟', label: '视频时长' },
    { value: '每份 < 1 GB', label: '文件大小' },
  ],
  steps: [
    {
      title: '正面与侧面各一份',
      description: '两份视频使用同一人、同一段口播，分别拍摄正面和侧面视角，保持服装、光线和场景一致。',
    },
    {
      title: '人物清晰入镜',
      description: '正面视频完整露出正脸；侧面视频保持稳定侧向角度。手势自然，不遮挡脸部或嘴部。',
    },
    { title: '保持口播连贯', description: '两份视频均保留连续、清楚的口播，避免明显静音、跳剪或其他人物说话。' },
    light,
  ],
  footer: '分别检查两份素材，确认人物、口播及对应视角后提交。',
}

/**
 * `paired` counts only for avatars: `recordingGuide('voice', true)` still gives the voice guide.
 */
export const recordingGuide = (kind: RecordingKind, paired = false): RecordingGuide =>
  kind === 'avatar' && paired ? pairedGuide : recordingGuides[kind]

type Props = {
  kind: RecordingKind
  /** One video from the front and one from the side. */
  paired?: boolean
}

/** Shows the recording instructions beside an upload form. */
export function RecordingGuideCard({ kind, paired = false }: Props) {
  const { title, subtitle, specs, steps, footer } = recordingGuide(kind, paired)
  // Ties the card to its heading for screen readers, with an id that stays unique when several
  // cards are on the page.
  const titleId = useId()
  // The capital letter is needed, as JSX would take a lower-case name for an HTML element.
  const Icon = kind === 'voice' ? Mic : Video
  // Both avatar guides show the same picture, and only its alternative text differs. Steps are
  // numbered from 1 with two digits: index 0 becomes "01" and index 9 would become "10".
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
