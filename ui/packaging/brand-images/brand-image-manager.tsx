import { Upload } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { BrandImageCategory } from '#common/bridge/records.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { BrandImageThumbnail } from '#ui/creation/media/pictures/brand-image-thumbnail.tsx'
import { BRAND_IMAGE_CATEGORIES } from '#ui/creation/model/media/brand-images.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  Choices,
  EmptyFace,
  FailedFace,
  Failure,
  LoadingFace,
  MediaCard,
  MediaGrid,
} from '#ui/kit/parts/index.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'
import { useStore } from '#ui/kit/store.ts'
import { categoryOf, PickButton } from './fields.tsx'
import { ImageDetails } from './image-details.tsx'
import { type BrandLibrary, createBrandLibrary } from './library.ts'
import { UploadDialog } from './upload-dialog.tsx'
import './brand-images.css'

type Filter = BrandImageCategory | 'all'

/** "图片资料": the account's logo, products, shop and other pictures, for covers, videos and posters. */
export function BrandImageManager() {
  const session = useSession()
  return (
    <div className="sheet brand-images">
      {session.user ? <Library key={accountKey(session)} /> : <EmptyFace title="请登录后管理图片资料。" />}
    </div>
  )
}

function Library() {
  const [library] = useState(() => createBrandLibrary({ cloud: cloudApi, done: toast.success }))
  useEffect(library.open, [])
  const { opened } = useStore(library.store)
  const [filter, setFilter] = useState<Filter>('all')
  return (
    <>
      {opened ? (
        <ImageDetails library={library} opened={opened} />
      ) : (
        <ImageList library={library} filter={filter} onFilter={setFilter} />
      )}
      <UploadDialog library={library} />
    </>
  )
}

const filters: { value: Filter; label: string }[] = [
  { value: 'all', label: '全部' },
  ...BRAND_IMAGE_CATEGORIES.map(({ id, label }) => ({ value: id, label })),
]

type ListProps = { library: BrandLibrary; filter: Filter; onFilter(filter: Filter): void }

function ImageList({ library, filter, onFilter }: ListProps) {
  const { items, busy, error } = useStore(library.store)
  const shown = items?.filter(({ category }) => filter === 'all' || categoryOf(category).id === filter)
  return (
    <>
      <header className="beside">
        <Choices label="图片类型" value={filter} options={filters} onChange={onFilter} />
        <PickButton
          multiple
          className="push"
          disabled={busy}
          onFiles={files => library.chooseFiles(files, filter === 'all' ? 'product' : filter)}
        >
          <Upload className="icon" />
          上传图片
        </PickButton>
      </header>
      {items && error && (
        <Failure
          title={error}
          action={
            <Button variant="outline" size="sm" onClick={library.load}>
              重试
            </Button>
          }
        />
      )}
      {!items &&
        (error ? <FailedFace title="图片资料暂时读不到" text={error} onRetry={library.load} /> : <LoadingFace />)}
      {shown?.length === 0 && (
        <EmptyFace
          title={filter === 'all' ? '还没有图片，点击“上传图片”添加。' : `暂无${categoryOf(filter).label}图片。`}
        />
      )}
      {shown && shown.length > 0 && (
        <MediaGrid label="图片资料" least={148}>
          {shown.map(item => (
            <MediaCard
              key={item.id}
              aria-label={`打开${item.name}详情`}
              ratio="1"
              title={item.name}
              picture={<BrandImageThumbnail assetId={item.asset_id} name={item.name} />}
              onClick={() => library.show(item)}
            />
          ))}
        </MediaGrid>
      )}
    </>
  )
}
