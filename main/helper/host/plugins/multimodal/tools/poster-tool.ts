/*
 * Declares one tool for the whole making of a poster, with the action argument choosing the step.
 * The model first gets a picture plan, then orders the pictures one at a time, polls each and
 * fetches the finished file. A key chosen by the model ties an order to its later polls, so an
 * order whose answer got lost can be looked up instead of being placed and paid for again.
 */
import { choice, flag, list, record, text, whole } from '#common/agent/parameter.ts'
import { type PosterMaterialRole, posterAngles, productModes } from '#common/posters/orders.ts'
import { type MediaTool, needed, WAITS } from './media-tools.ts'

/**
 * The type lets the compiler reject a word that isn't a PosterMaterialRole, but it doesn't notice
 * a role missing from this list; one added to the union must be added here by hand before the
 * model can choose it.
 */
const roles: readonly PosterMaterialRole[] = [
  ...(['product', 'front', 'side', 'back', 'detail', 'top', 'reference', 'person'] as const),
]
/**
 * Shared by the tool's own role argument and by the materials of a brief, so both offer the same
 * choices.
 */
const role = choice('图片的用途', roles)

/**
 * No field is required, so the model can leave out what the user didn't say instead of inventing
 * it. Prices and times are text, which keeps wording such as “99元起” that a number couldn't hold.
 */
const facts = record('用户提供的事实；没有提供的不填，也不能从参考图里编出来', {
  name: text('用户提供的商品、门店或活动名称'),
  brief: text('用户提供的要求和介绍'),
  headline: text('用户提供的主标题'),
  benefits: text('用户提供的卖点或优惠'),
  price: text('用户提供的价格'),
  start: text('用户提供的开始时间'),
  end: text('用户提供的结束时间'),
  conditions: text('用户提供的参加条件'),
  cta: text('用户提供的行动引导'),
  contact: text('用户提供的联系方式'),
  style: text('用户提供的画面风格'),
  scene: text('用户提供的使用场景'),
  full_copy: text('用户提供的整段文案'),
})

/**
 * Only action is required, since the other arguments depend on it. For a brief with a count of 3,
 * generate is called three times, with index 0, 1 and 2 and a new key each time. The poll throttle
 * includes action and key in what it compares, so progress on one picture doesn't pass for
 * progress on another, nor a plan for a picture. Steps that share a label, such as prepare and
 * plan_status, look like one activity in the conversation. The list of modules is spread to add
 * its limit of 10.
 */
export const posterTool: MediaTool = {
  operation: 'poster',
  label: {
    capabilities: '查看能做哪些海报',
    upload: '请你在电脑上选择图片',
    prepare: '设计海报',
    plan_status: '设计海报',
    generate: '绘制海报',
    status: '绘制海报',
    recover: '修整海报',
    result: '取回海报',
  },
  description: [
    '海报获客的完整流程：识别参考图上的文字并分析结构、重写画面方案，制作朋友圈海报、商品主图、多角度图、详情长图、活动海报，',
    '也能按自由要求做招聘、菜单、服务介绍和插画，并下载成品。',
    '顺序：capabilities 看能否使用；需要图片时 upload；prepare 出画面方案；generate 逐张生成，每张用一个新的 key；',
    'status 查到完成；result 保存到本机。',
    `plan_status 和 status 第一次立即回答。${WAITS}`,
    'prepare 或 generate 的回答没有收到时，只用原来的 key 查 plan_status 或 status，绝不换一个 key 再提交。',
    'status 为 failed 而 receipt 里的 status 是 succeeded 时，图片已生成并付费，只是没有取到：用 recover 取回，绝不重新 generate。',
    '缺关键信息时先一次问清；用户明确要生成时，直接做到出图，不再追问。',
  ].join(''),
  parameters: {
    action: needed(
      choice('本次动作', [
        'capabilities',
        'upload',
        'prepare',
        'plan_status',
        'generate',
        'status',
        'recover',
        'result',
      ]),
    ),
    recompose: flag('仅 recover：已出的图排版需要修时为 true，用原来的底图重排，不重新生成'),
    multiple: flag('仅 upload：一次选多张按顺序排列的参考图，返回 items；每张不超过10MB，最多10张'),
    role,
    key: text('长期有效且不重复的请求标识，8至80位字母、数字或连字符；prepare 和 generate 必填，查询时用同一个'),
    job_id: text('真实的海报任务编号'),
    asset_id: text('真实的图片素材编号'),
    body: record('prepare 或 generate 的内容', {
      kind: choice('固定为 poster_plan', ['poster_plan']),
      provider: choice('固定为 qwen', ['qwen']),
      brief: record('海报要求', {
        scene: text('通常为 moments 朋友圈、remake 复刻、product 商品或 activity 活动；其他需求填 custom 或直接写主题'),
        mode: choice('main 主图，angles 多角度，detail 详情，bundle 套图，scene 场景图，或三种复刻', [
          ...productModes,
          ...['product_remake', 'poster_remake', 'detail_remake'],
        ]),
        ratio: choice('画幅', ['1:1', '3:4', '9:16']),
        facts,
        materials: list('参考图片', record('一张图片', { asset_id: text('图片素材编号'), role })),
        count: whole('张数，1至6', { minimum: 1, maximum: 6 }),
        angles: list('多角度图要哪些角度', choice('角度', posterAngles)),
        modules: { ...list('详情长图的各屏内容，最多10屏', text('一屏的标题')), maxItems: 10 },
      }),
      approved_prompt: text('用户确认或调整过的这一张的画面方案，用平常的话写'),
      approved_copy: record('用户确认的文字，由图片模型排到画面上', {
        headline: text('主标题'),
        body: text('正文'),
      }),
      plan_id: text('prepare 返回的方案编号'),
      index: whole('第几张，从0开始', { minimum: 0 }),
      revision: text('用户确认的单张修改意见'),
    }),
  },
  reads: ['capabilities', 'status'],
}
