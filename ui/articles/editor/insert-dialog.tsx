/*
 * Renders the modal in which the user enters a link or a picture, and hands the result to `insert`
 * with the caret range that was saved when it opened. A typed address and a picked file end up in
 * the same `address` state, so both take the same path through `put`. `insert` checks the address
 * and may wait for an import, during which the user can close the modal. A failure is told in a
 * toast and leaves the modal open with its input.
 */
import { useState } from 'react'
import { PicturePicker } from '#ui/creation/pieces/index.ts'
import { Button, Field, Input } from '#ui/kit/parts/index.ts'
import { useShown } from '#ui/kit/use-shown.ts'
import { GrowthModal } from '../pieces/growth-modal.tsx'
import type { EditorControls } from './article-editor.ts'
import { tellFailure } from './failure.ts'
import { type Insertion, insert, removeLink } from './insertion.ts'
import { pictureTypes, readPicture, wrongKind } from './pictures.ts'

type InsertDialogProps = { controls: EditorControls; insertion: Insertion; onClose(): void }

/** Asks for a link or a picture and inserts it at the former caret position. */
export function InsertDialog({ controls, insertion, onClose }: InsertDialogProps) {
  const image = insertion.kind === 'image'
  const [address, setAddress] = useState(insertion.address)
  const [text, setText] = useState(insertion.text)
  const [inserting, setInserting] = useState(false)
  const shown = useShown()
  // A picked file is held as a data URL, which this prefix tells from a typed address. The address
  // field then stays empty, and typing in it replaces the picture.
  const picked = address.startsWith('data:')

  async function put() {
    // Enter submits the form without going through the button in the footer, so its busy and
    // disabled states have to be checked here again.
    if (inserting || !address) return
    setInserting(true)
    try {
      // Passed as a function because `insert` asks only after its wait: a value read now would
      // miss a closing in between.
      await insert(controls, insertion, { address, text }, () => shown.current)
      if (shown.current) onClose()
    } catch (error) {
      if (shown.current) tellFailure(error)
    } finally {
      setInserting(false)
    }
  }
  // Takes the first file only. A file over the size limit is rejected before `setAddress`, so the
  // former address stays.
  const choose = (files: File[]) => files[0] && readPicture(files[0]).then(setAddress).catch(tellFailure)

  return (
    <GrowthModal
      title={image ? '插入图片' : '插入链接'}
      holdsWork={picked && address !== insertion.address}
      onClose={onClose}
      footer={
        <>
          {insertion.editing && (
            <Button
              variant="ghost"
              onClick={() => {
                removeLink(controls, insertion)
                onClose()
              }}
            >
              移除链接
            </Button>
          )}
          <Button variant="outline" onClick={onClose}>
            取消
          </Button>
          <Button busy={inserting} disabled={!address} onClick={put}>
            {inserting ? '正在插入…' : '插入'}
          </Button>
        </>
      }
    >
      <form
        className="stack"
        onSubmit={event => {
          event.preventDefault()
          void put()
        }}
      >
        {!image && (
          <Field label="链接文字">
            <Input
              autoFocus
              placeholder="显示的链接文字"
              value={text}
              onChange={event => setText(event.target.value)}
            />
          </Field>
        )}
        <Field label={image ? '图片地址' : '链接地址'}>
          <Input
            autoFocus={image}
            inputMode="url"
            placeholder="https://"
            value={picked ? '' : address}
            onChange={event => setAddress(event.target.value.trim())}
          />
        </Field>
        {image && (
          <>
            <PicturePicker
              name="选择图片"
              label={picked ? '换一张图片' : '选择图片'}
              hint="PNG、JPEG 或 WebP，2MB 以内"
              accept={pictureTypes.join()}
              wrongKind={wrongKind}
              picture={picked && <img className="picked-picture" src={address} alt="待插入图片" />}
              onFiles={choose}
            />
            <Field label="图片描述（可选）">
              <Input
                maxLength={200}
                placeholder="图片描述文字"
                value={text}
                onChange={event => setText(event.target.value)}
              />
            </Field>
          </>
        )}
        <button type="submit" hidden />
      </form>
    </GrowthModal>
  )
}
