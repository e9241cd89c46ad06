/*
 * Declares the route tree that the router is created with, and ties each path to a lazily loaded
 * screen. Where a screen needs props, `screen` computes them from the URL or the session at render
 * time; `ofMode` wraps screens that work only on projects of certain modes. Both pass `preload`
 * on, so the router can still fetch the code of a wrapped screen early. Search parameters go
 * through the checks of `route-checks.ts` before a screen reads them.
 */
import { createRoute, lazyRouteComponent, redirect } from '@tanstack/react-router'
import { posterPlaceOf } from '#common/posters/places.ts'
import type { GrowthPlace } from '#ui/articles/wechat-growth-page.tsx'
import { useSession } from '#ui/kit/session/session-context.ts'
import type { ContextTarget } from './context/editor.ts'
import { rootRoute } from './root/root-route.tsx'
import { companionSearch, growthSearch, industrySearch, myContextSearch } from './root/route-checks.ts'
import { HomeScreen, ofMode, screen } from './root/screens.tsx'

/** All routes. A screen's code is loaded when the user is about to open it. */

const child = { getParentRoute: () => rootRoute }

/**
 * Builds the `head` option to spread into a route. Without a description only the title is set,
 * and the sharing tags are left out. `sharedTitle` is for `og:title` alone and falls back to the
 * title. The root route renders these tags only outside the program's window.
 */
const titled = (title: string, description?: string, sharedTitle = title) => ({
  head: () => ({
    meta: [
      { title },
      ...(description
        ? [
            { name: 'description', content: description },
            { property: 'og:title', content: sharedTitle },
            { property: 'og:description', content: description },
            { property: 'og:type', content: 'website' },
            { name: 'twitter:card', content: 'summary' },
          ]
        : []),
    ],
  }),
})

/**
 * The two scenes share one page and differ only in this prop. Each call makes a component of its
 * own, so going from one route to the other mounts the page anew.
 */
const commerce = (scene: 'product' | 'store') =>
  screen(
    lazyRouteComponent(() => import('#ui/videos/product/commerce-page.tsx'), 'CommercePage'),
    () => ({ scene }),
  )

const IndexRoute = createRoute({
  ...child,
  ...titled('Morvia AI — 桌面内容创作工作台', 'Morvia AI七阶段内容创作工作台。', 'Morvia AI'),
  path: '/',
  component: HomeScreen,
})

const AccountRoute = createRoute({
  ...child,
  path: '/account',
  component: lazyRouteComponent(() => import('./account/account-page.tsx'), 'AccountPage'),
})

/**
 * Held in a constant because two routes, `/ai-customer` and `/private-conversion`, use the same
 * component. Loading its module also starts the console's first fetch.
 */
const ConsoleScreen = lazyRouteComponent(() => import('./root/console-screen.tsx'), 'ConsoleScreen')

const AiCustomerRoute = createRoute({
  ...child,
  path: '/ai-customer',
  component: ConsoleScreen,
})

const AvatarRoute = createRoute({
  ...child,
  ...titled('数字人 — Morvia AI', '选择与管理数字人形象。'),
  path: '/avatar',
  component: lazyRouteComponent(() => import('#ui/avatar/person/avatar-page.tsx'), 'AvatarPage'),
})

/**
 * `screen` takes `key` out of the props: the view receives only `mode`, and another mode remounts
 * it.
 */
const agentView = (mode: 'helper' | 'mentor') =>
  screen(
    lazyRouteComponent(() => import('#ui/helper/agent-workspace-view.tsx'), 'AgentWorkspaceView'),
    () => ({ mode, key: mode }),
  )

const BusinessHelperRoute = createRoute({
  ...child,
  ...titled('生意帮手 — Morvia AI'),
  path: '/business-helper',
  component: agentView('helper'),
})

const CommerceDirectorRoute = createRoute({
  ...child,
  path: '/commerce-director',
  component: lazyRouteComponent(() => import('#ui/videos/product/commerce-page.tsx'), 'CommerceDirectorPage'),
})

const CopyRoute = createRoute({
  ...child,
  ...titled('文案确认 — Morvia AI', '编辑与管理短视频文案。'),
  path: '/copy',
  component: lazyRouteComponent(() => import('#ui/copy/confirm/copy-confirm-page.tsx'), 'CopyConfirmPage'),
})

