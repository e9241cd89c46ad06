/*
 * Edits one picture of a message and hands it back as the markup of an img element. A picture
 * comes from an existing id, an upload or an https address; saving first turns an address into an
 * asset with an id, then reads the asset and builds the markup. Whenever the id changes, an effect
 * fetches the picture for the preview and fills empty fields. If the outcome of an import is
 * unclear, the form stays frozen until a query by the same request key finds the asset.
 */
import { Link, Link2Off } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { bytesOfBase64 } from '#common/base64.ts'
import type { MaterialScope } from '#common/console/materials.ts'
import { messageOf } from '#common/failure.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, DialogFooter, Field, Input, Tab, TabList, TabPanel, Tabs } from '#ui/kit/parts/index.ts'
import { useShown } from '#ui/kit/use-shown.ts'
import { MaterialImageField } from '../shared/files/material-image-field.tsx'
import { UnsavedFile } from '../shared/files/unsaved-file.tsx'
import { customerRequest, isUnclear, newRequestKey } from '../shared/requests/request.ts'
import { isPictureSize } from '../shared/rich-text.ts'
import { dataUrlOf, readAsset } from './pictures.ts'

/**
 * Sizes are text as in the attributes; an empty one means that the message sets none.
 */
export type InitialPicture = { id: string; alt: string; width: string; height: string }

export type RichImageDialogProps = {
  initial: InitialPicture | null
  scope: MaterialScope
  disabled: boolean
  onBusy(busy: boolean): void
  onApply(markup: string): void
  onCancel(): void
}

/** The other side's length when the aspect ratio is kept. */
export const scaled = (size: string, factor: number): string => `${Math.max(1, Math.round(Number(size) * factor))}`

