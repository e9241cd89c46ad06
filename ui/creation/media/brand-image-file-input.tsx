/*
 * Puts a button beside a file input that opens a dialog of brand images, and hands the chosen ones
 * to the input as files. `BrandImageFileInput` holds the input and the opening,
 * `BrandImageChooser` the choice and the fetching, and `Listed` shows the images or the reason why
 * there are none. The files come back through `onFiles`, which closes the dialog and fires a
 * change event, so the `onChange` of the input serves both ways of picking.
 */
import { Images } from 'lucide-react'
import { type ComponentProps, useRef, useState } from 'react'
import type { BrandAsset } from '#common/creation/media.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import {
  Button,
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  EmptyFace,
  FailedFace,
  LoadingFace,
  NativeSelect,
  SearchInput,
} from '#ui/kit/parts/index.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { useShown } from '#ui/kit/use-shown.ts'
import { cloudApi } from '../cloud/cloud-api.ts'
import { BRAND_IMAGE_CATEGORIES, foundBrandImages } from '../model/media/brand-images.ts'
import { brandImageFiles } from './brand-image-files.ts'
import { BrandImageThumbnail } from './pictures/brand-image-thumbnail.tsx'
import { useBrandAssets } from './queries.ts'
import './brand-image-chooser.css'

/** Puts files into an input as if the user had picked them from disk. */
function fillInput(input: HTMLInputElement, files: readonly File[]): void {
  // Script can't construct a FileList directly; a DataTransfer builds one that an input accepts.
  const transfer = new DataTransfer()
  for (const file of files) transfer.items.add(file)
  input.files = transfer.files
  // Assigning `files` fires no event by itself. This one has to bubble, because React listens at
  // the root and not on the input.
  input.dispatchEvent(new Event('change', { bubbles: true }))
}

/** A file input with a button beside it that fills it from the user's brand images. */
export function BrandImageFileInput({ ref, ...rest }: Omit<ComponentProps<'input'>, 'type'>) {
  // The three stay in `rest` as well, so the input receives them too; the defaults are for the
  // button and the chooser.
  const { accept = '', multiple = false, disabled = false } = rest
  const input = useRef<HTMLInputElement>(null)
  const [open, setOpen] = useState(false)
  const [openings, setOpenings] = useState(0)
  // Disabling the input also closes a dialog that is already open.
  const isOpen = open && !disabled

  // The element is needed here and perhaps by the caller, so both kinds of ref are served. The
  // result of a callback ref is passed on because it may be a cleanup function that React has to
  // call.
  const take = (element: HTMLInputElement | null) => {
    input.current = element
    if (typeof ref === 'function') return ref(element)
    if (ref) ref.current = element
  }
  const show = () => {
    setOpenings(openings + 1)
    setOpen(true)
  }
  const use = (files: File[]) => {
    setOpen(false)
    // Looks at the input anew, since it may have gone or been disabled while the files were being
    // fetched.
    if (input.current && !input.current.disabled) fillInput(input.current, files)
  }

  return (
    <>
      <input {...rest} type="file" ref={take} />
      <Button variant="outline" size="sm" disabled={disabled} onClick={show}>
        <Images className="icon" />
        从图片资料选择
      </Button>
      <Dialog open={isOpen} onOpenChange={setOpen}>
        {/* It is rendered while the dialog is closed, too: the key lets each opening begin anew. */}
        <BrandImageChooser key={openings} open={isOpen} accept={accept} multiple={multiple} onFiles={use} />
      </Dialog>
    </>
  )
}

type ChooserProps = { open: boolean; accept: string; multiple: boolean; onFiles(files: File[]): void }

