/*
 * Holds the table of the program's plugin packages and turns a row of it into the contents of that
 * package's generated files. The same table drives the profile: entering packages derives the
 * dependencies from `folder`, `name` and `replaces`, and staging copies the folders and reports
 * `phases`. Staging runs the rows in parallel but awaits them in table order, so moving a row
 * changes the order in which startup phases are reported. `packageFiles` writes nothing itself; it
 * returns plain values by file name and leaves the writing to its caller.
 */
import type { StartupPhase } from '#common/agent/channel.ts'
import { builtIn } from '#common/agent/names.ts'

/**
 * What a user reads about a package in one language; it becomes the `meta` object of that
 * language's locale file.
 */
type Texts = { title: string; description: string }

/**
 * One package. `folder` says where its files are, while `name` and `replaces` say under which
 * names the profile finds them. The optional fields switch whole parts of the generated files on,
 * so leaving one out removes the part instead of leaving it empty.
 */
export type PackageRow = {
  /** The folder beside the host entry, and in the account's extensions. */
  folder: string
  /**
   * The key in the profile's dependencies and the path below its `packages` folder. If `replaces`
   * differs, both names lead to copies of the same staged folder, as for `platform-model`. If the
   * two are equal, as for `platform-search`, there is one dependency, and staging skips the plain
   * copy and only replaces.
   */
  name: string
  /** The built-in package that it replaces, in the account's profile only. */
  replaces?: string
  /**
   * Goes unchanged into `plugin.json`. Staging does not compare it: the files are copied whether
   * or not the version has changed.
   */
  version: string
  /** The startup phases that are reported once the package is staged. */
  phases?: readonly StartupPhase[]
  /** The id of the bundle's entry in the profile; absent for packages that are no bundle. */
  entry?: string
  /** Exports besides the main module that an agent preset may mount. */
  modules?: readonly string[]
  /** The page modules that the package's client part needs. */
  client?: readonly string[]
  /**
   * Its description also serves as the manifest's own, so a change here shows up in both
   * `plugin.json` and `locale/zh.json`.
   */
  zh: Texts
  /**
   * Used for `locale/en.json` alone.
   */
  en: Texts
}

/** The program's own plugin packages, in the order in which they are staged. The build writes their manifests. */
export const packages: readonly PackageRow[] = [
  {
    folder: 'platform-model',
    name: '@morvia/vav-platform-model',
    replaces: builtIn('vav-llm-deepseek-api-key'),
    version: '0.1.0',
    zh: { title: 'Morvia · 模型服务', description: '让生意帮手使用平台额度或你自己的模型密钥。' },
    en: { title: 'Morvia · Model Service', description: 'Runs the helper on the platform quota or on your own key.' },
  },
  {
    folder: 'platform-search',
    name: builtIn('vav-web-search-deepseek'),
    replaces: builtIn('vav-web-search-deepseek'),
    version: '0.1.0',
    phases: ['model'],
    zh: { title: 'Morvia · 联网搜索', description: '让生意帮手通过平台额度搜索网上的最新内容。' },
    en: { title: 'Morvia · Web Search', description: 'Web search on the platform quota.' },
  },
  {
    folder: 'brand',
    name: '@morvia/vav-brand',
    version: '0.1.7',
    phases: ['brand'],
    entry: 'morvia-brand',
    client: [
      'vav-client-ui-renderer',
      'vav-client-ui-sidebar',
      'vav-client-ui-theme',
      'vav-client-locale',
      'vav-client-ui-conversation',
      'vav-client-ui-input-trigger',
      'vav-api-remotes',
      'vav-client-ui-sidebar-right',
      'vav-client-ui-settings',
      'vav-client-ui-settings-plugin-inventory',
    ],
    zh: { title: 'Morvia · 形象与界面', description: '选择助手形象，使用Morvia界面风格与中文技能展示。' },
    en: {
      title: 'Morvia · Appearance & Interface',
      description: 'Assistant appearances, Morvia interface styling and localized skill display.',
    },
  },
  {
    folder: 'wechat-growth',
    name: '@morvia/vav-wechat-growth',
    version: '0.1.0',
    entry: 'morvia-wechat-growth',
    modules: ['runtime'],
    zh: { title: '公众号内容创作', description: '结合商户上下文、公众号定位与当前稿件完成选题、写作及修改。' },
    en: { title: 'Public Account Articles', description: 'Topics, drafts and revisions for your public account.' },
  },
  {
    folder: 'ip-mentor',
    name: '@morvia/vav-ip-mentor',
    version: '0.1.2',
    entry: 'morvia-ip-mentor-preset',
    modules: ['runtime'],
    zh: {
      title: 'Kessa老师 · IP 导师',
      description: '结合 IP 打造知识库和我的资料中的上下文，协助定位、选题、脚本、增长复盘与商业转化。',
    },
    en: {
      title: 'Kessa · IP Mentor',
      description:
        "IP positioning, content planning and growth advice using Morvia's existing knowledge base and saved user context.",
    },
  },
  {
    folder: 'merchant-advisor',
    name: '@morvia/vav-merchant-advisor',
    version: '0.1.6',
    phases: ['mentor'],
    entry: 'morvia-merchant-advisor',
    zh: {
      title: 'Corvane · 生意参谋',
      description: '运用Corvane商道与经营数据，提供经营诊断、财税与法律资料整理、营销策划、图文制作和客户复购。',
    },
    en: {
      title: 'Corvane · Business Adviser',
      description:
        "Merchant advice informed by Corvane's commercial wisdom: business diagnosis, finance and legal preparation, marketing, visual content, and customer retention.",
    },
  },
  {
    folder: 'video-skills',
    name: '@morvia/vav-video-skills',
    version: '0.1.0',
    phases: ['video'],
    entry: 'morvia-video-skills',
    zh: { title: '视频制作技能', description: '提供视频脚本、分镜、字幕、素材重剪与新品发布片的工作流程。' },
    en: {
      title: 'Video Production Skills',
      description: 'Workflows for scripts, shot lists, captions, recutting and launch films.',
    },
  },
  {
    folder: 'browser-skills',
    name: '@morvia/vav-browser-skills',
    version: '0.1.3',
    phases: ['browser', 'business'],
    entry: 'morvia-browser-skills',
    zh: {
      title: '网页操作技能',
      description: '提供 Browser Use 网页交互技能；实际执行需配置浏览器连接与运行环境。',
    },
    en: {
      title: 'Web Interaction Skills',
      description:
        'Browser Use skills for web interaction; execution requires a configured browser connection and runtime.',
    },
  },
  {
    folder: 'productivity-skills',
    name: '@morvia/vav-productivity-skills',
    version: '0.1.0',
    phases: ['productivity'],
    entry: 'morvia-productivity-skills',
    zh: { title: '效率与写作技能', description: '提供查找技能、润色文字、检查技能与制作图表的工作流程。' },
    en: {
      title: 'Productivity Skills',
      description: 'Workflows for finding skills, polishing texts, checking skills and drawing charts.',
    },
  },
  {
    folder: 'independent-skills',
    name: '@morvia/vav-independent-skills',
    version: '0.1.2',
    phases: ['independent'],
    entry: 'morvia-independent-skills',
    zh: { title: '创意、设计与数据技能', description: '独立的数据分析记录、创意制作、页面设计与图表制作技能。' },
    en: {
      title: 'Creative, Design & Data Skills',
      description:
        'Independent workflows for reproducible analysis, creative production, product design and visualization.',
    },
  },
  {
    folder: 'my-context',
    name: '@morvia/vav-my-context',
    version: '0.1.0',
    phases: ['context'],
    entry: 'morvia-my-context',
    zh: { title: '我的资料', description: '让生意帮手每次回答前读取你保存的最新上下文和品牌图片目录。' },
    en: { title: 'My Context', description: "Gives the helper your latest saved context and brand images' names." },
  },
  {
    folder: 'multimodal',
    name: '@morvia/vav-multimodal',
    version: '0.1.0',
    phases: ['media'],
    entry: 'morvia-multimodal',
    zh: { title: '图片与视频制作', description: '让生意帮手查询素材、准备方案，并在你确认后制作图片和视频。' },
    en: { title: 'Media Production', description: 'Lets the helper plan and make pictures and films on your word.' },
  },
]

