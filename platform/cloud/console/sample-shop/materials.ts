/*
 * Holds the bakery's fixed content and turns it into records: members, channels, cards, tags,
 * fields, quick replies, smart cards and an AI staff member. Rows that others point to are added
 * first, because their ids exist only once they are stored. addBasics returns the accounts, staff
 * and tag ids that the conversation generators need, and shopOf rebuilds the same shape from
 * stored records for later runs. addFields also works alone, for a shop that gets just the system
 * fields.
 */
import type { PlainRecord } from '#common/checks.ts'
import type { Records, Row } from '../records.ts'

/**
 * Order matters: cards and sample talks pick an account by index, addBasics takes the first two
 * for its smart cards, and customerFrom compares with the third.
 */
const accounts = [
  { name: '抖音 · 小满面包房', platform: 'douyin' },
  { name: '小红书 · 小满烘焙', platform: 'xiaohongshu' },
  { name: '企微 · 店长小满', platform: 'wecom' },
]
/**
 * Here too the position counts, as the smart cards below take the cards at index 0 and 3.
 */
const cards = [
  { account: 0, type: 'lead_card', name: '预约生日蛋糕', description: '留下电话，店里回电确认款式' },
  { account: 0, type: 'lead_card', name: '企业茶歇报价', description: '留下电话，收到当季报价单' },
  { account: 0, type: 'question_card', name: '您想了解什么', description: '生日蛋糕、企业茶歇、门店地址' },
  { account: 1, type: 'contact_card', name: '加店长微信', description: '扫码添加店长，看当天出炉时间' },
  { account: 1, type: 'xhs_lead_card', name: '预订蛋糕留电话', description: '留下电话，店里回电确认款式' },
  { account: 0, type: 'appointment_card', name: '预约到店试吃', description: '选好日期，到店免费尝当季新品' },
]

/**
 * Each entry is a name and a colour split at the space, so a name can't contain one. Automation
 * rules and tagOf look tags up by these names.
 */
const tagGroups = [
  { name: '顾客类型', tags: ['老顾客 green', '新顾客 blue', '企业客户 indigo', '会员 orange'] },
  { name: '需求', tags: ['生日蛋糕 red', '企业茶歇 purple', '日常面包 yellow', '烘焙课 cyan'] },
  { name: '跟进', tags: ['待回电 orange', '已报价 teal', '已成交 green'] },
]
const looseTags = ['不要坚果 gray']

/**
 * Whatever is left out gets a default in addFields: plain text type, empty description, no
 * options.
 */
type Field = { name: string; key: string; description?: string; type?: string; options?: string[] }
/**
 * customerFrom stores a customer's phone number under the key tel, as a list.
 */
const systemFields: Field[] = [
  { name: '备注名', key: 'remark_name' },
  { name: '手机号', key: 'tel', description: '顾客在对话中留下的号码' },
  { name: '微信号', key: 'weixin' },
  { name: '描述', key: 'description' },
  { name: '手动标记客资', key: 'manual_tag_resource', type: '单选', options: ['是'] },
]
/**
 * The sample customers in current-talks.ts use these keys and option values, so rename them in
 * both places.
 */
const fields: Field[] = [
  { name: '生日', key: 'birthday', description: '提前一周提醒订蛋糕' },
  { name: '喜好', key: 'taste', type: '多选', options: ['少糖', '茶味', '咸口', '全麦', '不要坚果'] },
  { name: '份数', key: 'quantity', description: '茶歇、礼盒和团购要多少份' },
  { name: '取货方式', key: 'pickup', type: '单选', options: ['到店自取', '配送'] },
]

/**
 * The outer keys become the scope of each group and reply; the inner pairs are title and text.
 */
const replies = {
  enterprise: [
    {
      group: '下单',
      replies: [
        ['生日蛋糕价格', '六寸188元，八寸258元，十寸358元，提前一天订。口味有海盐奶油、伯爵红茶、草莓奶油和酸奶水果。'],
        ['确认取货', '蛋糕已经做好了，今天20:30前到店报手机尾号就能取。'],
        ['茶歇报价', '茶歇28元一份，含小可颂、磅蛋糕和水果茶，30份起订，可以开发票。'],
      ],
    },
    {
      group: '门店',
      replies: [
        ['门店地址', '和睦路12号，小满面包房，门口有棵大桂花树。往前五十米有停车场，半小时内免费。'],
        ['营业时间', '周二到周日 8:00–20:30，周一休息。'],
      ],
    },
  ],
  personal: [{ group: '我的常用', replies: [['稍等', '我在给客人打包，两分钟后回复您。']] }],
}

const product = `六寸生日蛋糕188元，八寸258元，十寸358元，提前一天预订。
蛋糕口味有海盐奶油、伯爵红茶、草莓奶油和酸奶水果，都可以做三分甜。
蛋糕上可以免费写字，中文英文都行；放图片或公司标志加30元。
草莓奶油和酸奶水果蛋糕不放坚果，不过操作间里会用到杏仁粉，过敏严重请先说明。
原味可颂14元一个，前一天晚上八点前可以预留。
海盐卷9元一个，每天上午十点和下午三点出炉，常温能放两天。
吐司26元一条，有原味、全麦和红豆，冷冻可以放两周。
蛋挞六个一盒48元，趁热吃最酥。
周二到周日早上八点开门，晚上八点半关门，周一休息。
地址是和睦路12号，门口有棵大桂花树。
门口不好停车，往前五十米有社区停车场，半小时内免费。
三公里内可以配送，满100元免运费，不满收8元。
企业茶歇28元一份，含小可颂、磅蛋糕和水果茶，30份起订，可以开发票。
亲子饼干课每周六下午两点，一大一小128元，四岁以上可以参加。
会员充值300元送30元，生日当月买蛋糕打九折。
可以开电子普票，取货后把抬头和税号发来就行。`

