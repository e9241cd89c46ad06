import { ComingScreen } from '#ui/kit/parts/coming-screen.tsx'

/** The account's library of brand pictures, once it is built. */
export const BrandImageManager = () => <ComingScreen title="图片资料" text="统一管理门店、商品和品牌图片" />
