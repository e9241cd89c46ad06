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
} as const