/** The generated text files of a package by name: manifest, bundle and texts. */
export function packageFiles(row: PackageRow, runtimeVersion: string): Record<string, unknown> {
  // Export names and the files behind them that every package has. Name and file are the same but
  // for the icon, whose export carries no extension.
  const shared = { './plugin.json': './plugin.json', './locale/*.json': './locale/*.json', './icon': './icon.png' }
  // `runtime` becomes `./runtime` with the file `./runtime.mjs`, which lets a preset mount the
  // package's name followed by `/runtime`. Rows without modules give an empty object, and
  // spreading it adds nothing.
  const modules = Object.fromEntries((row.modules ?? []).map(name => [`./${name}`, `./${name}.mjs`]))
  // Offers the shared files a second time below the client export. `slice(2)` cuts off the leading
  // `./`, so `./icon` becomes `./client/icon`; the file stays `./icon.png`, and nothing has to be
  // shipped twice.
  const underClient = Object.fromEntries(
    Object.entries(shared).map(([name, file]) => [`./client/${name.slice(2)}`, file]),
  )
  // Spreading an undefined value adds no key, which is how the optional parts drop out. `entry`
  // decides on both the `bundle` field and `bundle.patch.yml`, so the manifest never names a patch
  // that is not generated. A row with neither `entry` nor `client`, such as `platform-model`, gets
  // an empty `vav` object and three files: the manifest and two locales. Names in `client` are
  // written without their prefix in the table, because `builtIn` is applied to them here.
  return {
    'plugin.json': {
      name: row.name,
      version: row.version,
      private: true,
      description: row.zh.description,
      exports: {
        '.': './index.mjs',
        ...modules,
        ...shared,
        ...(row.client && { './client': './client.js', ...underClient }),
      },
      peerDependencies: { [builtIn('vav')]: runtimeVersion },
      vav: {
        ...(row.entry && { bundle: { patch: './bundle.patch.yml' } }),
        ...(row.client && {
          client: { platform: 'web', inject: row.client.map(builtIn), external: [builtIn('vav-client-ui-primitives')] },
        }),
      },
    },
    // Written as JSON, which is valid YAML.
    ...(row.entry && { 'bundle.patch.yml': [{ insert: [{ id: row.entry, name: row.name }] }] }),
    'locale/zh.json': { meta: row.zh },
    'locale/en.json': { meta: row.en },
  }
}