const CoverRoute = createRoute({
  ...child,
  ...titled('封面设计 — Morvia AI', '编辑标题、话题与封面风格。'),
  path: '/cover',
  component: lazyRouteComponent(() => import('#ui/packaging/cover/cover-page.tsx'), 'CoverPage'),
})

const CreationResultRoute = createRoute({
  ...child,
  path: '/creation-result',
  component: lazyRouteComponent(() => import('#ui/videos/result/creation-result-page.tsx'), 'CreationResultPage'),
})

/**
 * With a project of another mode active, `ofMode` has a creative one opened instead.
 */
const CreativeRoute = createRoute({
  ...child,
  path: '/creative',
  component: ofMode(
    ['creative'],
    lazyRouteComponent(() => import('#ui/videos/creative/creative-page.tsx'), 'CreativePage'),
  ),
})

const EffectsRoute = createRoute({
  ...child,
  ...titled('特效包装 — Morvia AI', '配置视频风格与包装。'),
  path: '/effects',
  component: lazyRouteComponent(() => import('#ui/packaging/effects/effects-page.tsx'), 'EffectsPage'),
})

const HeartfeltRoute = createRoute({
  ...child,
  path: '/heartfelt',
  component: ofMode(
    ['heartfelt'],
    lazyRouteComponent(() => import('#ui/heartfelt/copy/heartfelt-copy-page.tsx'), 'HeartfeltCopyPage'),
  ),
})

const HeartfeltMakeRoute = createRoute({
  ...child,
  path: '/heartfelt-make',
  component: ofMode(
    ['heartfelt'],
    lazyRouteComponent(() => import('#ui/heartfelt/make/heartfelt-make-page.tsx'), 'HeartfeltMakePage'),
  ),
})

/**
 * The return type is written out because the function refers to `IndustryRoute` inside its own
 * initializer, where TypeScript can't infer it. At run time the reference is fine: the function is
 * first called when the screen renders, after the constant is set. For `mode=hooks` the page gets
 * `mode: 'hooks'`; for an unknown mode it gets undefined.
 */
const IndustryRoute = createRoute({
  ...child,
  ...titled('文案创作 — Morvia AI'),
  path: '/industry',
  validateSearch: industrySearch,
  component: screen(
    lazyRouteComponent(() => import('#ui/copy/writing/copy-creation-page.tsx'), 'CopyCreationPage'),
    (): ReturnType<typeof industrySearch> => IndustryRoute.useSearch(),
  ),
})

const LiveRoute = createRoute({
  ...child,
  path: '/live',
  component: ofMode(
    ['live'],
    lazyRouteComponent(() => import('#ui/footage/live-editor-switch.tsx'), 'LiveEditorSwitch'),
  ),
})

const LiveAcquisitionRoute = createRoute({
  ...child,
  path: '/live-acquisition',
  component: lazyRouteComponent(() => import('./promotion/live-acquisition-page.tsx'), 'LiveAcquisitionPage'),
})

const MentorRoute = createRoute({
  ...child,
  ...titled('IP 导师 — Morvia AI'),
  path: '/mentor',
  component: agentView('mentor'),
})

/**
 * The whole checked search becomes the single prop `target`, instead of one prop for each
 * parameter.
 */
const MyContextRoute = createRoute({
  ...child,
  path: '/my-context',
  validateSearch: myContextSearch,
  component: screen(
    lazyRouteComponent(() => import('./context/my-context-page.tsx'), 'MyContextPage'),
    (): { target: ContextTarget } => ({ target: MyContextRoute.useSearch() }),
  ),
})

const MyReferralRoute = createRoute({
  ...child,
  path: '/my-referral',
  component: lazyRouteComponent(() => import('./promotion/my-referral-page.tsx'), 'MyReferralPage'),
})

/** Loaded when a work needs it. */
const WorksAuthorisation = lazyRouteComponent(
  () => import('#ui/videos/persons/works-authorisation.tsx'),
  'WorksAuthorisation',
)

/**
 * The page receives the authorisation component as a prop, so its code isn't fetched along with
 * the page but when it is first rendered or preloaded.
 */
const MyVideosRoute = createRoute({
  ...child,
  path: '/my-videos',
  component: screen(
    lazyRouteComponent(() => import('#ui/creation/works/my-works-page.tsx'), 'MyWorksPage'),
    () => ({ Authorisation: WorksAuthorisation }),
  ),
})