export function RichImageDialog({ initial, scope, disabled, onBusy, onApply, onCancel }: RichImageDialogProps) {
  const [tab, setTab] = useState<'general' | 'upload'>('general')
  // Empty as long as no asset is chosen; then the address counts as the source.
  const [id, setId] = useState(initial?.id ?? '')
  const [address, setAddress] = useState('')
  const [alt, setAlt] = useState(initial?.alt ?? '')
  const [width, setWidth] = useState(initial?.width ?? '')
  const [height, setHeight] = useState(initial?.height ?? '')
  const [held, setHeld] = useState(true)
  // Width divided by height; 1 until a picture has been read.
  const [ratio, setRatio] = useState(1)
  const [reading, setReading] = useState(false)
  const [saving, setSaving] = useState(false)
  const [unconfirmed, setUnconfirmed] = useState(false)
  /** A picture is chosen but not uploaded. */
  const [picked, setPicked] = useState(false)
  // The address being imported and its request key. Saving the same address again after a failure
  // reuses the key, and the query needs it to find the import.
  const order = useRef<{ url: string; key: string } | null>(null)
  // The current object URL. It is also shown in the address field, where typeAddress uses it to
  // tell a chosen picture from typed text.
  const preview = useRef('')
  const shown = useShown()
  useEffect(() => () => URL.revokeObjectURL(preview.current), [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: only another picture must be fetched
  useEffect(() => {
    if (!id) return
    let current = true
    setReading(true)
    readAsset(id)
      .then(asset => {
        // The id has changed or the form is gone, so a slow answer must not replace the newer
        // picture.
        if (!current) return
        // An object URL holds its bytes in memory until it is revoked, so the former one is
        // released before the next is made.
        URL.revokeObjectURL(preview.current)
        const bytes = bytesOfBase64(asset.content_base64)
        preview.current = URL.createObjectURL(new Blob([bytes], { type: asset.data?.mime }))
        setAddress(preview.current)
        const { width: wide = 0, height: high = 0 } = asset.data ?? {}
        const isInitial = id === initial?.id && initial.width && initial.height
        // Sizes from the message win over the picture's own, so a picture that was stretched on
        // purpose keeps its shape. If both own sizes are unknown, 0 / 0 is NaN and the ratio
        // becomes 1.
        setRatio(isInitial ? Number(initial.width) / Number(initial.height) : wide / high || 1)
        // Only empty fields are filled, so sizes from the message survive the first fetch.
        setWidth(now => now || `${wide || ''}`)
        setHeight(now => now || `${high || ''}`)
        setAlt(now => now || asset.name)
      })
      .catch(error => current && toast.error(messageOf(error)))
      .finally(() => current && setReading(false))
    return () => {
      current = false
    }
  }, [id])

  // An empty size is allowed; its attribute is then left out of the markup.
  const isSized = [width, height].every(size => size === '' || isPictureSize(size))
  const frozen = saving || unconfirmed
  const canSave =
    !disabled && !frozen && !picked && !reading && isSized && (id !== '' || address.startsWith('https://'))

  // Shared frame of saving and querying: it locks the form, reports failures as a toast and
  // unlocks at the end.
  async function work(run: () => Promise<void>) {
    setSaving(true)
    onBusy(true)
    try {
      await run()
    } catch (error) {
      toast.error(messageOf(error))
      // Only an import can leave something unconfirmed. With an id already chosen, saving creates
      // nothing and can simply be repeated.
      if (!id && order.current && isUnclear('standard', error)) setUnconfirmed(true)
    }
    // The form's own state is set only while it is shown, but the parent must always hear that the
    // work has ended, or it would stay busy.
    if (shown.current) setSaving(false)
    onBusy(false)
  }
  const save = () =>
    work(async () => {
      let chosen = id
      if (!chosen) {
        if (order.current?.url !== address) order.current = { url: address, key: newRequestKey() }
        const { url, key } = order.current
        const made = await customerRequest('POST', '/material-assets/from-url', { url, scope }, key)
        chosen = made.id
      }
      const asset = await readAsset(chosen)
      // After a close during the requests, nothing may be inserted into the message.
      if (!shown.current) return
      // An element in a separate inert document loads nothing, and outerHTML escapes quotes in the
      // description.
      const image = document.implementation.createHTMLDocument('').createElement('img')
      const attributes = { 'data-asset-id': chosen, alt, width, height, src: dataUrlOf(asset) }
      for (const [name, value] of Object.entries(attributes)) {
        // Empty sizes are skipped, but alt is written even when empty.
        if (value || name === 'alt') image.setAttribute(name, value)
      }
      onApply(image.outerHTML)
    })
  // Asks what became of the import. Success sets the id, which starts the preview, and unfreezes
  // the form for another save; a failure leaves it frozen, and the query can be repeated.
  const query = () =>
    work(async () => {
      const found = await customerRequest('GET', `/material-assets/uploads/${order.current?.key}`)
      setId(found.id)
      setUnconfirmed(false)
    })

  // Any text other than the preview's address means a new source, so the id and the old request
  // key are dropped.
  function typeAddress(text: string) {
    setAddress(text)
    if (text === preview.current) return
    setId('')
    order.current = null
  }
  // Builds one size field; factor turns its value into the other side's. At 300 by 200 the ratio
  // is 1.5, so typing width 600 gives 600 / 1.5 = 400 as height.
  const size = (
    label: string,
    value: string,
    set: (text: string) => void,
    other: (text: string) => void,
    factor: number,
  ) => (
    <Field label={label}>
      <Input
        maxLength={4}
        inputMode="numeric"
        disabled={frozen || reading}
        value={value}
        onChange={event => {
          set(event.target.value)
          // A value that isn't a valid size, such as an emptied field, leaves the other side as it
          // is.
          if (held && isPictureSize(event.target.value)) other(scaled(event.target.value, factor))
        }}
      />
    </Field>
  )

  return (
    <>
      <Tabs className="rich-image stack" value={tab} onValueChange={next => setTab(next as typeof tab)}>
        <TabList aria-label="图片">
          <Tab value="general" disabled={saving || picked}>
            一般
          </Tab>
          <Tab value="upload" disabled={saving}>
            上传
          </Tab>
        </TabList>
        <TabPanel value="general" className="stack">
          <Field label="地址">
            <Input
              maxLength={2048}
              disabled={frozen || reading}
              value={address}
              onChange={event => typeAddress(event.target.value)}
            />
          </Field>
          <Button variant="outline" size="sm" className="start" disabled={frozen} onClick={() => setTab('upload')}>
            浏览文件
          </Button>
          <Field label="替代描述">
            <Input maxLength={2000} disabled={frozen} value={alt} onChange={event => setAlt(event.target.value)} />
          </Field>
          <div className="beside picture-size">
            {size('宽度', width, setWidth, setHeight, 1 / ratio)}
            {size('高度', height, setHeight, setWidth, ratio)}
            <Button
              variant="ghost"
              size="icon"
              aria-label="保持比例"
              aria-pressed={held}
              disabled={frozen}
              onClick={() => setHeld(!held)}
            >
              {held ? <Link className="icon" /> : <Link2Off className="icon" />}
            </Button>
          </div>
          {reading && <p role="status">正在读取图片...</p>}
          {!isSized && (
            <p role="alert" className="trouble">
              尺寸须为1–9999的整数
            </p>
          )}
        </TabPanel>
        <TabPanel value="upload" className="stack">
          <p>拖放一张图像至此</p>
          <MaterialImageField
            id={id}
            scope={scope}
            disabled={disabled || frozen}
            uploadLabel="浏览图片"
            onBusy={busy => {
              // While this is set, the general tab and the cancel button are disabled, so the
              // picked file isn't lost by leaving.
              setPicked(busy)
              onBusy(busy)
            }}
            onChange={next => {
              // Cleared because the effect fills only empty fields; otherwise the new picture
              // would keep the sizes and description of the old one.
              setWidth('')
              setHeight('')
              setAlt('')
              setId(next)
              setTab('general')
            }}
          />
        </TabPanel>
      </Tabs>
      {unconfirmed && (
        <p className="beside" role="status">
          导入结果尚未确认。
          <Button variant="secondary" size="sm" disabled={saving} onClick={query}>
            查询原导入请求
          </Button>
        </p>
      )}
      <DialogFooter>
        {picked && <UnsavedFile />}
        <Button variant="outline" disabled={saving || picked} onClick={onCancel}>
          取消
        </Button>
        <Button disabled={!canSave} onClick={save}>
          {saving ? '保存中...' : '保存'}
        </Button>
      </DialogFooter>
    </>
  )
}
