import { codePicture } from '../core/code-picture.ts'
import { type Family, file, route } from '../core/route.ts'

/** The partner programme: what the account is in it, and the way to its pages, which the web site shows to anybody. */
export const referralRoutes: Family = () => [
  route({
    method: 'GET',
    path: '/v1/me/referrals/summary',
    handle: ({ user }) => ({ profile: { user_id: user.id, name: '小满面包房', role_label: '推广伙伴' } }),
  }),
  route({
    method: 'GET',
    path: '/v1/public/sales/partners/entry-qr',
    open: true,
    handle: () => file('image/png', codePicture('partners')),
  }),
]
