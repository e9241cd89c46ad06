import { type ReactNode, useState } from 'react'
import type { CreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { useCreationWorkspace } from '#ui/creation/workspace/creation-workspace.tsx'
import { Button, StepFooter } from '#ui/kit/parts/index.ts'
import type { CommerceDirector } from '../director/use-commerce-director.ts'
import { faceWarning, type PortraitPhoto } from '../persons/index.ts'
import { ReasonLink } from '../pieces/reason-link.tsx'
import { type BriefField, remainingReferenceSlots, subjectsOf } from './rules.ts'
import { BriefPart } from './setup/brief-part.tsx'
import { ModelPart } from './setup/model-part.tsx'
import { PersonPart, type PersonSearch } from './setup/person-part.tsx'
import { PictureDialog } from './setup/picture-dialog.tsx'
import { SubjectPictures } from './setup/subject-pictures.tsx'
import { usePictureUpload } from './use-picture-upload.ts'
import { touchedFields, useStoreDetails } from './use-store-details.ts'

type CommerceSetupProps = {
  editor: CreationGeneration
  director: CommerceDirector
  /** What is missing for a plan. */
  issues: readonly string[]
  locked: boolean
  hidden: boolean
  onNext(): void
}

/** What a product or store video is made from. */
export function CommerceSetup({ editor, director, issues, locked, hidden, onNext }: CommerceSetupProps) {
  const { active, mode, patchDraft } = useCreationWorkspace()
  const { form, model, choices, running, pending, update, readForm } = editor
  const [search, setSearch] = useState<PersonSearch>(null)
  const [preview, setPreview] = useState<PortraitPhoto | null>(null)
  const { uploading, upload } = usePictureUpload(editor, mode, photo => setSearch({ among: 'own', photo }))
  const isStore = mode === 'store_visit'
  const isShowcase = mode === 'product_showcase'
  const isHeld = locked || uploading
  const isPlanned = director.draft !== null || Boolean(form.commerce.director)
  const details = useStoreDetails(editor, isStore && !hidden && !isHeld && !isPlanned)
  const [missing] = issues

  function type(field: BriefField, text: string) {
    const touched = touchedFields(active?.draft)
    if (!touched.includes(field)) patchDraft({ commerceContextTouched: [...touched, field] }, active?.id)
    update({ commerce: { ...readForm().commerce, [field]: text } })
  }
  const brief = (
    <BriefPart
      number={isShowcase ? '03' : '02'}
      isStore={isStore}
      brief={form.commerce}
      hint={isStore && form.commerce.useMyContext && <DetailsHint {...details} known={wasRead(active?.draft)} />}
      onUseMyContext={useMyContext => update({ commerce: { ...readForm().commerce, useMyContext } })}
      onType={type}
    />
  )

  return (
    <section className="sheet commerce-setup" aria-label="视频创作设置" hidden={hidden}>
      {/* While nothing in it can be used, the keyboard scrolls the whole. */}
      <div className="commerce-scroller" tabIndex={isHeld ? 0 : undefined}>
        <fieldset className="commerce-parts" disabled={isHeld}>
          <SubjectPictures
            isStore={isStore}
            uploading={uploading}
            pictures={subjectsOf(form, mode)}
            disabled={isHeld}
            warning={faceWarning(mode, model?.capabilities)}
            slots={remainingReferenceSlots(form, model?.capabilities.imageLimit)}
            onFiles={files => void upload(files)}
            onRemove={id => update({ refs: readForm().refs.filter(picture => picture.id !== id) })}
            onPreview={setPreview}
          />
          {!isShowcase && brief}
          <div className="commerce-choices">
            {!isShowcase && (
              <PersonPart
                editor={editor}
                disabled={isHeld}
                search={search}
                onSearch={setSearch}
                onFiles={files => void upload(files, 'person')}
                onPreview={setPreview}
              />
            )}
            <ModelPart
              number={isShowcase ? '02' : '04'}
              form={form}
              model={model}
              choices={choices}
              update={update}
              disabled={isHeld}
            />
          </div>
          {isShowcase && brief}
        </fieldset>
      </div>
      <StepFooter reason={reasonOf(editor, director) ?? (!uploading && missing)}>
        <Button
          size="lg"
          busy={running || uploading}
          disabled={isHeld || missing !== undefined}
          title={missing}
          onClick={onNext}
        >
          {pending ? '生成处理中…' : uploading ? '正在上传…' : '下一步：AI导演'}
        </Button>
      </StepFooter>
      <PictureDialog picture={preview} onClose={() => setPreview(null)} />
    </section>
  )
}

const wasRead = (draft: Record<string, unknown> = {}) => draft.commerceContextPrefilled === true

/** Why nothing can be changed now, with the way to what is going on. */
function reasonOf({ pending, status }: CreationGeneration, { planning }: CommerceDirector): ReactNode {
  if (pending)
    return (
      <>
        {status} <ReasonLink to="/creation-result">前往生成预览</ReasonLink>
      </>
    )
  if (!planning) return undefined
  return (
    <>
      正在策划脚本 <ReasonLink to="/commerce-director">查看进度</ReasonLink>
    </>
  )
}

type DetailsHintProps = ReturnType<typeof useStoreDetails> & { known: boolean }

/** What became of reading the store's details from "我的资料". */
function DetailsHint({ reading, readAgain, known }: DetailsHintProps) {
  if (reading === 'reading') return '正在从我的资料预填…'
  if (reading === 'error')
    return (
      <>
        我的资料暂时未读到，可直接填写。
        <Button variant="link" size="sm" onClick={readAgain}>
          重新读取
        </Button>
      </>
    )
  if (reading === 'filled' || known) return '已读取我的资料，空缺信息可继续补充，内容可自由修改。'
  return '门店与服务信息可自由补充，本次填写优先。'
}
