/*
 * Lets a signed-in user browse, filter, upload, edit and delete the account's brand images.
 * `Library` creates one store per account; the list, the details and the upload dialog read that
 * store and change it through the library's methods. Whether `opened` is set decides between list
 * and details, while the upload dialog is mounted beside either. The filter and the scroll
 * position live in `Library`, because the list is unmounted while a picture is open.
 */
import { ArrowLeft, Check, RefreshCw, Trash2, Upload } from 'lucide-react'
import { type ComponentProps, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { type BrandImageCategory, isBrandImageCategory } from '#common/bridge/records.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { BrandImageThumbnail } from '#ui/creation/media/pictures/brand-image-thumbnail.tsx'
import { BRAND_IMAGE_CATEGORIES } from '#ui/creation/model/media/brand-images.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  type ButtonProps,
  Choices,
  ConfirmDialog,
  Dialog,
  DialogBody,
  DialogClose,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  EmptyFace,
  FailedFace,
  Failure,
  Field,
  Input,
  LazyPicture,
  LoadingFace,
  MediaCard,
  MediaGrid,
  NativeSelect,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'
import { useStore } from '#ui/kit/store.ts'
import { type BrandLibrary, canUpload, createBrandLibrary, type LibraryState, MAX_NAME } from './library.ts'
import './brand-images.css'

/**
 * 'all' exists only as a filter. Files picked while it is chosen start out as 'product'.
 */
type Filter = BrandImageCategory | 'all'

type ManagerProps = {
  /** The category that is shown at first, and under which new pictures are saved; without a known one, all are shown. */
  category?: string
}

/** "图片资料": the account's logo, products, shop and other pictures, for covers, videos and posters. */
export function BrandImageManager({ category }: ManagerProps) {
  // The account key below makes React discard the whole `Library` when the account changes: the
  // old one is closed at unmount, and the new one starts with an empty state.
  const session = useSession()
  return (
    <div className="sheet brand-images">
      {session.user ? (
        <Library key={accountKey(session)} category={category} />
      ) : (
        <EmptyFace title="请登录后管理图片资料。" />
      )}
    </div>
  )
}

function Library({ category }: ManagerProps) {
  // The initializer form keeps one library for the life of the component. A library built directly
  // in the render would lose its items and drafts at the next one.
  const [library] = useState(() => createBrandLibrary({ cloud: cloudApi, done: toast.success }))
  // `open` starts the first read and returns the closing function, which React runs as the
  // cleanup. Strict mode's extra close and open in development is harmless to the state, since
  // `open` sets its flag again and reads anew.
  useEffect(library.open, [])
  const { opened } = useStore(library.store)
  // The prop gives only the first filter; a later change of it isn't followed while this component
  // stays mounted.
  const [filter, setFilter] = useState<Filter>(isBrandImageCategory(category) ? category : 'all')
  /** The scroll position of the list, restored when the user comes back from a picture. */
  const scrolled = useRef(0)
  return (
    <>
      {opened ? (
        <ImageDetails library={library} opened={opened} />
      ) : (
        <ImageList library={library} filter={filter} scrolled={scrolled} onFilter={setFilter} />
      )}
      <UploadDialog library={library} />
    </>
  )
}

const filters: { value: Filter; label: string }[] = [
  { value: 'all', label: '全部' },
  ...BRAND_IMAGE_CATEGORIES.map(({ id, label }) => ({ value: id, label })),
]

type ListProps = {
  library: BrandLibrary
  filter: Filter
  /**
   * A ref that `Library` owns: writing to it causes no render, and its value outlives the list.
   */
  scrolled: { current: number }
  onFilter(filter: Filter): void
}

function ImageList({ library, filter, scrolled, onFilter }: ListProps) {
  const grid = useRef<HTMLDivElement>(null)
  // A layout effect runs before the browser paints, so the list doesn't appear at its top first
  // and then jump. The ref never changes, so this runs only at mount. After a visit to a picture
  // the items are still in the store and the grid exists at once; at the first mount there is no
  // grid yet, and nothing to restore.
  useLayoutEffect(() => {
    if (grid.current) grid.current.scrollTop = scrolled.current
  }, [scrolled])
  const { items, busy, error } = useStore(library.store)
  // Stays undefined until a list has been read, which is different from an empty result: only the
  // latter shows the empty face. Categories are compared after `categoryOf`, so a picture with an
  // unknown category appears under 'other'.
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
        <MediaGrid ref={grid} label="图片资料" least={148}>
          {shown.map(item => (
            <MediaCard
              key={item.id}
              aria-label={`打开${item.name}详情`}
              ratio="1"
              title={item.name}
              picture={<BrandImageThumbnail assetId={item.asset_id} name={item.name} />}
              onClick={() => {
                // Must come before `show`: that call sets `opened`, which takes the grid off the
                // page together with its position.
                scrolled.current = grid.current?.scrollTop ?? 0
                library.show(item)
              }}
            />
          ))}
        </MediaGrid>
      )}
    </>
  )
}

