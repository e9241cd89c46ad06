import { outsideHosts } from '#common/product.ts'
import { type Family, refusal, route } from '../core/route.ts'

const FETCHED = 'reference_video'

/** Videos that the cloud fetches from behind a share link. Each is a job, so that it can be held and fail. */
export const referenceVideoRoutes: Family = ({ jobs, assets }) => {
  jobs.kind(FETCHED, {
    stages: [{ stage: 'fetching', label: '正在获取视频', ms: 2000 }],
    finish({ owner, request }) {
      const { hostname } = new URL(String(request.url))
      const name = hostname === outsideHosts.wechatChannels ? '视频号作品.mp4' : '抖音作品.mp4'
      const asset = assets.fromSample('talk.mp4', { owner, listed: true, kind: 'reference_video', name })
      return { artifact_id: asset.id }
    },
  })

  return [
    route({
      method: 'POST',
      path: '/v1/reference-video/from-link',
      async handle({ user, body: { url } }) {
        const begun = jobs.create({ owner: user.id, kind: FETCHED, key: null, request: { url }, paid: false })
        const { end } = await jobs.whenEnded(begun)
        if (!end?.result) throw refusal(502, '视频暂时无法获取，请稍后重试')
        return assets.get(user.id, String(end.result.artifact_id))
      },
    }),
  ]
}
