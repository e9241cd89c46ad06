/*
 * Defines the contract between the page and the main process as types, so apart from the
 * re-exported records nothing here runs. Requests return an `Answer` and the `on...` methods
 * register a listener for what the main process sends unasked. `BridgeCalls` in `methods.ts` takes
 * its signatures from this interface, so changing a parameter or result here also changes what the
 * compiler demands on both sides of the channel. Several methods belong together in sequences,
 * with a ticket, token or challenge from one call passed to a later one.
 */
import type { AccountSnapshot, SessionScope } from '../account.ts'
import type { CloudErrorEnvelope, CloudRequest } from '../cloud/exchange.ts'
import type * as Records from './records.ts'

export * from './records.ts'

/**
 * Returned at once by the `on...` methods, not through a promise. It takes no argument, so a
 * caller has to keep the function that its own registration returned.
 */
type Unsubscribe = () => void
/**
 * Even simple values such as the platform come as a promise, because the answer is made in another
 * process.
 */
type Answer<T> = Promise<T>

/**
 * Everything that the page can ask of the main process: one frozen object on the page's global. The message of a
 * rejected call has a prefix, which `withoutTransportPrefix` removes. Records typed `unknown` have their type in their
 * own subsystem.
 */
export interface DovrelDesktop {
  getSession(): Answer<AccountSnapshot>
  /**
   * The returned `challenge_id` goes back together with the same phone and the code the user
   * typed, either to `login` or to the `bind` action of `wechatLogin`.
   */
  sendSms(input: { phone: string }): Answer<{ challenge_id: string; expires_in: number; retry_after: number }>
  startScan(): Answer<{ qr_url: string; expires_at: number }>
  /**
   * `session` is optional, so test for its presence before using it, whatever the status says.
   */
  scanStatus(): Answer<{ status: string; session?: AccountSnapshot }>
  cancelScan(): Answer<void>
  login(input: { phone: string; challenge_id: string; code: string }): Answer<AccountSnapshot>
  /**
   * One method covers all steps of this login. The union on `action` makes the compiler demand
   * phone, challenge and code for `bind`, while the other three actions carry nothing else. The
   * answers share one shape, so each optional field has to be checked.
   */
  wechatLogin(
    input:
      | { action: 'start' | 'status' | 'cancel' }
      | { action: 'bind'; phone: string; challenge_id: string; code: string },
  ): Answer<{ status: string; expires_in?: number; image?: string; session?: AccountSnapshot }>
  testLoginAvailable(): Answer<boolean>
  testLogin(input: { phone: string }): Answer<AccountSnapshot>
  logout(): Answer<AccountSnapshot>

  /**
   * A union with `unknown` is simply `unknown` to the compiler. It won't remind a caller that an
   * error envelope can be the resolved value, so test for that before reading the result as data.
   */
  cloudRequest(request: CloudRequest): Answer<unknown | CloudErrorEnvelope>
  /** Resolves to the uploaded asset or, for a pair of videos, to its status. The page validates it. */
  cloudUpload(request: Records.UploadRequest): Answer<unknown | CloudErrorEnvelope>
  /**
   * The ticket stands for both files: pass it as `pairTicket` in an upload request, or give it to
   * `releaseAvatarPairFiles`. The bridge script has to turn `front` and `side` into paths, because
   * the channel takes `paths` and `expectedSession` in one object.
   */
  prepareAvatarPairFiles(front: unknown, side: unknown, expected: SessionScope): Answer<Records.AvatarPairTicket>
  releaseAvatarPairFiles(ticket: string): Answer<void>
  readAudio(input: { url: string }): Answer<{ bytes: Uint8Array; mime: string }>
  getSupportEntries(): Answer<Records.SupportEntries>
  openCustomerService(input: { url: string }): Answer<void>
  openPromotion(input: { url: string }): Answer<void>

  getPlatform(): Answer<string>
  getAppVersion(): Answer<string>
  minimize(): Answer<void>
  maximize(): Answer<void>
  close(): Answer<void>
  getSettings(): Answer<Records.DesktopSettings>
  saveSettings(settings: { downloadDirectory?: string | null }): Answer<void>
  chooseDirectory(): Answer<string | null>
  getDownloadDirectory(): Answer<string>
  openDownloadDirectory(): Answer<void>
  openFilePicker(options?: { multiple?: boolean; accept?: string[] }): Answer<string[]>
  /**
   * Cancelling is a resolved value, not a rejection. `path` exists only once `canceled` has been
   * tested to be false.
   */
  saveFile(input: {
    dataUrl: string
    suggestedName: string
    useSuggestedName?: boolean
    artifactId?: string
  }): Answer<Records.SaveOutcome>
  downloadArtifact(input: {
    url: string
    suggestedName: string
    artifactId?: string
    useSuggestedName?: boolean
    automatic?: boolean
  }): Answer<Records.SaveOutcome>
  openPath(path: string): Answer<void>
  /**
   * `automatic` has the literal type `false`, so the compiler refuses a page that asks for an
   * automatic save here. `downloadArtifact` accepts either value.
   */
  saveGeneratedArtifact(input: {
    ownerId: string
    artifactId: string
    kind: Records.GeneratedKind
    automatic: false
  }): Answer<{ path: string; alreadySaved: boolean }>
  /**
   * Match the records by their `id`: the type doesn't promise one record for each requested id,
   * nor the same order.
   */
  getSavedArtifacts(input: { ownerId: string; ids: string[] }): Answer<Records.SavedArtifact[]>

