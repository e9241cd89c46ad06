/*
 * Builds the promotion page from the opening section down to the footer, with the stream formats,
 * features and workflow mapped from lists. One support object is read at the top and feeds both
 * the contact panel and the consultation dialog, which two buttons open. The drawings are bare SVG
 * shapes; each gets its svg element from Picture, and the box given there must match the size the
 * shapes were drawn for.
 */
import './promotion.css'
import { ChartNoAxesCombined, Check, type LucideIcon, MonitorPlay, Palette, PenLine } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button, PageHead } from '#ui/kit/parts/index.ts'
import { useSupportEntries } from '#ui/kit/support/support-entries.ts'
import { ContactPanel, useConsultation } from './consultation.tsx'
import { Reaches, Reuses, Speaks } from './pictures/features.tsx'
import { formats } from './pictures/formats.tsx'
import { Studio } from './pictures/studio.tsx'

/**
 * Picture must return shapes without an svg element of their own, drawn for 240 by 150, because
 * the page wraps them in a frame of that size. pictureText becomes the label of that frame.
 */
type Feature = { id: string; title: string; Picture: () => ReactNode; pictureText: string; items: readonly string[] }

/**
 * The page uses id as the React key of a feature and the text of an item as the key of its line,
 * so ids must differ across the list and items within one feature.
 */
export const features: readonly Feature[] = [
  {
    id: 'features',
    title: '能讲解，能写稿，能互动',
    Picture: Speaks,
    pictureText: '数字人照着脚本讲解，并回应观众的提问',
    items: ['数字人演绎直播脚本', 'AI 话术生成与商品轮播', '关键词问答与互动播报'],
  },
  {
    id: 'advantages',
    title: '素材可复用，播报可掌控',
    Picture: Reuses,
    pictureText: '形象和声音收进素材夹，反复使用',
    items: ['形象、声音与底片复用', '商品与对应话术联动', '回复节奏与人工确认可控'],
  },
  {
    id: 'benefits',
    title: '少些重复投入，多些展示机会',
    Picture: Reaches,
    pictureText: '门店省下时间，迎来更多顾客',
    items: ['减少反复出镜与备稿投入', '让品牌与商品有更多展示机会', '让常见咨询更容易得到回应'],
  },
]

/**
 * number is both the text beside the icon and the React key, so two steps can't share one.
 */
type Step = { Icon: LucideIcon; number: string; title: string; text: string }

/**
 * Shown in array order. Nothing derives number from the position, so a step put in the middle
 * means renumbering the later ones by hand.
 */
export const workflow: readonly Step[] = [
  {
    Icon: PenLine,
    number: '01',
    title: '有主题，就能开始备稿',
    text: '给出主题、人群和目标，写出整场直播话术；也可以改写参考直播，或导入现成脚本。全文可编辑、可留版本，确认后再用到直播间。',
  },
  {
    Icon: Palette,
    number: '02',
    title: '把品牌风格装进直播间',
    text: '选好形象与声音，配上贴片、封面和商品画面。用过的素材都留着，下一场接着用。',
  },
  {
    Icon: MonitorPlay,
    number: '03',
    title: '先看效果，再正式开播',
    text: '在这台电脑上检查画面、声音和口型，排练回复与插播；设好输出，配合 OBS 等推流工具开播。',
  },
  {
    Icon: ChartNoAxesCombined,
    number: '04',
    title: '看懂同行，也看懂自己',
    text: '监测会留下直播录像、完整话术和互动时间线；回看自己的互动与回复，计划下一场。',
  },
]

/**
 * box is a viewBox, "min-x min-y width height" in drawing units, not a size in pixels.
 */
type PictureProps = { label: string; box: string; children: ReactNode }

/**
 * The img role and the label make a screen reader announce one picture instead of walking through
 * its shapes. The viewBox lets the drawing scale: in "0 0 240 150" the point 120,75 stays in the
 * centre whether the svg is 240 or 480 pixels wide.
 */
const Picture = ({ label, box, children }: PictureProps) => (
  <svg className="drawing" viewBox={box} role="img" aria-label={label}>
    {children}
  </svg>
)

