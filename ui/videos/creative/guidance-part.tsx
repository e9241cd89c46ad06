import { ChevronDown } from 'lucide-react'
import { useState } from 'react'
import type { CreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { PlatformPortraitPicker } from '../persons/index.ts'
import { CreativeFrameSlot } from './frame-slot.tsx'

type GuidancePartProps = Pick<CreationGeneration, 'form' | 'readForm' | 'update' | 'upload' | 'model'> & {
  disabled: boolean
}

/** The pictures that lead the video: its frames, or a person of the platform. They exclude each other. */
export function GuidancePart({ form, readForm, update, upload, model, disabled }: GuidancePartProps) {
  const [open, setOpen] = useState(form.refs.length > 0)
  const slot = { form, readForm, update, upload: (file: File) => upload('reference_image', file) }
  const choosePerson = (platformPortraitId: string) => {
    const others = readForm().refs.filter(({ role }) => !role.includes('frame'))
    update(platformPortraitId ? { platformPortraitId, refs: others } : { platformPortraitId })
  }
  return (
    <section className="form-part guidance">
      {model?.capabilities.adapter === 'seedance' && (
        <>
          <PlatformPortraitPicker
            value={form.platformPortraitId ?? ''}
            reference={form.refs.length + 1}
            disabled={disabled}
            onChange={choosePerson}
          />
          <p className="small quiet">平台人物用于出镜身份参考；选择后替换当前首尾帧引导。</p>
        </>
      )}
      <button type="button" className="disclosure" aria-expanded={open} onClick={() => setOpen(!open)}>
        <b>图片引导</b>
        <span className="small quiet">可选 · 首帧 / 首尾帧</span>
        <ChevronDown className="icon push" />
      </button>
      {open && (
        <>
          <CreativeFrameSlot {...slot} frame="first_frame" />
          <CreativeFrameSlot {...slot} frame="last_frame" supported={model?.capabilities.lastFrame ?? false} />
        </>
      )}
    </section>
  )
}