  getPreviewMedia(input: { ownerId: string; assetId: string }): Answer<{ url: string; cached: boolean }>
  getBrandImage(input: {
    ownerId: string
    assetId: string
    generation?: number
    data?: boolean
    full?: boolean
    localOnly?: boolean
  }): Answer<{ asset: unknown; url: string; cached: boolean; dataUrl?: string } | null>
  getTemplatePreview(input: {
    ownerId: string
    url: string
    generation?: number
    sha256?: string
    localOnly?: boolean
  }): Answer<{ url: string; cached: boolean } | null>
  getProjectMedia(input: { ownerId: string; ids: string[] }): Answer<Records.SavedArtifact[]>
  archiveProjectMedia(input: { ownerId: string; assetId: string; kind: Records.GeneratedKind }): Answer<{ url: string }>
  removeProjectMedia(input: { ownerId: string; projectId: string; ids: string[] }): Answer<{ removed: number }>
  /**
   * The two draft methods take separate arguments, but their channels take one object, such as `{
   * ownerId, state }`. That's why they aren't in the table of methods that pass arguments
   * unchanged.
   */
  readWorkflowDraft(ownerId: string): Answer<Records.WorkflowDraft | null>
  writeWorkflowDraft(ownerId: string, state: Records.WorkflowDraft): Answer<void>

  /**
   * Gives the state at the time of the call. `onUpdateState` reports a record of the same type, so
   * one handler can serve both.
   */
  getUpdateState(): Answer<Records.UpdateState>
  checkForUpdate(input?: { automatic?: boolean }): Answer<Records.UpdateState>
  installUpdate(): Answer<void>
  webResourceInfo(): Answer<Records.ResourceHandshake | null>
  webResourceReady(handshake: Records.ResourceHandshake): Answer<Records.ResourceHandshake | null>
  webResourceCheck(): Answer<unknown>
  webResourceState(): Answer<unknown>
  /** Takes the main process's pending notices for the user. Each is returned only once. */
  takeProgramNotices(): Answer<string[]>
  getDesktopRelayState(): Answer<Records.RelayState>

  showBusinessHelper(place: Records.ViewPlace): Answer<unknown>
  showMentorWorkspace(options: Records.ViewPlace & { sessionId?: string; prompt?: string }): Answer<unknown>
  hideBusinessHelper(): Answer<void>
  /**
   * Takes plain bounds without `opening`, which concerns only the moment when a view is shown.
   */
  resizeBusinessHelper(bounds: Records.Bounds): Answer<void>
  setBusinessHelperTooltip(input: { label: string; x: number; y: number } | null): Answer<void>
  /**
   * A `TourAction` carries a token as well, so a listener can compare it with the token passed
   * here.
   */
  setBusinessHelperTour(input: { token: string; active: boolean }): Answer<boolean>
  mentorAgent(input: unknown): Answer<unknown>
  copyMentorReply(text: string): Answer<void>
  readMyContext(): Answer<Records.MyContextDocument>
  /**
   * Like reading and adding, saving resolves to the whole document, so the page can replace its
   * copy instead of merging the change.
   */
  saveMyContextCategory(id: string, values: Record<string, string>): Answer<Records.MyContextDocument>
  addMyContextCategory(title: string): Answer<Records.MyContextDocument>
  poster(input: unknown): Answer<unknown>
  wechatGrowth(input: unknown): Answer<unknown>

  portraitCurrent(input: unknown): Answer<unknown>
  portraitReset(): Answer<void>
  portraitPrepare(input: unknown): Answer<unknown>
  portraitChoose(): Answer<unknown>
  portraitPreview(input: unknown): Answer<unknown>
  portraitClip(input: unknown): Answer<unknown>
  portraitActivity(): Answer<unknown>
  portraitRender(input: unknown): Answer<unknown>
  portraitStatus(id: string): Answer<unknown>
  portraitCancel(id: string): Answer<unknown>
  portraitSave(id: string): Answer<Records.SaveOutcome>
  /**
   * Has the same request and answer types as `cloudRequest` but a channel of its own, so the two
   * aren't interchangeable.
   */
  privateCustomerRequest(request: CloudRequest): Answer<unknown | CloudErrorEnvelope>
  openCustomerHomepage(input: unknown): Answer<void>
  openCustomerChannelEntry(input: unknown): Answer<void>
  downloadCustomerAttachment(input: unknown): Answer<Records.SaveOutcome>
  downloadCustomerExport(input: unknown): Answer<Records.SaveOutcome>
  downloadCustomerReport(input: unknown): Answer<Records.SaveOutcome>

  onSessionChanged(listener: (snapshot: AccountSnapshot) => void): Unsubscribe
  onUpdateState(listener: (state: Records.UpdateState) => void): Unsubscribe
  /** The listener saves the page's work before an update. If it fails, the update is cancelled. */
  onPrepareUpdate(listener: () => Promise<void> | void): Unsubscribe
  /** New notices can be taken. */
  onProgramNotice(listener: () => void): Unsubscribe
  onBusinessHelperFailure(listener: (message: string) => void): Unsubscribe
  onBusinessHelperTourAction(listener: (action: Records.TourAction) => void): Unsubscribe
  onOpenMyContext(listener: () => void): Unsubscribe
  onOpenCompanion(listener: (request: Records.CompanionRequest) => void): Unsubscribe
  /** The user was asked before the page would have closed with unsaved work, and stays. */
  onStay(listener: () => void): Unsubscribe
}

/** Development only: the origin of the local cloud that this run uses. */
export type DovrelDevelopment = { cloudApiBase: string; webSite: string }
