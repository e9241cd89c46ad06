/*
 * Holds the texts of the promotion as two read-only lists, features with a picture each and
 * numbered steps. Pictures and icons are component references, not elements, so whoever maps over
 * a list decides where and in which frame they are drawn.
 */
import { ChartNoAxesCombined, type LucideIcon, MonitorPlay, Palette, PenLine } from 'lucide-react'
import type { ReactNode } from 'react'
import { Reaches, Reuses, Speaks } from './pictures/features.tsx'

/**
 * pictureText says in words what Picture shows, for readers who can't see the drawing.
 */
type Feature = { id: string; title: string; Picture: () => ReactNode; pictureText: string; items: readonly string[] }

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
 * number is display text, a string so that "01" keeps its zero. The order of the array sets the
 * sequence, not this field.
 */
type Step = { Icon: LucideIcon; number: string; title: string; text: string }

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
