/*
 * Lists the pictures and videos laid over the sound and lets the user preview, add, replace or
 * remove them. The list is read from the shared draft: a removal writes a filtered list back
 * through `remix.update`, while picked files go to `remix.importFiles` together with the place
 * they are meant for. Previews and the library are requested through the `open` callback, but the
 * replace dialog is local to this component. Two file inputs, one for adding and one for
 * replacing, are opened by ordinary buttons through refs.
 */
import { X } from 'lucide-react'
import { type ChangeEvent, useRef, useState } from 'react'
import { BrandImageFileInput } from '#ui/creation/media/brand-image-file-input.tsx'
import {
  Button,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
  Tool,
} from '#ui/kit/parts/index.ts'
import { RemixAssetThumbnail } from '../asset-thumbnail.tsx'
import { type ImportPlace, VIDEOS } from '../flows/imports.ts'
import { isExpired, type RemixAsset } from '../model/draft.ts'
import { lengthText, showsPeople } from '../model/words.ts'
import type { SettingsProps } from './remix-settings.tsx'

/** The videos and pictures that are shown over the sound. */
export function Materials({ remix, state, locked, open }: SettingsProps) {
  // While an import runs, `working` is 'import' and the add button shows as busy instead of
  // disabled, even if `locked` is set. With any other reason for the lock it is disabled.
  const { draft, job, working } = state
  const { materials, mode } = draft
  // The asset to be replaced, which also decides whether the dialog is open: `undefined` means
  // closed. There is no separate flag that could disagree with it.
  const [replaced, setReplaced] = useState<RemixAsset>()
  const adding = useRef<HTMLInputElement>(null)
  const replacing = useRef<HTMLInputElement>(null)
  const isOral = mode === 'oral'

  // The place is bound when the handler is made during render. A replacement therefore still
  // carries the old asset's id after the handler has cleared `replaced`.
  const take = (place: ImportPlace) => (event: ChangeEvent<HTMLInputElement>) => {
    // The files must be copied into an array before the input is cleared, because clearing its
    // value also empties its file list.
    const files = [...(event.target.files ?? [])]
    // Browsers fire no change event when the same file is picked twice in a row. Clearing the
    // value lets a file that failed or was removed be picked again.
    event.target.value = ''
    // Closes the replace dialog as soon as something was picked, without waiting for the import.
    // An empty pick leaves it open.
    if (files.length > 0) setReplaced(undefined)
    void remix.importFiles(files, place)
  }
  // Shared by both inputs so that they accept the same files and lock together. They are kept out
  // of the tab order because the visible buttons open them.
  const chooser = { className: 'only-spoken', tabIndex: -1, accept: `image/*,${VIDEOS}`, disabled: locked }

  return (
    <section className="remix-part" aria-labelledby="remix-materials">
      <header>
        <h3 id="remix-materials">{isOral ? '辅助画面素材' : '画面素材'}</h3>
        <span className="quiet">{materials.length} 份</span>
      </header>
      <p className="small quiet">
        {isOral ? '按口播内容穿插画面，未覆盖处保留人物。' : '根据声音内容，为每句话选择合适画面。'}
      </p>
      {materials.length === 0 && <p className="remix-none quiet">添加视频或图片，为声音搭配画面</p>}
      <ul>
        {materials.map(asset => (
          <li key={asset.id} className="remix-medium">
            <button
              type="button"
              aria-label={`预览素材 ${asset.name}`}
              onClick={() => open({ kind: 'picture', asset })}
            >
              <RemixAssetThumbnail asset={asset} />
            </button>
            <div className="words">
              <p className="cut" title={asset.name}>
                {asset.name}
              </p>
              {isExpired(asset) ? (
                <small className="trouble">素材已过期，请重新添加</small>
              ) : (
                <small className="quiet">{lengthText(asset.duration)}</small>
              )}
            </div>
            <Button
              variant="ghost"
              size="sm"
              aria-label={`替换素材 ${asset.name}`}
              disabled={locked}
              onClick={() => setReplaced(asset)}
            >
              替换
            </Button>
            <Tool
              label={`移除 ${asset.name}`}
              disabled={locked}
              onClick={() => remix.update({ materials: materials.filter(({ id }) => id !== asset.id) })}
            >
              <X className="icon" />
            </Tool>
          </li>
        ))}
      </ul>
      {showsPeople(job, draft) && (
        <p className="small quiet">辅助素材包含人物，请核对是否为同一人；已排除口型不对应的说话画面。</p>
      )}
      <div className="remix-ways">
        <Button
          variant="outline"
          size="sm"
          busy={working === 'import'}
          disabled={locked && working !== 'import'}
          onClick={() => adding.current?.click()}
        >
          本地添加
        </Button>
        <Button variant="outline" size="sm" disabled={locked} onClick={() => open({ kind: 'library', from: 'pool' })}>
          从素材库选择
        </Button>
        <BrandImageFileInput {...chooser} ref={adding} multiple aria-label="添加画面素材" onChange={take('add')} />
      </div>

      <Dialog open={replaced !== undefined} onOpenChange={() => setReplaced(undefined)}>
        <DialogContent>
          <DialogHeader>
            <DialogTitle>替换素材</DialogTitle>
            <DialogDescription>{replaced?.name}</DialogDescription>
          </DialogHeader>
          <div className="remix-ways">
            <Button variant="outline" size="sm" onClick={() => replacing.current?.click()}>
              本地选择
            </Button>
            <BrandImageFileInput
              {...chooser}
              ref={replacing}
              aria-label="选择替换素材"
              onChange={take({ replaces: replaced?.id ?? '' })}
            />
          </div>
        </DialogContent>
      </Dialog>
    </section>
  )
}
