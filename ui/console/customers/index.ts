/** What other pages show of customers: identity, known facts, the widgets that change them, and their fields. */
export { CustomerBlockButton } from './editing/customer-block-button.tsx'
export { CustomerFieldEditor } from './editing/customer-field-editor.tsx'
export { CustomerTagEditor } from './editing/customer-tag-editor.tsx'
export { useCustomerResources } from './list/columns.tsx'
export {
  CopyCustomerIdButton,
  CustomerIdentity,
  CustomerImpression,
  CustomerListIdentity,
  CustomerVisitInfo,
  DouyinVirtualNumbers,
  XiaohongshuProfileCard,
} from './profile/panels.tsx'
