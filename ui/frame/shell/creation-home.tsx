/*
 * Renders a button for each way of creating content and sends the click to the matching place. A
 * constant list supplies the words and drawings, and its `mode` is what a click passes on. Video
 * modes are looked up in `videoModeEntries` and opened through the shared mode selection, while
 * the poster goes straight to its own route.
 */
import { useRouter } from '@tanstack/react-router'
import { ArrowRight } from 'lucide-react'
import { useShellBusy } from '#ui/creation/orders/creation-busy.ts'
import { useCreationWorkspace } from '#ui/creation/workspace/creation-workspace.tsx'
import { ModeDrawing, type ModeDrawingName } from '#ui/kit/drawings/index.ts'
import { ProductLogo } from '#ui/kit/parts/index.ts'
import { type EntryMode, videoModeEntries } from './navigation.ts'
import { useSelectModeEntry } from './select-mode-entry.ts'
import './creation-home.css'

/**
 * `poster-remake` is added to the entry modes because a poster has a way on this screen without
 * being a video mode.
 */
type Way = {
  mode: EntryMode | 'poster-remake'
  drawing: ModeDrawingName
  title: string
  subtitle: string
  text: string
}

/**
 * The order here is the order on screen, and the first one is special: it gets the wide workbench
 * drawing, the class `first` and a large button.
 */
const creationHomeModes: Way[] = [
  {
    mode: 'digital',
    drawing: 'avatar',
    title: '数字人视频',
    subtitle: '让你的形象替你出镜',
    text: '文案、配音、数字人，一路完成口播视频。',
  },
  {
    mode: 'product_oral',
    drawing: 'product',
    title: '商品视频',
    subtitle: '让商品自己说话',
    text: '商品口播、商品展示，从图片生成商品视频。',
  },
  {
    mode: 'store_visit',
    drawing: 'store',
    title: '探店引流',
    subtitle: '让顾客看见你的门店',
    text: '上传门店图片，生成自然生动的探店视频。',
  },
  {
    mode: 'motion',
    drawing: 'replica',
    title: '爆款复刻',
    subtitle: '把好创意变成你的作品',
    text: '动作迁移、全能复刻，保留节奏，换上你的内容。',
  },
  {
    mode: 'poster-remake',
    drawing: 'poster',
    title: '海报复刻',
    subtitle: '把喜欢的海报变成你的作品',
    text: '上传参考图和替换素材，生成你的海报。',
  },
  {
    mode: 'live',
    drawing: 'footage',
    title: '实拍剪辑',
    subtitle: '拍好的视频，再好看一点',
    text: '上传实拍视频，添加包装、封面和发布素材。',
  },
]

/** The first screen: the kinds of content that can be created. */
export function CreationHome() {
  // Loading or a busy shell disables all the buttons, so `choose` checks for neither.
  const { loading } = useCreationWorkspace()
  const shellBusy = useShellBusy()
  const router = useRouter()
  const selectModeEntry = useSelectModeEntry()
  function choose(mode: Way['mode']) {
    // A mode with an entry is passed on; `poster-remake` finds none and goes to
    // `/poster/remake/setup`. A video mode added to the list needs its entry too, or it would end
    // up at the poster.
    const entry = videoModeEntries.find(each => each.mode === mode)
    if (entry) return selectModeEntry(entry)
    return router.navigate({ to: '/poster/$scene/$step', params: { scene: 'remake', step: 'setup' } })
  }
  return (
    <section className="home">
      <header className="welcome">
        <ProductLogo size={44} />
        <div>
          <h1>今天，想创作什么内容？</h1>
          <p className="quiet">选择适合你的方式，从灵感走到发布。</p>
        </div>
      </header>
      <div className="home-ways">
        {creationHomeModes.map(({ mode, drawing, title, subtitle, text }, index) => (
          <button
            key={mode}
            type="button"
            className={index === 0 ? 'sheet way first' : 'sheet way'}
            disabled={shellBusy || loading}
            onClick={() => void choose(mode)}
          >
            {index === 0 && <ModeDrawing name="workbench" className="wide" />}
            <ModeDrawing name={drawing} className={index === 0 ? 'near' : undefined} />
            <span className="words">
              <span className="name">{title}</span>
              <span className="lead">{subtitle}</span>
              <span className="quiet phrases">{text}</span>
              <span className={index === 0 ? 'button lg' : 'go'}>
                开始创作
                <ArrowRight className="icon" />
              </span>
            </span>
          </button>
        ))}
      </div>
    </section>
  )
}
