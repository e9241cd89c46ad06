import { EditorGuardProvider } from './shared/editors/editor-guard.tsx'
import { CustomerConsole } from './shell/customer-console.tsx'
import type { OtherPages } from './shell/pages.tsx'

export { fetchFirstPage } from './shell/customer-console.tsx'

/** The route "AI客服". */
export const CustomerConsolePage = ({ others }: { others: OtherPages }) => (
  <EditorGuardProvider>
    <CustomerConsole others={others} />
  </EditorGuardProvider>
)
