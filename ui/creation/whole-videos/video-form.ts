import type { UploadKind } from '#common/bridge/records.ts'
import type { LibraryAsset } from '#common/creation/media.ts'
import type { CreationModel, ModelCatalog } from '#common/creation/models.ts'
import { type CreationMode, isCommerceMode } from '#common/creation/modes.ts'
import { createStore, whenState } from '#ui/kit/store.ts'
import { type CreationForm, creationFormDefaults } from '../model/form/form.ts'
import { patchFormMediaUrl, videoIntentOf } from '../model/form/intents.ts'
import { defaultModelOf, hasExtraPortrait, modelsForScene } from '../model/form/models.ts'
import { initialCreationForm, promptFingerprint, rebaseOmniPrompt, withLead } from '../model/form/prompts.ts'
import { validateCreation } from '../model/form/validation.ts'
import type { CreationGenerationNeeds, CreationState, VideoFormContext } from './form-context.ts'
import { createPromptWriting } from './prompts.ts'
import { createVideoOrder } from './video-order.ts'
import { watchMediaUrls } from './watch-media-urls.ts'

const MIB = 1024 ** 2

function checkUpload(kind: UploadKind, { size, type }: File) {
  const isPicture = kind === 'photo' || kind === 'reference_image'
  if (isPicture && size > 10 * MIB) throw new Error('参考图片不得超过10MB')
  if (isPicture && type !== 'image/jpeg' && type !== 'image/png') throw new Error('请选择 JPG 或 PNG 图片')
  if (size > 256 * MIB) throw new Error('素材不得超过256MB')
}

/** The models that a mode offers; empty until the catalogue is loaded. */
export const creationChoices = (catalog: ModelCatalog | null, mode: CreationMode): CreationModel[] =>
  catalog ? modelsForScene(catalog, mode) : []

/** The controller of the open project's video form, one for each mounted screen. */
export function createCreationGeneration(needs: CreationGenerationNeeds) {
  const { project, mode, catalog, workspace, cloud, api, notices } = needs

  const choices = () => creationChoices(catalog(), mode())
  function defaultModel() {
    const models = catalog()
    return models ? defaultModelOf(models, mode()) : undefined
  }

  const modelOf = ({ modelId }: CreationForm) => choices().find(({ id }) => id === modelId)
  const ledPrompt = (form: CreationForm) =>
    mode() === 'omni' ? withLead(form, modelOf(form)?.capabilities) : form.prompt

  const state = createStore<CreationState>({
    form: initialCreationForm(defaultModel(), mode(), project()?.draft.form),
    status: '',
    running: false,
    optimizing: false,
    candidate: String(project()?.draft.candidate ?? ''),
  })
  let scope = AbortSignal.abort()
  let holds = 0

  const context: VideoFormContext = {
    // Without an account once the screen is unmounted: `createSendOnce` then sends nothing more.
    needs: { ...needs, snapshot: () => (scope.aborted ? null : needs.snapshot()) },
    state,
    scope: () => scope,
    hold() {
      const held = scope
      // An unmounted screen would never release it.
      if (held.aborted) return () => {}
      let isHeld = true
      if (++holds === 1) workspace.setBusy(true)
      return () => {
        if (!isHeld || held.aborted) return
        isHeld = false
        if (--holds === 0) workspace.setBusy(false)
      }
    },
    readyModel(form, checkPrompt) {
      const model = modelOf(form)
      const [problem] = validateCreation(mode(), form, model, checkPrompt)
      if (problem) notices.error(problem)
      return problem ? undefined : model
    },
    update(patch) {
      const { form } = state.read()
      const next = { ...form, ...patch }
      const changes = (...names: (keyof CreationForm)[]) => names.some(name => next[name] !== form[name])
      if (mode() === 'omni' && changes('refs')) {
        const model = modelOf(form)
        const hasPerson = model !== undefined && hasExtraPortrait(form, model.capabilities)
        next.prompt = rebaseOmniPrompt(form, next.refs, hasPerson)
      }
      if (changes('video', 'videoPurpose', 'modelId')) next.prompt = ledPrompt(next)
      state.set({ form: next })
      workspace.patchDraft({ form: next }, project()?.id)
      return next
    },
  }
  const order = createVideoOrder(context)
  const prompts = createPromptWriting(context)

  return {
    state,
    update: context.update,
    generate: order.generate,
    queryOriginal: order.queryOriginal,
    ...prompts,

    /** Fills in what depends on the models once the catalogue is loaded. */
    takeModels() {
      const { form } = state.read()
      const model = defaultModel()
      if (!model) return
      if (form.modelId) {
        // The draft may come from a version that had another first paragraph for its settings.
        const prompt = ledPrompt(form)
        if (prompt !== form.prompt) state.set({ form: { ...form, prompt } })
        return
      }
      const { modelId, resolution, duration, ratio, audio } = creationFormDefaults(model)
      const next = { ...form, modelId, resolution, duration, ratio, audio }
      // A prompt that was written before the catalogue was loaded counts as written for the default model.
      if (!form.promptFrom || form.promptFrom === promptFingerprint(form)) next.promptFrom = promptFingerprint(next)
      state.set({ form: next })
    },

    /** Stores a picked file on this machine; it is uploaded with the order that uses it. */
    async upload(kind: UploadKind, file: File): Promise<LibraryAsset> {
      const account = needs.snapshot()
      if (!account?.user) throw new Error('请登录后上传素材')
      checkUpload(kind, file)
      const release = context.hold()
      try {
        return await api.upload(kind, file, { ownerId: account.user.id, generation: account.generation })
      } finally {
        release()
      }
    },

    /** Called after sleep or a lost network: resumes an order whose answer was lost. Never orders anything. */
    async wake(): Promise<void> {
      const signal = scope
      await whenState(state, ({ running }) => !running)
      const open = project()
      const intent = open && videoIntentOf(open)
      if (!intent || intent.terminal || signal.aborted) return
      await (intent.jobId ? order.open() : order.generate(true))
    },

    /** Called when the screen is mounted: resumes an open order. Returns a function that cleans up. */
    open(): () => void {
      const ending = new AbortController()
      scope = ending.signal
      const media = () => {
        const { refs, video, audioAsset } = state.read().form
        return [...refs, video, audioAsset].filter(item => item !== null)
      }
      const tell = (id: string, url: string) => state.set({ form: patchFormMediaUrl(state.read().form, id, url) })
      const stopWatching = watchMediaUrls(media, cloud.media, tell, isCommerceMode(mode()), needs.page)
      void order.open()
      return () => {
        ending.abort()
        stopWatching()
        if (holds > 0) workspace.setBusy(false)
        holds = 0
        state.set({ running: false, optimizing: false })
      }
    },
  }
}