/**
 * `Library` renders the details only while a picture is opened, so undefined is excluded here.
 */
type DetailsProps = { library: BrandLibrary; opened: NonNullable<LibraryState['opened']> }

/** One brand image at full size, to rename, replace or delete. */
function ImageDetails({ library, opened: { item, name, category, replacement } }: DetailsProps) {
  // `name`, `category` and `replacement` are the user's draft, `item` is the picture as saved. The
  // fields change only the draft in the store; the cloud hears of it at `save`.
  const { busy, error, dialog } = useStore(library.store)
  // The confirm dialog shows the error and the progress of a deletion itself, so the page behind
  // it leaves out its own failure message and the save button's busy state meanwhile.
  const isAsking = dialog === 'delete'
  return (
    <>
      <header className="beside">
        <Button variant="ghost" className="back" autoFocus onClick={() => library.show()}>
          <ArrowLeft className="icon" />
          返回图片资料
        </Button>
      </header>
      {error && !isAsking && <Failure title={error} />}
      <div className="brand-image">
        {replacement ? (
          <FilePicture file={replacement} alt={replacement.name} />
        ) : (
          <BrandImageThumbnail assetId={item.asset_id} name={item.name} full />
        )}
        <form
          onSubmit={event => {
            // Without this the browser would submit the form itself and load a new page. The
            // promise of `save` isn't awaited, because its outcome arrives through the store.
            event.preventDefault()
            void library.save()
          }}
        >
          <h2>资产详情</h2>
          <Field label="资产名称">
            <Input
              maxLength={MAX_NAME}
              value={name}
              disabled={busy}
              onChange={event => library.describe({ name: event.target.value })}
            />
          </Field>
          <Field label="类型">
            <CategorySelect value={category} disabled={busy} onChange={next => library.describe({ category: next })} />
          </Field>
          <div className="beside">
            <PickButton variant="outline" size="sm" disabled={busy} onFiles={([file]) => library.replace(file)}>
              <RefreshCw className="icon" />
              替换图片
            </PickButton>
            {replacement && (
              <Button variant="ghost" size="sm" disabled={busy} onClick={() => library.replace()}>
                取消替换
              </Button>
            )}
          </div>
          <footer className="beside">
            <Button variant="ghost" className="trouble" disabled={busy} onClick={() => library.showDialog('delete')}>
              <Trash2 className="icon" />
              删除资产
            </Button>
            <Button type="submit" className="push" busy={busy && !isAsking} disabled={!name.trim()}>
              保存修改
            </Button>
          </footer>
        </form>
      </div>
      <ConfirmDialog
        open={isAsking}
        title="删除资产？"
        text="删除后，新任务将无法再选择这张图片。"
        confirmLabel="删除"
        destructive
        busy={busy}
        error={error}
        onConfirm={() => void library.remove()}
        onCancel={() => library.showDialog(undefined)}
      />
    </>
  )
}

