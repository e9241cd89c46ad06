import { EmptyFace } from '#ui/frame/parts/index.ts'

/** The account's library of brand pictures. It isn't built yet, and says so. */
export const BrandImageManager = () => (
  <EmptyFace drawing="poster" title="图片资料尚未开放" text="请等待后续版本。门店、商品和品牌图片将在这里统一管理。" />
)
