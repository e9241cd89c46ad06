/*
 * Fills the sample bakery with colleagues, AI staff and the material they work from. `addMembers`
 * makes the roles first, because members refer to them by id. `addStaff` expects channels, a first
 * staff member and a contact card to be in the records already. It then works in order of
 * dependence: knowledge before the staff who use it, cards before the references and tasks that
 * point to them. What ties these records together is the ids that the local helpers return.
 */
import { defaultRoleData, type RoleData } from '#common/channels/team.ts'
import type { PlainRecord } from '#common/checks.ts'
import { DAY } from '../days.ts'
import type { Files } from '../files.ts'
import type { Records, Row, Workspace } from '../records.ts'

const people = [
  ['小敏', '前厅', '客服小敏', '137****2046'],
  ['老徐', '前厅', '', '139****7713'],
  ['晓雯', '前厅', '晓雯', '188****0921'],
  ['阿哲', '线上', '阿哲在线', '159****3358'],
  ['朵朵', '线上', '', '186****4470'],
] as const

/**
 * Later spreads win: the role defaults give way to `part`, and both give way to `more`, which
 * takes fields outside `RoleData` such as `default_member_role`.
 */
const addRole = (records: Records, name: string, part: Partial<RoleData>, more: PlainRecord = {}) =>
  records.add('role', name, { ...defaultRoleData(), ...part, ...more }).id

/** The default role: for new colleagues, and for an owner who has handed the team over. */
export const addStandardRole = (records: Records): string =>
  addRole(records, '普通用户', { menus: ['customers', 'knowledge'] }, { default_member_role: true })

/** Adds the bakery's other members with their roles and groups. */
export function addMembers(records: Records, me: string): void {
  const role = (name: string, part: Partial<RoleData>) => addRole(records, name, part)
  const standard = addStandardRole(records)
  const manager = role('店长', {
    conversation: { mode: 'all' },
    menus: ['conversation_settings', 'materials', 'team', 'knowledge', 'customers', 'comments_xiaohongshu', 'reports'],
  })
  role('数据运营', { field_mode: 'specified', hidden_fields: ['phone', 'wechat'], menus: ['reports'] })

  // Maps each group's name to the id of its new record, so that `people` can name groups in plain
  // words. A group used there but not listed here would leave `group_id` undefined.
  const groups = new Map(['前厅', '线上'].map(name => [name, records.add('team_group', name, {}).id]))
  // Members who exist already, except the owner, become managers. This has to run before the loop
  // below, or the new colleagues would lose their standard role to it.
  for (const member of records.list('member')) {
    if (member.data.user_id !== me) records.touch(member, { data: { ...member.data, role_id: manager } })
  }
  for (const [name, group, nickname, phone] of people) {
    const member = records.add('member', name, { role_id: standard, group_id: groups.get(group), nickname, phone })
    // A sample colleague has no account of their own, so the record's id serves as the user id. It
    // is known only once the record has been added, hence the second write.
    records.touch(member, { data: { ...member.data, user_id: member.id } })
  }
}

/**
 * Commas inside a description are full-width, so they don't split the column; the plain comma
 * separates the three fields. Keep to that when adding rows.
 */
const prices = `商品,价格,说明
六寸生日蛋糕,188元,提前一天预订
八寸生日蛋糕,258元,提前一天预订
十寸生日蛋糕,358元,提前两天预订
原味可颂,14元一个,前一天晚上八点前可以预留
海盐卷,9元一个,每天上午十点和下午三点出炉
原味吐司,26元一条,冷冻可以放两周
蛋挞,48元一盒,六个一盒
企业茶歇,28元一份,含小可颂、磅蛋糕和水果茶，30份起订
桂花酥礼盒,88元一盒,八枚装，配手提袋
杯子蛋糕,12元一个,红色小盒装，适合回礼
`
const questions = `# 茶歇和团购

## 茶歇提前多久订？
工作日提前两天，100份以上提前五天。

## 可以开发票吗？
可以开电子普票，取货后把抬头和税号发来就行。专票要提前说，三个工作日内开好。

## 能送到公司吗？
三公里内免费送，再远按每公里3元收，会提前二十分钟联系。

## 能换品种吗？
水果茶可以换美式，每份加2元；磅蛋糕可以换成蛋挞，不加钱。

## 临时加人怎么办？
送货前一天下午四点前都能加，当天只能加店里现有的面包。

# 售后

## 送来少了怎么办？
拍一张照片发过来，当天补送，赶不及就退差价。
`

/**
 * The order matters: cards are made from these rows in turn, and the references and tasks below
 * pick them by position, such as `cards[1]` for the birthday cake and `cards[4]` for the gift box.
 */
