/*
 * Adds the open conversations that the inbox shows as recent, each with its own customer. Message
 * times are first built from an arbitrary start and then shifted together, so that the last
 * message lands a set number of minutes before now. Short talks come from scripts in the text
 * format that readExchange parses, while two special ones build their messages in code. The shop's
 * accounts and members must be in the records first. Conversations are added from the oldest to
 * the newest, and one seeded generator runs through them all, so their order also decides the
 * random values.
 */
import type { ConversationData, ConversationMessage } from '#common/console/conversations.ts'
import type { CustomerData } from '#common/console/customers.ts'
import { newId } from '../../core/secrets.ts'
import { DAY } from '../days.ts'
import type { Files } from '../files.ts'
import type { Records, Row, Workspace } from '../records.ts'
import { readExchange } from './exchanges.ts'
import type { Shop } from './materials.ts'
import { createChance, customerFrom, talkFrom } from './past-talks.ts'

type SampleTalk = {
  /** Where the customer writes, and how many minutes ago the last message was. */
  account: number
  /**
   * Minutes, which open turns into seconds. The account is an index into the shop's accounts, in
   * the order materials.ts lists them.
   */
  ago: number
  /**
   * Laid over the defaults in open, so a talk states just what differs, such as its unread count.
   */
  data: ConversationData
  /**
   * Replaces whole keys of the generated customer data. A first number under fields.tel also makes
   * the customer a lead.
   */
  customer?: CustomerData
  text: string
}

/**
 * A marker, not a user id; open swaps it for the id of the current user.
 */
const mine = { assigned_to: 'me' }

/** The customers who have written within the last hour, newest first. */
const sampleTalks: readonly (readonly [name: string, SampleTalk])[] = [
  [
    '林知夏',
    {
      account: 1,
      ago: 1,
      data: { ...mine, mode: 'manual', pause_reason: 'typing' },
      customer: { fields: { tel: ['13905712218'], birthday: '9月12日', taste: ['少糖', '茶味'], pickup: '到店自取' } },
      text: `# 生日蛋糕｜生日蛋糕、少糖、到店自取｜为母亲订生日蛋糕，看重口味清淡和取货方便，沟通爽快。
客：你好，想订一个六寸的生日蛋糕，周六要。
店：您好！六寸可以订，周六到店取或者配送都行。想要什么口味呢？招牌是海盐奶油和伯爵红茶。
客：伯爵红茶吧，给我妈妈过生日，能少放点糖吗？
店：可以做三分甜，吃起来更清爽。蛋糕上需要写字吗？
客：写“妈妈生日快乐”。店门口不好停车，能帮忙送到路边吗？
我：没问题，您到了发条消息，我给您送出来。
客：好呀，周六下午三点来取？`,
    },
  ],
  [
    '阿泽爱露营',
    {
      account: 0,
      ago: 6,
      data: { ...mine, mode: 'manual', pause_reason: 'typing', unread_count: 2 },
      text: `# 可颂预订｜常客、露营｜周末常去露营，习惯提前订一批面包带走。
客：老板，周末露营的面包帮我配一下
我：好嘞，几个人吃？
客：六个人，两顿早餐
客：可颂能提前订吗？`,
    },
  ],
  [
    '米粒妈妈',
    {
      account: 1,
      ago: 9,
      data: { ...mine, mode: 'manual', unread_count: 1 },
      text: `# 儿童蛋糕｜宝宝过敏｜宝宝对鸡蛋过敏，第一次来问。
客：宝宝对鸡蛋过敏，有能吃的生日蛋糕吗？`,
    },
  ],
  [
    '陈老师',
    {
      account: 2,
      ago: 14,
      data: { ...mine, mode: 'waiting', pause_reason: 'paused', unread_count: 3 },
      text: `# 企业茶歇｜学校活动、批量采购｜给学校活动订点心，数量大，需要报价。
客：你好，学校开放日想订点心
客：大概下周四上午
客：想订 45 份点心`,
    },
  ],
  [
    '周予安',
    {
      account: 0,
      ago: 22,
      data: { ...mine, mode: 'ai' },
      text: `# 营业时间｜下班后来｜下班后来取面包。
客：七点半过去还能买到吐司吗
店：能的，晚上八点半关门，原味吐司给您留一条。
客：好的，谢谢老板`,
    },
  ],
  [
    '橘子汽水',
    {
      account: 1,
      ago: 31,
      data: { mode: 'waiting', unread_count: 1 },
      text: `# 营业时间｜第一次来｜还没有来过店里。
客：请问今天几点关门呀`,
    },
  ],
  [
    '何先生',
    {
      account: 2,
      ago: 38,
      data: { mode: 'waiting', unread_count: 1 },
      text: `# 门店地址｜开车来｜开车到店，需要停车信息。
客：地址发我一下`,
    },
  ],
  [
    'Vivian',
    {
      account: 1,
      ago: 47,
      data: { mode: 'waiting', unread_count: 1 },
      text: `# 生日蛋糕｜生日牌、英文｜想在生日牌上写英文。
客：生日牌可以写英文吗？`,
    },
  ],
  [
    '小鹿不迷路',
    {
      account: 0,
      ago: 58,
      data: { mode: 'ai' },
      text: `# 海盐卷｜喜欢咸口、回头客｜喜欢咸口面包，对海盐卷印象很好。
客：上次的海盐卷还有吗
店：有的，下午三点刚出炉一批，9元一个。`,
    },
  ],
]