/** "直播获客": describes the separate live-streaming program and links to the pre-sales contact. */
export function LiveAcquisitionPage() {
  // Read once and passed to both places, so the panel and the dialog show the same entry and share
  // its retry.
  const support = useSupportEntries()
  // Both buttons use this one open state. consultation.dialog has to stay in the markup below, or
  // a click would change the state with nothing to see.
  const consultation = useConsultation(support)

  // The features list renames Picture to Lines while destructuring, because the name would
  // otherwise hide the frame component Picture inside that callback.
  return (
    <div className="promotion">
      <PageHead title="直播获客" description="为品牌、电商与内容团队而来" />

      <section className="sheet studio">
        <div>
          <p className="kicker">Morvia Live Studio</p>
          <h2>
            让AI替你直播，
            <br />
            <em>获客带货</em> so easy
          </h2>
          <p>数字人替你讲，AI 帮你写，观众提问有回应。</p>
          <p className="quiet">把重复讲解交给 AI，把内容与场控握在自己手里。</p>
          <Button size="lg" onClick={consultation.open}>
            咨询直播方案
          </Button>
          <p className="small quiet">Windows 独立应用 · 需另行安装</p>
        </div>
        <figure>
          <Picture label="AI 直播场景示意：数字人、双人同屏、商品讲解与本地直播控制台" box="0 0 640 400">
            <Studio />
          </Picture>
          <figcaption className="small quiet">直播场景示意</figcaption>
        </figure>
      </section>

      <section>
        <p className="kicker">讲品牌、讲商品，也能讲知识</p>
        <h2>你的内容，选你的直播方式</h2>
        <ul className="formats">
          {formats.map(({ title, Lines }) => (
            <li key={title}>
              <Picture label={`${title}场景配图`} box="0 0 180 320">
                <Lines />
              </Picture>
              <h3>{title}</h3>
            </li>
          ))}
        </ul>
      </section>

      <section>
        <h2>让 AI 分担直播里的重复工作</h2>
        <ul className="live-features">
          {features.map(({ id, title, Picture: Lines, pictureText, items }) => (
            <li key={id} className="sheet">
              <Picture label={pictureText} box="0 0 240 150">
                <Lines />
              </Picture>
              <h3>{title}</h3>
              <ul>
                {items.map(item => (
                  <li key={item} className="beside">
                    <Check className="icon" />
                    {item}
                  </li>
                ))}
              </ul>
            </li>
          ))}
        </ul>
      </section>

      <section>
        <p className="kicker">让一次准备，成为下一场的起点</p>
        <h2>从备稿到复盘，一套工作台接起来</h2>
        <ol className="sheet workflow">
          {workflow.map(({ Icon, number, title, text }) => (
            <li key={number}>
              <p className="beside quiet">
                <Icon className="icon" />
                {number}
              </p>
              <h3>{title}</h3>
              <p className="quiet">{text}</p>
            </li>
          ))}
        </ol>
        <p className="quiet">AI 辅助重复制作与响应。选题、判断和场控，始终由你掌握。</p>
      </section>

      <section className="sheet consultation">
        <div>
          <p className="kicker">一起聊聊你的直播计划</p>
          <h2>你的业务适合怎么播？找Tamsi聊聊。</h2>
          <p className="phrases">告诉Tamsi你想在哪个平台播、讲什么内容，以及电脑配置。</p>
          <p className="phrases">一起确认平台接入、直播形态、互动支持与配置要求。</p>
          <h3>这是一个独立的 Windows 本地直播应用</h3>
          <p className="quiet">
            直播工具需另行安装，对电脑配置要求较高。部分画面处理使用本地 NVIDIA 显卡；具体配置与适用场景，请向客服咨询。
          </p>
          <p className="badge">适合品牌、电商与内容运营团队</p>
        </div>
        <ContactPanel support={support} />
      </section>

      <footer className="beside">
        <p className="quiet">Morvia AI · 让内容成为生意的起点</p>
        <Button variant="secondary" className="push" onClick={consultation.open}>
          了解直播方案
        </Button>
      </footer>

      {consultation.dialog}
    </div>
  )
}
