/*
 * Answers with contacts for customer service and data of the partner programme, both from fixed
 * values. Each service role has one link, which is listed as a URL and also drawn as a QR picture,
 * so the two can't differ.
 */
import { outsideHosts } from '#common/product.ts'
import { codePicture } from '../core/code-picture.ts'
import { file, type Routes, refusal, route } from '../core/route.ts'

const roles = ['presales', 'aftersales']

const linkOf = (role: string) => `https://${outsideHosts.customerService}/kfid/kfc-${role}`

/** Contacts for sales and support. */
export const supportRoutes: Routes = () => [
  route({
    method: 'GET',
    path: '/v1/support/entries',
    open: true,
    handle: () => ({
      items: roles.map(role => ({ role, available: true, automated_available: false, url: linkOf(role) })),
      corp_id: 'ww-morvia-example',
      work_hours: '工作日 9:00–18:00',
    }),
  }),
  route({
    method: 'GET',
    path: '/v1/support/qr/<role>.png',
    open: true,
    handle({ params: { role } }) {
      // Checked before drawing, because `linkOf` would make a link out of any text.
      if (!roles.includes(role)) throw refusal(404, '客服入口不存在')
      return file('image/png', codePicture(linkOf(role)))
    },
  }),
  route({
    method: 'POST',
    path: '/v1/me/support/bind',
    handle({ user, body }) {
      if (!roles.includes(String(body.role))) throw refusal(422, '客服入口不存在')
      // Nothing is stored. The text shows the first eight characters of the user's id in capitals:
      // `3f9a02bc77` appears as `3F9A02BC`.
      return { text: `绑定账号 ${user.id.slice(0, 8).toUpperCase()}` }
    },
  }),
]

/** The partner programme: the account's role, and the public QR code to its pages. */
export const referralRoutes: Routes = () => [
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