const notes = [
  ['海盐卷为什么下午三点最好吃', '下午三点第二炉，外皮最脆。讲了黄油夹层和复烤的办法：180度三分钟。'],
  ['妈妈的生日蛋糕，三分甜就够', '伯爵红茶味六寸蛋糕，三分甜，适合长辈；可以免费写字。'],
  ['办公室下午茶，人均28元', '企业茶歇一份含小可颂、磅蛋糕和水果茶，30份起订，可以开发票。'],
  ['五岁小朋友的第一块饼干', '每周六下午两点的亲子饼干课，一大一小128元，四岁以上可以参加。'],
  ['桂花开了，桂花酥也好了', '桂花酥礼盒八枚装88元，配手提袋，常温放十五天，适合送客户。'],
] as const

/** Adds further AI staff, with knowledge, references and tasks. */
export function addStaff(
  records: Records,
  { files, workspace, owner, now }: { files: Files; workspace: Workspace; owner: string; now: number },
): void {
  // Backdates a record by whole days, so that the shop seems to have grown over time, and returns
  // just the id for others to refer to. `now` has to be in the same unit as `DAY`.
  const add = (kind: string, name: string, data: PlainRecord, daysAgo: number) => {
    const at = now - daysAgo * DAY
    return records.add(kind, name, data, { created_at: at, updated_at: at, owner }).id
  }
  // The channels are told apart by position alone, so the records must list them in this order.
  const [douyin, redbook, wecom] = records.list('channel').map(({ id }) => id)
  // The cast promises that a staff member exists. Without one, reading `first.data` further down
  // would throw.
  const [first] = records.list('staff') as [Row]

  const space = add('knowledge_space', '价格与常见问题', {}, 40)
  for (const [filename, text] of Object.entries({ '价目表.csv': prices, '常见问题.md': questions })) {
    const content_base64 = Buffer.from(text).toString('base64')
    // The file is stored first, because the document record needs its asset id and its size in
    // bytes.
    const { id: asset_id, size: bytes } = files.file(workspace, { filename, content_base64, media_type: 'file' })
    add('knowledge_document', filename, { space_id: space, asset_id, bytes }, 40)
  }

  // The old data is spread in first, so that only the channels and the knowledge change and the
  // rest of the staff member's settings stay.
  records.touch(first, { data: { ...first.data, channel_ids: [douyin, redbook], knowledge_ids: [space] } })
  const business = add(
    'staff',
    '阿桂',
    {
      industry: '餐饮',
      remark: '只接企业微信，茶歇和礼盒',
      enabled: true,
      channel_ids: [wecom],
      persona: '小满面包房的企业客户顾问，先问清份数和日期，再报价。',
      opening: '您好，我是小满面包房的阿桂，茶歇、礼盒和团购都可以问我。',
      company: '小满面包房在和睦路开了十二年，面包当天现做，给二十多家公司长期送下午茶。',
      product: '企业茶歇28元一份，30份起订。\n三十份以上的早餐面包打八五折。',
      terminology: '',
      knowledge_ids: [space],
      lead_method: 'request_card',
      after_lead: 'continue',
      fields: [{ key: 'quantity', name: '份数', mode: 'active', rule: '茶歇、礼盒和团购要多少份' }],
      skills: { filter: { enabled: false }, service: { enabled: true } },
      pause_keyword_enabled: true,
      pause_keywords: '投诉\n转人工',
    },
    25,
  )
  // This one is switched off and has no channels. Its id isn't kept, so it is not in `everybody`
  // and the public tasks below don't name it.
  add(
    'staff',
    '小满课堂',
    {
      industry: '餐饮',
      remark: '等新教室装好再开',
      enabled: false,
      channel_ids: [],
      knowledge_ids: [],
      opening: '您好，想带几岁的孩子来做饼干？',
      company: '',
      terminology: '',
      product: '亲子饼干课每周六下午两点，一大一小128元，四岁以上可以参加。\n材料和围裙都包含，烤箱由老师来操作。',
    },
    6,
  )

  // `map` keeps the order of `notes`, so `cards[i]` is the id of the card made from `notes[i]`.
  const cards = notes.map(([name, description]) =>
    add('card', name, { type: 'note_card', channel_id: redbook, description }, 30),
  )
  // An ended card. The gift box reference lists it beside a current one, so the sample also shows
  // a reference with a note that has run out.
  const ended = add('card', '中秋鲜肉月饼开订', { type: 'note_card', channel_id: redbook, ended: true }, 90)
  const reference = (name: string, card_ids: unknown[], description: string, more: PlainRecord = {}) =>
    add('reference', name, { content_type: 'note_card', channel_id: redbook, card_ids, description, ...more }, 12)
  reference('生日蛋糕', [cards[1]], '顾客多半想给长辈订蛋糕。先问日期和人数，再推荐伯爵红茶或海盐奶油，可以做三分甜。')
  reference('节日礼盒', [cards[4], ended], '顾客想送客户或亲戚。礼盒20盒以上可以定制腰封，多等三天，不加钱。')
  // Title and description are taken from the note itself, and the mark says that the text is a
  // summary, not something a person wrote.
  reference(notes[0][0], [cards[0]], notes[0][1], { is_summarized: true })

  const picture = files.shipped(workspace, 'photo-edit/bakery.webp', '本周柜台.webp', { scope: 'enterprise' })
  const nameCard = records.list('card').find(({ data }) => data.type === 'contact_card')?.id
  const everybody = [first.id, business]
  // `data` comes last and replaces whole fields of these defaults: a task that passes `staff_ids:
  // []` belongs to nobody, while one that leaves it out goes to both staff members. Lists are not
  // merged.
  const task = (name: string, data: PlainRecord) =>
    add(
      'smart_task',
      name,
      {
        trigger: 'keyword',
        keywords: [],
        note_cards: [],
        output_cards: [],
        action: 'message',
        message_type: 'text',
        text: '',
        advice_text: '',
        scope: 'all',
        channel_ids: [],
        lead_scope: 'all',
        staff_ids: everybody,
        type: 'public',
        enabled: true,
        ...data,
      },
      9,
    )
  // Here `type` and `staff_ids` follow `data`, so a caller can't override them: a custom task has
  // exactly one staff member.
  const ownTask = (name: string, staff: string, data: PlainRecord) =>
    task(name, { ...data, type: 'custom', staff_ids: [staff] })
  // Puts each example sentence on a line of its own: `says('加你微信', '怎么加你')` gives 顾客说：加你微信, a line
  // break, then 顾客说：怎么加你.
  const says = (...lines: string[]) => lines.map(line => `顾客说：${line}`).join('\n')

  task('发本周价目', {
    keywords: ['菜单', '价目表', '价格表'],
    message_type: 'image',
    asset_id: picture.id,
    advice_text: '本周的都在柜台里：六寸蛋糕188元，海盐卷9元，可颂14元。想要哪款直接告诉我就行。',
  })
  task('怎么到店', {
    keywords: ['怎么走', '导航', '怎么过去'],
    text: '导航搜“小满面包房”，和睦路12号，门口有棵大桂花树。',
  })
  // `scope: 'partial'` goes with the list of channels, which the other tasks leave empty under
  // `all`. The card sent is paired with the same channel.
  task('想加微信', {
    trigger: 'intent',
    intent_type: 'add_wechat',
    intent_description: says('加你微信', '怎么加你'),
    message_type: 'contact_card',
    output_cards: [{ channel_id: redbook, card_id: nameCard }],
    scope: 'partial',
    channel_ids: [redbook],
  })
  task('要门店电话', {
    trigger: 'intent',
    intent_type: 'ask_contact',
    intent_description: says('给个你们的联系方式', '我加你'),
    text: '您留个手机号，店长十分钟内打给您。',
    lead_scope: 'unknown',
  })
  task('不想留电话', {
    trigger: 'intent',
    intent_type: 'refuse_contact',
    intent_description: says('就在当前平台沟通', '就在抖音上沟通', '就在这里说'),
    text: '没问题，就在这里说，我一直在。',
  })
  task('就用这个微信', {
    trigger: 'intent',
    intent_type: 'current_wechat',
    intent_description: says('就这个微信'),
    text: '好的，店长会用这个微信找您。',
    staff_ids: [],
  })
  // The action is a pause instead of a message, so the text keeps its empty default.
  task('退款找店长', {
    trigger: 'intent',
    intent_type: 'custom',
    intent_description: says('我要退款', '把钱退给我'),
    action: 'pause',
  })
  task('发来蛋糕图', {
    trigger: 'image',
    image_scope: 'description',
    image_description: '顾客想照着做的蛋糕',
    text: '图片收到了，师傅看过以后告诉您能不能做、多少钱。',
    advice_text: '您哪天要？几个人吃？',
  })
  task('从海盐卷笔记来', {
    trigger: 'note_card',
    note_cards: [{ channel_id: redbook, card_id: cards[0] }],
    staff_ids: [first.id],
    text: '笔记里的海盐卷每天下午三点出炉，要给您留几个吗？',
  })
  task('互相关注', { trigger: 'event', text: '谢谢关注！每周五发下周的新品。', staff_ids: [first.id] })
  ownTask('几点出炉', first.id, {
    keywords: ['几点出炉', '出炉时间', '什么时候出炉'],
    lead_scope: 'all',
    text: '上午十点和下午三点各出一炉，可颂只有上午有。',
  })
  ownTask('怎么复烤', first.id, {
    keywords: ['复烤', '怎么加热'],
    message_type: 'note_card',
    output_cards: [{ channel_id: redbook, card_id: cards[0] }],
    advice_text: '烤箱180度三分钟，没有烤箱就用平底锅小火盖盖子。',
  })
  ownTask('要报价单', business, {
    keywords: ['报价单'],
    lead_scope: 'known',
    text: '报价单十分钟内发到您留下的联系方式。',
  })
}
