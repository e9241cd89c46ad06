/** What other pages show of a customer: who it is, what is known, and the widgets that change it. */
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
