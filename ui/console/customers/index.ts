/** What other pages show of a customer: identity, known facts, and the widgets that change them. */
export { CustomerBlockButton } from './editing/customer-block-button.tsx'
export { CustomerFieldEditor } from './editing/customer-field-editor.tsx'
export { CustomerTagEditor } from './editing/customer-tag-editor.tsx'
export {
  CopyCustomerIdButton,
  CustomerIdentity,
  CustomerImpression,
  CustomerListIdentity,
  CustomerVisitInfo,
  DouyinVirtualNumbers,
  XiaohongshuProfileCard,
} from './profile/panels.tsx'
