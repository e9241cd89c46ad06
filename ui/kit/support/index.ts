import { lazy } from 'react'

/** Its code comes when somebody asks for help. */
export const CustomerServiceDialog = lazy(async () => ({
  default: (await import('./customer-service-dialog.tsx')).CustomerServiceDialog,
}))
