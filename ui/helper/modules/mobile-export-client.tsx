/*
 * Puts the controls for saving to the phone into slots of the right sidebar: a tab's menu, a
 * document's actions and the place of a document without a preview. Web views that can't parse the
 * files' URLs also get a plain panel instead of the preview. All controls share one phone port.
 */
import { documentPreviewKey, type PageContext } from '../chat/contract.ts'
import { phoneExport } from '../chat/files/phone-export.ts'
import { addStyles } from './add-styles.ts'
import styles from './mobile-export/export.css?inline'
import { fileFromAddress, fileResourceUrlsSupported } from './mobile-export/files.ts'
import { LegacyFileDocument, SaveDocument, SaveFile } from './mobile-export/save-file.tsx'

export { fileFromAddress, filenameOf, fileResourceUrlsSupported, mimeOf } from './mobile-export/files.ts'
export { exportBytes } from './mobile-export/transfer.ts'

const id = 'morvia-mobile-save'

/** Adds buttons that save files to the phone. Does nothing outside the phone's app. */
export function install(ctx: PageContext): void {
  const phone = phoneExport()
  if (!phone) return
  addStyles(ctx, styles)
  ctx.inject(['slots', 'remote'], scope => {
    const { register } = scope.use('slots')
    if (!fileResourceUrlsSupported())
      register({ name: 'sidebar.right.pane.tab', key: documentPreviewKey, priority: -100 }, props => (
        <LegacyFileDocument {...props} phone={phone} />
      ))
    // A tab that shows no conversation file gives null here, and the item then renders nothing.
    register({ name: 'sidebar.right.tab.menu.item', id, order: 100 }, ({ tab, close }) => (
      <SaveFile phone={phone} file={fileFromAddress(tab.contentId)} form="menu" close={close} />
    ))
    for (const name of ['sidebar.right.tab.document.actions', 'sidebar.right.tab.document.unpreviewable'] as const)
      register({ name, id, order: -100 }, props => <SaveDocument {...props} phone={phone} />)
  })
}