/** A conversation with every type of message and every state of delivery. */
function weddingMessages(files: Files, workspace: Workspace, at: number): ConversationMessage[] {
  // The sums have to agree with the chat: 720 + 640 + 188 = 1548, and swapping the 640 item for
  // one at 560 gives the 1468 quoted later.
  const price = '甜品台报价单\r\n杯子蛋糕 60个 720元\r\n马卡龙 80个 640元\r\n六寸主蛋糕 188元\r\n合计 1548元\r\n'
  const picture = files.sample(workspace, 'photo.jpg', '场地.jpg')
  const table = files.sample(workspace, 'shop.jpg', '上次的甜品台.jpg')
  const film = files.sample(workspace, 'shop.mp4', '布置过程.mp4', { media_type: 'video' })
  const list = files.file(workspace, {
    filename: '甜品台报价单.txt',
    media_type: 'file',
    content_base64: Buffer.from(price).toString('base64'),
  })
  // Turns a stored file into message data, which is why the files are created before the rows.
  const sent = (type: string, { id, name, size }: typeof list) => ({
    message_type: type,
    asset_id: id,
    filename: name,
    bytes: size,
  })
  // The same sentence is the row's plain content below, so edit the two together.
  const html = '<p>主蛋糕建议选<strong>伯爵红茶</strong>，<span style="color: #ff6a00">三分甜</span>，长辈也爱吃 🎂</p>'
  // Status may be left out, but a row with data has to state it, because data comes after it.
  // Attachments have empty content.
  const rows: (readonly [role: string, content: string, status?: string, data?: ConversationMessage['data']])[] = [
    ['user', '你好，下个月婚礼想做一个甜品台，六十个人左右'],
    ['user', '', 'received', sent('image', picture)],
    ['agent', '恭喜恭喜！场地很漂亮，长桌靠窗那边正好。'],
    ['agent', '', 'sent', sent('image', table)],
    ['agent', '', 'sent', sent('video', film)],
    ['agent', '', 'sent', sent('file', list)],
    ['agent', '主蛋糕建议选伯爵红茶，三分甜，长辈也爱吃 🎂', 'sent', { message_type: 'rich_text', html }],
    ['user', '报价单收到了，马卡龙能换成泡芙吗'],
    ['agent', '可以换，泡芙80个一共560元。', 'failed'],
    ['agent', '可以换，泡芙80个一共560元，总价便宜80元。', 'unknown'],
    ['agent', '图片稍后再发一张。', 'cancelled'],
    ['agent', '可以换成泡芙，总价1468元。', 'sent', { label: '重新发送' }],
    ['user', '好，我跟先生商量一下'],
    ['agent', '好的，档期先给您留三天。', 'sending'],
    ['agent', '有变化随时跟我说。', 'queued'],
  ]
  // Without a status, a customer's message is received and any other is sent. Messages are 50
  // seconds apart, so the 15 rows span 700 seconds. The row's data is spread last so that its
  // message_type can replace text.
  return rows.map(([role, content, status = role === 'user' ? 'received' : 'sent', data], index) => ({
    id: newId(),
    role,
    content,
    status,
    created_at: at + index * 50,
    data: { message_type: 'text', ...(role !== 'user' && { actor_name: '小满' }), ...data },
  }))
}

const LONG = 250

