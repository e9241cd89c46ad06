/*
 * Collects the inputs of a commerce video: pictures, person, model and brief. The form belongs to
 * the editor that is passed in; uploads and the prefilled store details end in its `update`,
 * mostly after a fresh `readForm`, because they finish later than the render that began them. An
 * order, a plan or an upload holds the controls, and the first issue blocks the next step. What
 * was typed and whether details were read is kept in the project's draft.
 */
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import type { CreationMode } from '#common/creation/modes.ts'
import type { Material } from '#ui/creation/model/form/form.ts'
import { subjectRole } from '#ui/creation/model/form/models.ts'
import type { CreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { useCreationWorkspace, useWorkspaceStore } from '#ui/creation/workspace/creation-workspace.tsx'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { Button, StepFooter } from '#ui/kit/parts/index.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'
import type { CommerceDirector } from '../director/use-commerce-director.ts'
import { faceWarning, type PortraitPhoto } from '../persons/index.ts'
import { ReasonLink } from '../pieces/order-footer.tsx'
import { addSubjects, type BriefField, remainingReferenceSlots, subjectsOf, toMaterial } from './rules.ts'
import { BriefPart, ModelPart, PersonPart, type PersonSearch, PictureDialog, SubjectPictures } from './setup-parts.tsx'
import { businessProfileFromContext, detailsToFill } from './store-details.ts'

type CommerceSetupProps = {
  editor: CreationGeneration
  director: CommerceDirector
  /** What is missing for a plan. */
  issues: readonly string[]
  locked: boolean
  /**
   * The section stays mounted while hidden, but no store details are read then.
   */
  hidden: boolean
  onNext(): void
}

/** The inputs of a product or store video. */
export function CommerceSetup({ editor, director, issues, locked, hidden, onNext }: CommerceSetupProps) {
  const { active, mode, patchDraft } = useCreationWorkspace()
  const { form, model, choices, running, pending, update, readForm } = editor
  const [search, setSearch] = useState<PersonSearch>(null)
  const [preview, setPreview] = useState<PortraitPhoto | null>(null)
  // An uploaded photo of a person goes to the person search first and isn't put into the form
  // here.
  const { uploading, upload } = usePictureUpload(editor, mode, photo => setSearch({ among: 'own', photo }))
  const isStore = mode === 'store_visit'
  const isShowcase = mode === 'product_showcase'
  const isHeld = locked || uploading
  // Either an unconfirmed draft or a script stored in the form counts as a plan and stops the
  // prefilling beneath it.
  const isPlanned = director.draft !== null || Boolean(form.commerce.director)
  const details = useStoreDetails(editor, isStore && !hidden && !isHeld && !isPlanned)
  // The first issue serves as the reason and the button's title; with no issues it is undefined
  // and doesn't block the button.
  const [missing] = issues

  function type(field: BriefField, text: string) {
    // Noted in the draft once per field, so that a field the user has emptied can still be told
    // from one never filled in.
    const touched = touchedFields(active?.draft)
    if (!touched.includes(field)) patchDraft({ commerceContextTouched: [...touched, field] }, active?.id)
    update({ commerce: { ...readForm().commerce, [field]: text } })
  }
  // Its place follows its number: a showcase has the model as 02 and then this as 03; otherwise
  // this is 02 and the model 04, with the person part between them.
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
    <section className="sheet footed fills-window commerce-setup" aria-label="视频创作设置" hidden={hidden}>
      {/* Focusable while its controls are disabled, so that it can be scrolled by keyboard. */}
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
          <div className="form-parts commerce-choices">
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

/** Why nothing can be changed now, with a link to what is running. */
function reasonOf({ pending, status }: CreationGeneration, { planning }: CommerceDirector): ReactNode {
  // A pending order goes before a running plan. Without either, the footer falls back to the first
  // issue, unless an upload is running.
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

/** Tells whether the store's details were prefilled from "我的资料". */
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
  // `known` comes from the draft, so this text also appears after a remount, when `reading` starts
  // at 'none' again.
  if (reading === 'filled' || known) return '已读取我的资料，空缺信息可继续补充，内容可自由修改。'
  return '门店与服务信息可自由补充，本次填写优先。'
}

/** Uploads pictures one after another, until unmount. `onPerson` gets the photo of a person. */
function usePictureUpload(editor: CreationGeneration, mode: CreationMode, onPerson: (photo: Material) => void) {
  const [uploading, setUploading] = useState(false)
  const isOpen = useRef(false)
  useEffect(() => {
    // Set here and not just as the initial value, because React's strict mode runs the cleanup and
    // then the effect once more in development.
    isOpen.current = true
    return () => {
      isOpen.current = false
    }
  }, [])

  async function upload(files: readonly File[], role = subjectRole(mode)) {
    // A second call during an upload is dropped, not queued.
    if (uploading || files.length === 0) return
    const taken: Material[] = []
    setUploading(true)
    try {
      for (const file of files) {
        const asset = await editor.upload(role === 'person' ? 'photo' : 'reference_image', file)
        // After an unmount the remaining files aren't sent, and neither state nor form is touched.
        if (!isOpen.current) return
        taken.push(toMaterial(asset, role))
      }
    } catch (error) {
      if (!isOpen.current) return
      // A failure ends the loop but keeps what was uploaded before it: if the second of three
      // files fails, the first is still added and the third isn't tried.
      toastFailure(error)
    }
    setUploading(false)
    const [first] = taken
    if (!first) return
    // Of several photos for a person, just the first is passed on; subject pictures are added
    // together to the form as it is now.
    if (role === 'person') onPerson(first)
    else editor.update(addSubjects(editor.readForm(), taken))
  }
  return { uploading, upload }
}

type Reading = 'none' | 'reading' | 'filled' | 'empty' | 'error'

/**
 * The draft is untyped, so anything but an array counts as no touched fields.
 */
const touchedFields = (draft: Record<string, unknown> = {}): string[] =>
  Array.isArray(draft.commerceContextTouched) ? draft.commerceContextTouched.map(String) : []

/**
 * Prefills a store's details from "我的资料", once for each account that sees the project. `open`: the details can be
 * changed now, and no plan is based on them yet.
 */
function useStoreDetails(editor: CreationGeneration, open: boolean) {
  const session = useSession()
  const { store, operations } = useWorkspaceStore()
  const [reading, setReading] = useState<Reading>('none')
  const [attempt, setAttempt] = useState(0)
  // The key of the last read that succeeded. A failed read leaves it alone, so it doesn't count as
  // done.
  const done = useRef('')
  const { useMyContext } = editor.form.commerce
  const isWanted = open && useMyContext && session.user !== null
  // Another account or another attempt gives a new key and thereby a new read: `readAgain` turns
  // an ending of `:0` into `:1`.
  const key = `${accountKey(session)}:${attempt}`

  // An effect event sees the latest editor and key without being a dependency, so typing in the
  // form doesn't restart the read.
  const fill = useEffectEvent((profile: ReturnType<typeof businessProfileFromContext>) => {
    const { active } = store.read()
    const { commerce } = editor.readForm()
    const details = detailsToFill(profile, commerce, touchedFields(active?.draft))
    const isFilled = Object.keys(details).length > 0
    done.current = key
    // Set even if the profile had nothing to add, since the flag says that it was read, not that
    // fields were filled.
    operations.patchDraft({ commerceContextPrefilled: true }, active?.id)
    if (isFilled) editor.update({ commerce: { ...commerce, ...details } })
    setReading(isFilled ? 'filled' : 'empty')
  })

  useEffect(() => {
    // Forgotten when the user switches the profile off, so that switching it on again reads it
    // anew.
    if (!useMyContext) done.current = ''
    if (!isWanted || done.current === key) return
    // Cleared by the cleanup, so a late answer for an earlier key, or one that arrives while the
    // form is held, is ignored.
    let isStill = true
    setReading('reading')
    getDesktopBridge()
      .readMyContext()
      .then(
        document => isStill && fill(businessProfileFromContext(document)),
        () => isStill && setReading('error'),
      )
    return () => {
      isStill = false
      // An interrupted read goes back to 'none' so that the hint doesn't claim it is still
      // running; a finished result stays. If an upload interrupts it, the read starts over
      // afterwards, because `done` was never set.
      setReading(now => (now === 'reading' ? 'none' : now))
    }
  }, [useMyContext, isWanted, key])

  return { reading, readAgain: () => setAttempt(count => count + 1) }
}
