import { ComingScreen } from '#ui/kit/parts/coming-screen.tsx'

export type GrowthPlace = {
  view: string
  article: string
  account: string
  from?: 'console' | 'accounts' | 'account' | 'articles'
}

export const WechatGrowthPage = (_: GrowthPlace) => <ComingScreen title="公号获客" text="写文章、排版，同步到公众号" />