/** A long conversation: orders for a whole neighbourhood, every morning for two months. */
function regularMessages(helper: string, now: number): ConversationMessage[] {
  // A fixed seed gives the same orders and replies on each run; the ids still differ.
  const chance = createChance(7)
  const endings = [
    ...['到了，在门口', '今天可颂特别脆，大家都夸', '收到，钱转过去了', '少了一个海盐卷，明天补上吧', '辛苦啦'],
    ...['下雨了，晚十分钟到', '三号楼的阿姨说想吃红豆吐司', '今天的袋子有点漏油，垫张纸吧'],
  ]
  const messages: ConversationMessage[] = []
  const say = (role: string, content: string, created_at: number) =>
    messages.push({
      id: newId(),
      role,
      content,
      created_at,
      status: role === 'user' ? 'received' : 'sent',
      data: { message_type: 'text', ...(role !== 'user' && { actor_name: helper }) },
    })
  // Each day has four messages, so 250 need 63 days, which makes 252.
  const days = Math.ceil(LONG / 4)
  for (let day = 0; day < days; day++) {
    // Day 0 is 62 days back and the last day falls on now itself, so messages are pushed in time
    // order.
    const at = now - (days - 1 - day) * DAY
    const [croissants, rolls] = [chance.whole(12, 30), chance.whole(15, 28)]
    // Unit prices of 14 and 9 with 15% off: 20 of each is (280 + 180) * 0.85 = 391. The prices
    // repeat those in the product text in materials.ts.
    const price = Math.round((croissants * 14 + rolls * 9) * 0.85)
    say('user', `明天要可颂${croissants}个，海盐卷${rolls}个`, at - 600)
    say('agent', `好，一共${croissants + rolls}个，八五折${price}元，七点半来拿。`, at - 540)
    say('user', chance.pick(endings), at - 60)
    say('agent', chance.pick(['好嘞', '收到，明天见', '记下了', '谢谢徐哥，慢走']), at)
  }
  // Drops the two oldest of the 252, so the conversation begins with the first day's pickup
  // message.
  return messages.slice(-LONG)
}

/** Adds the open conversations of the last hours. */
export function addCurrentTalks(
  records: Records,
  shop: Shop,
  { files, workspace, me, now }: { files: Files; workspace: Workspace; me: string; now: number },
) {
  // Shared by all the talks below; adding or moving one changes the random values of those after
  // it.
  const chance = createChance(1)
  // The second member in the list, who answers the long conversation.
  const [helper] = records.list('member').slice(1)

  function open(name: string, sample: SampleTalk, messages: (at: number) => ConversationMessage[]) {
    const { ago, data, customer } = sample
    const account = shop.accounts[sample.account] as Row
    const exchange = readExchange(sample.text)
    // The length isn't known until the random gaps are drawn, so the messages are built from time
    // 0 and moved afterwards. regularMessages ignores the start and ends at now, so with an ago of
    // 95 its shift is -5700 seconds.
    const said = messages(0)
    const shift = now - ago * 60 - (said.at(-1)?.created_at ?? 0)
    const moved = said.map(message => ({ ...message, created_at: message.created_at + shift }))
    const start = moved[0]?.created_at ?? now
    const phone = String(customer?.fields?.tel?.[0] ?? '')
    const known = customerFrom(shop, exchange, { account, phone, at: start, chance })
    const at = { created_at: start, updated_at: moved.at(-1)?.created_at ?? now }
    // The customer goes first because the conversation stores its id.
    const { id } = records.add(
      'customer',
      name,
      {
        ...known,
        location: { country: '中国', province: '浙江', city: '杭州' },
        ...customer,
        ...(phone && { phone, is_lead: true, lead_at: start }),
      },
      at,
    )
    const assigned_to = data.assigned_to === 'me' ? me : (data.assigned_to ?? '')
    // The resolved assigned_to follows the spread data; the other way round, the marker would be
    // stored as a user id.
    records.add(
      'conversation',
      name,
      {
        staff_id: shop.staff?.id,
        customer_id: id,
        channel_id: account.id,
        unread_count: 0,
        last_message: moved.at(-1)?.content,
        ...data,
        assigned_to,
      },
      { ...at, messages: moved, status: 'open' },
    )
  }

  // An empty name tells talkFrom that AI staff wrote the line.
  const answers = () => ''
  const regular = `# 早餐团购｜固定订单、每天联系｜隔壁小区的团长，每天早上来拿面包。`
  open(
    '团长老徐',
    { account: 2, ago: 95, data: { mode: 'manual', assigned_to: String(helper?.data.user_id) }, text: regular },
    () => regularMessages(helper?.name ?? '', now),
  )
  open(
    '婚礼策划小雅',
    {
      account: 2,
      ago: 75,
      data: { ...mine, mode: 'manual' },
      text: '# 婚礼甜品台｜婚礼、要报价单｜筹备婚礼甜品台，需要报价和效果图。',
    },
    start => weddingMessages(files, workspace, start),
  )
  // The list is newest first, so it is walked backwards: the talk from 58 minutes ago is added
  // first, after those from 95 and 75.
  for (const [name, sample] of sampleTalks.toReversed()) {
    open(name, sample, start => talkFrom(readExchange(sample.text), { start, answers, chance }))
  }
}
