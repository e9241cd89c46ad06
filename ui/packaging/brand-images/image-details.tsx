/*
 * Edits the one picture that is opened in the library's store. The fields write each change into
 * the draft through `describe` and `replace`; submitting sends the draft to the cloud, and
 * deletion asks for confirmation first. Busy state and errors come back through the store, and
 * `show` without an item leads back to the list.
 */
import { ArrowLeft, RefreshCw, Trash2 } from 'lucide-react'
import { BrandImageThumbnail } from '#ui/creation/media/pictures/brand-image-thumbnail.tsx'
import { Button, ConfirmDialog, Failure, Field, Input } from '#ui/kit/parts/index.ts'
import { useStore } from '#ui/kit/store.ts'
import { CategorySelect, FilePicture, PickButton } from './fields.tsx'
import { type BrandLibrary, type LibraryState, MAX_NAME } from './library.ts'

/**
 * The parent must render this only while `opened` is set.
 */
type Props = { library: BrandLibrary; opened: NonNullable<LibraryState['opened']> }

/** One brand image at full size, to rename, replace or delete. */
export function ImageDetails({ library, opened: { item, name, category, replacement } }: Props) {
  // `busy` covers saving as well as deleting, so the fields are locked during both. The way back
  // stays enabled: `save` checks that its picture is still open before it shows the result.
  const { busy, error, dialog } = useStore(library.store)
  // Decides where trouble and progress appear: in the confirm dialog while it is open, otherwise
  // on the page and its save button.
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
            // Stops the browser's own submission, which would leave the page and lose the draft.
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