/** What new conversations refer to. */
export type Shop = { accounts: Row[]; staff?: Row; tags: Map<string, string> }

/** Adds the customer fields that every shop has, and `own` ones. */
export function addFields(records: Records, more: Partial<Row> = {}, own: readonly Field[] = []): void {
  // The name becomes the record's own, and the field's values come after the defaults so that they
  // win.
  for (const { name, ...field } of [...systemFields, ...own])
    records.add('field', name, { type: '文本', description: '', options: [], ...field }, more)
}

/** Adds the bakery's colleagues, accounts, cards, tags, fields, quick replies and first AI staff member. */
export function addBasics(records: Records, owner: string, at: number): Shop {
  // Gives all of these rows the same creation time and owner; a call's own extras are spread later
  // and can override them.
  const base = { created_at: at, updated_at: at, owner }
  const add = (kind: string, name: string, data: PlainRecord = {}, more: Partial<Row> = {}) =>
    records.add(kind, name, data, { ...base, ...more })

  for (const [name, online] of [
    ['阿南', true],
    ['周周', false],
  ] as const) {
    const member = add('member', name, { role_id: 'owner', online })
    // A member's user id is its own record id, which is known only after the add, hence the second
    // step. Assignments elsewhere read user_id.
    records.touch(member, { data: { ...member.data, user_id: member.id } })
  }
  // The authorized status is what shopOf filters on; a channel without it would get no new
  // conversations.
  const channels = accounts.map(({ name, platform }) =>
    add('channel', name, { platform, authorized: true, reception_enabled: true }, { status: 'authorized' }),
  )
  // Swaps the account index for the channel's id, so channels have to exist by now.
  for (const { account, name, ...card } of cards) add('card', name, { channel_id: channels[account]?.id, ...card })

  // Collects ids by tag name for the returned shop; customerFrom turns names into ids with it.
  const tags = new Map<string, string>()
  const addTag = (text: string, group_id: string) => {
    // For example, '老顾客 green' gives the name 老顾客 and the colour green.
    const [name = '', color] = text.split(' ')
    tags.set(name, add('tag', name, { color, group_id }).id)
  }
  for (const group of tagGroups) {
    const { id } = add('tag_group', group.name)
    for (const tag of group.tags) addTag(tag, id)
  }
  // An empty group id marks a tag that belongs to no group.
  for (const tag of looseTags) addTag(tag, '')

  addFields(records, base, fields)
  for (const [scope, groups] of Object.entries(replies)) {
    for (const group of groups) {
      const { id: group_id } = add('quick_group', group.group, { scope })
      for (const [title = '', text] of group.replies) {
        add('quick_reply', title, { scope, group_id, text, messages: [{ type: 'text', text }] })
      }
    }
  }
  const [douyin, redbook] = channels
  add(
    'smart_card',
    '生日蛋糕留资卡',
    {
      description: '问到生日蛋糕的顾客收到这张卡',
      platform: 'douyin',
      channel_id: douyin?.id,
      message_type: 'lead_card',
      send_mode: 'random',
      card_ids: [records.list('card')[0]?.id],
      attribute_field_id: '',
      default_card_id: '',
      mappings: [],
      lead_protection: false,
    },
    { status: 'active' },
  )
  // Index 3 must remain the contact card, to match message_type and the second channel.
  add(
    'smart_card',
    '店长名片',
    {
      description: '同一位顾客只收到一张',
      platform: 'xiaohongshu',
      channel_id: redbook?.id,
      message_type: 'contact_card',
      send_mode: 'round_robin',
      card_ids: [records.list('card')[3]?.id],
      attribute_field_id: '',
      default_card_id: '',
      mappings: [],
      lead_protection: true,
    },
    { status: 'active' },
  )
  // Linked to all the channels, and returned so that conversations can carry its id.
  const staff = add('staff', '小麦', {
    industry: '餐饮',
    template: '',
    persona: '小满面包房的接待员，热情、说话简短。',
    opening: '您好，欢迎来小满面包房！',
    company: '小满面包房在和睦路开了十二年，面包当天现做，不用隔夜面团。',
    product,
    terminology: '',
    enabled: true,
    channel_ids: channels.map(({ id }) => id),
    knowledge_ids: [],
    fields: [],
    skills: { filter: { enabled: false }, lead: { enabled: false } },
  })
  return { accounts: channels, staff, tags }
}

/** The shop's data from its present records. */
export const shopOf = (records: Records): Shop => ({
  accounts: records.list('channel').filter(({ status }) => status === 'authorized'),
  staff: records.list('staff')[0],
  tags: new Map(records.list('tag').map(({ name, id }) => [name, id])),
})