/** The picked files, each with the name and the category it will be saved under. */
function UploadDialog({ library }: { library: BrandLibrary }) {
  // `showDialog` ignores calls while the library is busy, so closing has no effect during an
  // upload. Closing at another time keeps `pending` in the store until other files are picked or
  // the batch is saved.
  const { pending, dialog, busy } = useStore(library.store)
  // A completed batch empties `pending` in the same update that closes the dialog. The empty list
  // is passed as undefined, so it doesn't count as something shown, and `?? []` lets the rows be
  // mapped when the hook has nothing to give.
  const shown = useLastShown(pending.length > 0 ? pending : undefined) ?? []
  return (
    <Dialog open={dialog === 'upload'} onOpenChange={() => library.showDialog(undefined)}>
      <DialogContent className="brand-upload" aria-describedby={undefined} holdsWork>
        <DialogHeader>
          <DialogTitle>上传图片</DialogTitle>
        </DialogHeader>
        <DialogBody>
          <ul className="stack">
            {shown.map(({ file, name, category, error, done }, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the list is only ever replaced whole
              <li key={index}>
                <FilePicture file={file} alt="待上传图片" />
                <Input
                  aria-label={`第${index + 1}张资产名称`}
                  maxLength={MAX_NAME}
                  value={name}
                  disabled={busy || done}
                  onChange={event => library.describePending(index, { name: event.target.value })}
                />
                <CategorySelect
                  aria-label={`第${index + 1}张图片类型`}
                  value={category}
                  disabled={busy || done}
                  onChange={next => library.describePending(index, { category: next })}
                />
                {done ? (
                  <p className="small beside saved" role="status">
                    <Check className="icon" />
                    已保存
                  </p>
                ) : (
                  <p className="small trouble" role="alert">
                    {error}
                  </p>
                )}
              </li>
            ))}
          </ul>
        </DialogBody>
        <DialogFooter>
          <DialogClose asChild>
            <Button variant="outline" disabled={busy}>
              取消
            </Button>
          </DialogClose>
          <Button busy={busy} disabled={!busy && !shown.some(canUpload)} onClick={() => void library.savePending()}>
            保存图片
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

/** The category of an id; an unknown one counts as "其它". */
const categoryOf = (id: string) =>
  BRAND_IMAGE_CATEGORIES.find(category => category.id === id) ?? ({ id: 'other', label: '其它' } as const)

/**
 * `value` and `onChange` are taken out of the select's own props, so that callers deal in category
 * ids instead of strings and DOM events.
 */
type CategorySelectProps = Omit<ComponentProps<'select'>, 'value' | 'onChange'> & {
  value: BrandImageCategory
  onChange(category: BrandImageCategory): void
}

/**
 * Both directions go through `categoryOf`: an unknown category selects 'other', and the plain
 * string of the chosen option becomes a `BrandImageCategory` without a cast.
 */
const CategorySelect = ({ value, onChange, ...rest }: CategorySelectProps) => (
  <NativeSelect {...rest} value={categoryOf(value).id} onChange={event => onChange(categoryOf(event.target.value).id)}>
    {BRAND_IMAGE_CATEGORIES.map(({ id, label }) => (
      <option key={id} value={id}>
        {label}
      </option>
    ))}
  </NativeSelect>
)

/**
 * An `onClick` among the button's props has no effect, since the picker's own handler is set after
 * the spread.
 */
type PickProps = ButtonProps & { multiple?: boolean; onFiles(files: File[]): void; children: ReactNode }

/** A button that opens the file picker for pictures. */
function PickButton({ multiple, onFiles, ...button }: PickProps) {
  const input = useRef<HTMLInputElement>(null)
  return (
    <>
      <Button {...button} onClick={() => input.current?.click()} />
      <input
        ref={input}
        type="file"
        hidden
        accept="image/png,image/jpeg,image/webp"
        multiple={multiple}
        onChange={({ target }) => {
          // Copied into an array before the reset, because clearing `value` also clears the
          // input's files.
          const files = [...(target.files ?? [])]
          // Without the reset, choosing the same file a second time would fire no change event.
          target.value = ''
          // An empty choice isn't passed on. The details screen relies on this: `replace` without
          // a file would drop the replacement chosen before.
          if (files.length > 0) onFiles(files)
        }}
      />
    </>
  )
}

/** Shows a local file that isn't uploaded yet. */
function FilePicture({ file, alt }: { file: File; alt: string }) {
  // Undefined for the first render, as the address is made only in the effect.
  const [address, setAddress] = useState<string>()
  useEffect(() => {
    // An object URL keeps the file's data alive until it is revoked. Each run of the effect
    // therefore revokes exactly the address it made, when `file` changes or at unmount.
    const own = URL.createObjectURL(file)
    setAddress(own)
    return () => URL.revokeObjectURL(own)
  }, [file])
  return <LazyPicture className="of-file" src={address} alt={alt} />
}