/** The user's brand images to choose from, for the inside of a dialog. */
function BrandImageChooser({ open, accept, multiple, onFiles }: ChooserProps) {
  const { user, generation } = useSession()
  const { items, error, loading, refresh } = useBrandAssets()
  // In the order of choosing, which `chosen` keeps. Ids are held instead of items, so that a
  // refreshed list supplies the current items.
  const [ids, setIds] = useState<readonly string[]>([])
  const [category, setCategory] = useState('all')
  const [text, setText] = useState('')
  const [fetching, setFetching] = useState(false)
  const [trouble, setTrouble] = useState('')
  const shown = useShown()
  const isOpen = useLatest(open)

  // Drops images that were deleted meanwhile.
  const chosen = ids.flatMap(id => items.find(item => item.id === id) ?? [])
  const listed = foundBrandImages(items, category, text, chosen)
  const choose = ({ id }: BrandAsset) => {
    setTrouble('')
    // Choosing an image again takes it off: from ['a', 'b'], choosing 'a' leaves ['b'], which is
    // shorter and becomes the choice. Choosing 'c' gives ['a', 'b', 'c'], or just ['c'] where a
    // single image is wanted.
    const others = ids.filter(other => other !== id)
    if (others.length < ids.length) setIds(others)
    else setIds(multiple ? [...ids, id] : [id])
  }

  async function confirm() {
    if (!user) return
    setFetching(true)
    setTrouble('')
    try {
      const files = await brandImageFiles(chosen, {
        bridge: getDesktopBridge(),
        account: { ownerId: user.id, generation },
        brandAssets: cloudApi.brandAssets,
        accept,
        // Reads refs at the time of the call: the `open` that `confirm` closed over would stay
        // true after the user has closed the dialog.
        isCurrent: () => shown.current && isOpen.current,
      })
      // Having no files is not an error: nothing is handed over, and the dialog stays as it is.
      if (files) onFiles(files)
    } catch (failure) {
      // The choice is kept, so the same images can be tried again at once.
      setTrouble(cleanBridgeError(failure, '图片读取失败'))
    }
    // Reached after a failure too, as the catch doesn't rethrow; otherwise the list would stay
    // disabled.
    setFetching(false)
  }

  return (
    <DialogContent className="brand-chooser" holdsWork={chosen.length > 1}>
      <DialogHeader>
        <DialogTitle>从图片资料选择</DialogTitle>
        <DialogDescription>{multiple ? '可以选择多张图片' : '选择一张图片'}</DialogDescription>
      </DialogHeader>
      {items.length > 0 && (
        <div className="beside">
          <SearchInput
            aria-label="搜索图片"
            placeholder="搜索图片"
            value={text}
            onChange={event => setText(event.target.value)}
          />
          <NativeSelect aria-label="图片类型" value={category} onChange={event => setCategory(event.target.value)}>
            <option value="all">全部</option>
            {BRAND_IMAGE_CATEGORIES.map(({ id, label }) => (
              <option key={id} value={id}>
                {label}
              </option>
            ))}
          </NativeSelect>
        </div>
      )}
      <Listed
        items={items}
        listed={listed}
        chosen={chosen}
        loading={loading}
        error={error}
        refresh={refresh}
        disabled={fetching}
        onChoose={choose}
      />
      {trouble && (
        <p className="trouble" role="alert">
          {trouble}
        </p>
      )}
      <DialogFooter>
        <DialogClose asChild>
          <Button variant="outline">取消</Button>
        </DialogClose>
        <Button disabled={chosen.length === 0} busy={fetching} onClick={confirm}>
          {chosen.length > 1 ? `使用 ${chosen.length} 张图片` : '使用图片'}
        </Button>
      </DialogFooter>
    </DialogContent>
  )
}

/**
 * `items` are all images and `listed` those to show, which lets an empty library be told from a
 * search without matches.
 */
type ListedProps = {
  items: readonly BrandAsset[]
  listed: readonly BrandAsset[]
  chosen: readonly BrandAsset[]
  loading: boolean
  error: string
  refresh(): void
  disabled: boolean
  onChoose(item: BrandAsset): void
}

/**
 * The pressed state compares objects, not ids, so `chosen` and `listed` must hold the very same
 * objects. An image is barred only if `available` is exactly false; one that doesn't tell can be
 * chosen.
 */
function Listed({ items, listed, chosen, loading, error, refresh, disabled, onChoose }: ListedProps) {
  // The order matters. An empty list means nothing while loading, and an error must be tested
  // before emptiness, or a failed read would pass for a library without images. If images are at
  // hand despite an error, they are still shown.
  if (loading) return <LoadingFace label="正在读取图片资料" />
  if (items.length === 0 && error) return <FailedFace title="图片资料暂时读不到" text={error} onRetry={refresh} />
  if (items.length === 0)
    return <EmptyFace title="还没有图片资料" text="在“我的资料”的图片资料中上传后，就能在这里选用" />
  if (listed.length === 0) return <EmptyFace title="没有符合的图片" text="换个名称或类型试试" />
  return (
    <ul className="brand-choices scrolls" aria-label="图片资料">
      {listed.map(item => (
        <li key={item.id}>
          <button
            type="button"
            className="choice"
            title={item.name}
            aria-pressed={chosen.includes(item)}
            disabled={disabled || item.asset.available === false}
            onClick={() => onChoose(item)}
          >
            <BrandImageThumbnail assetId={item.asset_id} name="" />
            <span className="cut">{item.name}</span>
          </button>
        </li>
      ))}
    </ul>
  )
}