const PrivateConversionRoute = createRoute({
  ...child,
  path: '/private-conversion',
  component: ConsoleScreen,
})

const ProductVideoRoute = createRoute({
  ...child,
  path: '/product-video',
  component: commerce('product'),
})

const PublishRoute = createRoute({
  ...child,
  ...titled('作品发布 — Morvia AI', '检查成片并复制发布素材。'),
  path: '/publish',
  component: lazyRouteComponent(() => import('#ui/packaging/publish/publish-page.tsx'), 'PublishPage'),
})

/**
 * Order matters here: both modes are accepted, but when the active project has neither, one of the
 * first, `motion`, is opened.
 */
const ReplicaRoute = createRoute({
  ...child,
  path: '/replica',
  component: ofMode(
    ['motion', 'omni'],
    lazyRouteComponent(() => import('#ui/videos/replica/replica-page.tsx'), 'ReplicaPage'),
  ),
})

const StoreVisitRoute = createRoute({
  ...child,
  path: '/store-visit',
  component: commerce('store'),
})

const VoiceRoute = createRoute({
  ...child,
  ...titled('配音合成 — Morvia AI', '选择音色、情感与语速。'),
  path: '/voice',
  component: lazyRouteComponent(() => import('#ui/avatar/voice/voice-page.tsx'), 'VoicePage'),
})

const IpCompanionViewRoute = createRoute({
  ...child,
  path: '/ip-companion/$view',
  validateSearch: companionSearch,
  component: lazyRouteComponent(() => import('#ui/companion/ip-companion-page.tsx'), 'IpCompanionPage'),
})

const WechatGrowthViewRoute = createRoute({
  ...child,
  ...titled('公众号获客 — Morvia AI'),
  path: '/wechat-growth/$view',
  validateSearch: growthSearch,
  component: screen(
    lazyRouteComponent(() => import('#ui/articles/wechat-growth-page.tsx'), 'WechatGrowthPage'),
    (): GrowthPlace & { key: string } => {
      // This function is called while the route's component renders, so hooks are allowed in it,
      // under the usual rule that they run in the same order each time.
      const { user } = useSession()
      const { view } = WechatGrowthViewRoute.useParams()
      const { article = '', account = '', from } = WechatGrowthViewRoute.useSearch()
      // Another user, view or article remounts the page, so no local state carries over. Signed
      // out, with view `v` and no article, the key is `signed-out:v:`. A change of `account` or
      // `from` alone arrives as new props in the mounted page.
      return { key: `${user?.id ?? 'signed-out'}:${view}:${article}`, view, article, account, from }
    },
  ),
})

const PosterSceneStepRoute = createRoute({
  ...child,
  path: '/poster/$scene/$step',
  // Runs before the screen is loaded or rendered, so the workspace opens only for a scene and step
  // that `posterPlaceOf` accepts. The place redirected to must itself be accepted, because the
  // check runs again for it; otherwise the redirect would repeat without end.
  beforeLoad({ params }) {
    if (posterPlaceOf(params)) return
    throw redirect({ to: '/poster/$scene/$step', params: { scene: 'product', step: 'setup' } })
  },
  component: lazyRouteComponent(() => import('#ui/posters/poster-workspace-host.tsx'), 'PosterWorkspaceHost'),
})

/**
 * A route becomes reachable, and known to the types of links, only by being listed here;
 * `createRoute` alone doesn't add it to the tree.
 */
export const routeTree = rootRoute.addChildren([
  IndexRoute,
  AccountRoute,
  AiCustomerRoute,
  AvatarRoute,
  BusinessHelperRoute,
  CommerceDirectorRoute,
  CopyRoute,
  CoverRoute,
  CreationResultRoute,
  CreativeRoute,
  EffectsRoute,
  HeartfeltRoute,
  HeartfeltMakeRoute,
  IndustryRoute,
  LiveRoute,
  LiveAcquisitionRoute,
  MentorRoute,
  MyContextRoute,
  MyReferralRoute,
  MyVideosRoute,
  PrivateConversionRoute,
  ProductVideoRoute,
  PublishRoute,
  ReplicaRoute,
  StoreVisitRoute,
  VoiceRoute,
  IpCompanionViewRoute,
  WechatGrowthViewRoute,
  PosterSceneStepRoute,
])
