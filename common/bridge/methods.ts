/*
 * Maps the page's methods to named channels and derives the type of each call from that mapping. A
 * method that passes its arguments on unchanged needs a signature in `DovrelDesktop` and a row in
 * `bridgeMethods`; `BridgeCalls` then joins the two by name. Calls whose arguments are reshaped,
 * or that the bridge script makes for itself, have handwritten signatures instead, and their names
 * in `bridgeChannels` must be kept equal to the keys there. Events run the other way, from the
 * main process to the page, and `BridgeCalls` doesn't describe their payloads.
 */
import type { SessionScope } from '../account.ts'
import type { DovrelDesktop } from './index.ts'
import type { AvatarPairTicket, WorkflowDraft } from './records.ts'

/**
 * The methods of `dovrelDesktop` that pass their arguments unchanged to one channel: name, channel, number of
 * arguments. The others are written out in the bridge script.
 */
export const bridgeMethods = {
  getSession: ['dovrel:auth-session', 0],
  sendSms: ['dovrel:auth-send-sms', 1],
  startScan: ['dovrel:auth-scan-start', 0],
  scanStatus: ['dovrel:auth-scan-status', 0],
  cancelScan: ['dovrel:auth-scan-cancel', 0],
  login: ['dovrel:auth-login', 1],
  wechatLogin: ['dovrel:auth-wechat', 1],
  testLoginAvailable: ['dovrel:auth-test-login-available', 0],
  testLogin: ['dovrel:auth-test-login', 1],
  logout: ['dovrel:auth-logout', 0],

  cloudRequest: ['dovrel:cloud-request', 1],
  cloudUpload: ['dovrel:cloud-upload', 1],
  releaseAvatarPairFiles: ['dovrel:avatar-pair-release', 1],
  readAudio: ['dovrel:read-audio', 1],
  getSupportEntries: ['dovrel:support-entries', 0],
  openCustomerService: ['dovrel:open-customer-service', 1],
  openPromotion: ['dovrel:open-promotion', 1],

  getPlatform: ['dovrel:platform', 0],
  getAppVersion: ['dovrel:version', 0],
  minimize: ['dovrel:minimize', 0],
  maximize: ['dovrel:maximize', 0],
  close: ['dovrel:close', 0],
  getSettings: ['dovrel:get-settings', 0],
  saveSettings: ['dovrel:save-settings', 1],
  chooseDirectory: ['dovrel:choose-directory', 0],
  getDownloadDirectory: ['dovrel:download-directory', 0],
  openDownloadDirectory: ['dovrel:open-download-directory', 0],
  openFilePicker: ['dovrel:open-file', 1],
  saveFile: ['dovrel:save-file', 1],
  downloadArtifact: ['dovrel:download', 1],
  openPath: ['dovrel:open-path', 1],
  saveGeneratedArtifact: ['dovrel:save-generated-artifact', 1],
  getSavedArtifacts: ['dovrel:saved-artifacts', 1],

  getPreviewMedia: ['dovrel:preview-media', 1],
  getBrandImage: ['dovrel:brand-image', 1],
  getTemplatePreview: ['dovrel:template-preview', 1],
  getProjectMedia: ['dovrel:project-media', 1],
  archiveProjectMedia: ['dovrel:archive-project-media', 1],
  removeProjectMedia: ['dovrel:remove-project-media', 1],

  getUpdateState: ['dovrel:update-state', 0],
  checkForUpdate: ['dovrel:update-check', 1],
  installUpdate: ['dovrel:update-install', 0],
  webResourceInfo: ['dovrel:web-resource-info', 0],
  webResourceReady: ['dovrel:web-resource-ready', 1],
  webResourceCheck: ['dovrel:web-resource-check', 0],
  webResourceState: ['dovrel:web-resource-state', 0],
  takeProgramNotices: ['dovrel:program-notices', 0],
  getDesktopRelayState: ['dovrel:desktop-relay-state', 0],

  showBusinessHelper: ['dovrel:business-helper-show', 1],
  showMentorWorkspace: ['dovrel:mentor-workspace-show', 1],
  hideBusinessHelper: ['dovrel:business-helper-hide', 0],
  resizeBusinessHelper: ['dovrel:business-helper-resize', 1],
  setBusinessHelperTooltip: ['dovrel:business-helper-tooltip', 1],
  setBusinessHelperTour: ['dovrel:business-helper-tour', 1],
  mentorAgent: ['dovrel:mentor-agent', 1],
  copyMentorReply: ['dovrel:mentor-copy', 1],
  readMyContext: ['dovrel:my-context-read', 0],
  saveMyContextCategory: ['dovrel:my-context-save', 2],
  addMyContextCategory: ['dovrel:my-context-add', 1],
  poster: ['dovrel:poster', 1],
  wechatGrowth: ['dovrel:wechat-growth', 1],

  portraitCurrent: ['dovrel:portrait-current', 1],
  portraitReset: ['dovrel:portrait-reset', 0],
  portraitPrepare: ['dovrel:portrait-prepare', 1],
  portraitChoose: ['dovrel:portrait-choose', 0],
  portraitPreview: ['dovrel:portrait-preview', 1],
  portraitClip: ['dovrel:portrait-clip', 1],
  portraitActivity: ['dovrel:portrait-activity', 0],
  portraitRender: ['dovrel:portrait-render', 1],
  portraitStatus: ['dovrel:portrait-status', 1],
  portraitCancel: ['dovrel:portrait-cancel', 1],
  portraitSave: ['dovrel:portrait-save', 1],
  privateCustomerRequest: ['dovrel:private-customer-request', 1],
  openCustomerHomepage: ['dovrel:private-customer-homepage', 1],
  openCustomerChannelEntry: ['dovrel:private-customer-channel-entry', 1],
  downloadCustomerAttachment: ['dovrel:private-customer-download', 1],
  downloadCustomerExport: ['dovrel:private-customer-export-download', 1],
  downloadCustomerReport: ['dovrel:private-customer-report-download', 1],
} as const satisfies Record<string, readonly [channel: `dovrel:${string}`, parameters: 0 | 1 | 2]>

