/*
 * Renders the first step of the form: a picker for the pictures of a shop or a product, the
 * numbered list of those already chosen, and a footer that opens the shooting guide. The pictures
 * belong to the parent; files, removals and previews are handed up through callbacks, and the list
 * changes when new props arrive. The one state kept here is whether the guide is open.
 */
import { X } from 'lucide-react'
import { useState } from 'react'
import type { Material } from '#ui/creation/model/form/form.ts'
import { PicturePicker } from '#ui/creation/pieces/index.ts'
import { Button, LazyPicture, Tool } from '#ui/kit/parts/index.ts'
import { GuideDialog } from './guide-dialog.tsx'

/**
 * `isStore` changes the wording alone; picking, listing and removing work alike for shops and
 * products.
 */
type SubjectPicturesProps = {
  isStore: boolean
  pictures: readonly Material[]
  uploading: boolean
  disabled: boolean
  /** What the model says about faces, or nothing. */
  warning: string
  slots: number
  onFiles(files: File[]): void
  /**
   * Takes the id rather than the position, although the labels that the user sees count from 1.
   */
  onRemove(id: string): void
  onPreview(picture: Material): void
}

/**
 * Spread into the picker as props, so the keys have to match its prop names. The text for too many
 * pictures mentions the person because a portrait takes up a reference slot as well.
 */
export const pictureKinds = {
  accept: '.jpg,.jpeg,.png',
  wrongKind: '请选择 JPG、PNG 或 JPEG 图片',
  tooMany: '图片数量超过所选模型支持范围，人物形象也占用一张参考图',
}

/** The pictures that a video is about. */
export function SubjectPictures(props: SubjectPicturesProps) {
  const { isStore, pictures, uploading, disabled, warning, slots, onFiles, onRemove, onPreview } = props
  const [guided, setGuided] = useState(false)
  // Decides on the hint, the list and the footer text. In the picker's label `uploading` comes
  // first, so a first upload reads as uploading and not as an invitation to drop files.
  const isEmpty = pictures.length === 0
  return (
    <section className="form-part subject-part">
      <header>
        <h2>
          <span className="number">01</span>
          {isStore ? '上传门店图' : '上传商品图'}
        </h2>
      </header>
      <PicturePicker
        multiple
        name={isStore ? '选择门店图片' : '选择商品图片'}
        {...pictureKinds}
        slots={slots}
        disabled={disabled}
        onFiles={onFiles}
        label={uploading ? '正在上传…' : isEmpty ? '拖拽图片至此，或点击上传' : '继续添加图片'}
        hint={isEmpty && 'JPG / PNG / JPEG'}
      >
        {!isEmpty && (
          <ol className="subjects">
            {pictures.map((picture, index) => (
              <li key={picture.id}>
                <button
                  type="button"
                  aria-label={`放大查看图片 ${index + 1}`}
                  title={picture.name}
                  onClick={() => onPreview(picture)}
                >
                  <LazyPicture src={picture.url} alt="" ratio="1" />
                </button>
                <span className="badge" aria-hidden="true">
                  {index + 1}
                </span>
                <Tool label={`移除图片 ${index + 1}`} tip="移除" onClick={() => onRemove(picture.id)}>
                  <X className="icon" />
                </Tool>
              </li>
            ))}
          </ol>
        )}
      </PicturePicker>
      <footer className="beside small quiet">
        {isEmpty ? '清晰完整的主体图片' : `${pictures.length} 张图片`}
        <Button className="push" variant="link" size="sm" onClick={() => setGuided(true)}>
          拍摄指引
        </Button>
      </footer>
      {warning && <p className="small face-warning">{warning}</p>}
      <GuideDialog open={guided} warning={warning} onClose={() => setGuided(false)} />
    </section>
  )
}