/** Channels for the bridge script's own use. */
export const bridgeChannels = {
  avatarPairPrepare: 'dovrel:avatar-pair-prepare',
  workflowRead: 'dovrel:workflow-read',
  workflowWrite: 'dovrel:workflow-write',
  updateReady: 'dovrel:update-ready',
  updatePrepared: 'dovrel:update-prepared',
} as const

/**
 * Keeps the literal channel names, because the table is declared `as const`; with plain strings
 * the mapping below couldn't tell channels apart. For example, the row `saveMyContextCategory` has
 * the channel `dovrel:my-context-save`, so that key gets the method's type with its two
 * parameters, `id` and `values`. A row whose name isn't in `DovrelDesktop` fails to compile. The
 * argument count isn't compared with the signature, so change both together. Give each row its own
 * channel: two rows with the same one would merge into a union of both signatures.
 */
type Methods = typeof bridgeMethods

/**
 * The arguments and the result of each channel. The compiler checks both the bridge script and the main process against
 * them.
 */
export type BridgeCalls = { [Name in keyof Methods as Methods[Name][0]]: DovrelDesktop[Name] } & {
  'dovrel:avatar-pair-prepare'(input: { paths: string[]; expectedSession: SessionScope }): Promise<AvatarPairTicket>
  'dovrel:workflow-read'(input: { ownerId: string }): Promise<WorkflowDraft | null>
  'dovrel:workflow-write'(input: { ownerId: string; state: WorkflowDraft }): Promise<void>
  'dovrel:update-ready'(): Promise<void>
  'dovrel:update-prepared'(input: { id: string; error?: true }): Promise<void>
}
/**
 * The union of the channels from the table and the five handwritten ones, so a new row extends it
 * without an edit here. Names that serve only as events aren't part of it: `dovrel:auth-changed`
 * is refused where a `BridgeChannel` is expected. `dovrel:update-state` is accepted, because
 * `getUpdateState` has a request channel of the same name as the event. Renaming one of those two
 * therefore doesn't rename the other.
 */
export type BridgeChannel = keyof BridgeCalls

/** Events that the main process sends to the main window's page. */
export const bridgeEvents = {
  authChanged: 'dovrel:auth-changed',
  updateState: 'dovrel:update-state',
  updatePrepare: 'dovrel:update-prepare',
  relayState: 'dovrel:desktop-relay-state',
  helperFailure: 'dovrel:business-helper-failure',
  helperTourAction: 'dovrel:business-helper-tour-action',
  openMyContext: 'dovrel:my-context-open',
  programNotice: 'dovrel:program-notice',
  openCompanion: 'dovrel:companion-open',
  stay: 'dovrel:stay',
} as const
