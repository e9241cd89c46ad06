import type { PlatformPortrait, PortraitPreset } from '#common/creation/persons.ts'

/** A person with the pictures of common/assets/photo-edit that show them. */
type Person = Omit<PlatformPortrait, 'images'> & { looks: readonly (readonly [picture: string, label: string])[] }

/** The platform's own people. */
export const people: readonly Person[] = [
  {
    id: 'zhouyu',
    name: '周屿',
    country: '中国',
    gender: '男',
    age: 28,
    description: '亲切的餐饮探店博主，像带朋友发现好店一样聊天，表达轻快、有食欲感。',
    looks: [
      ['fashion-men-blue-v3', '钴蓝夹克'],
      ['fashion-men-plum-v3', '牛仔叠穿'],
      ['fashion-men-black-v3', '黑色极简'],
    ],
  },
  {
    id: 'guqing',
    name: '顾清',
    country: '中国',
    gender: '女',
    age: 33,
    description: '茶空间主理人，气质温润，讲茶叶与手作不急不慢，适合养生与文创。',
    looks: [
      ['chinese', '新中式'],
      ['beauty', '护理制服'],
      ['fashion-women-sage-v3', '都市工装'],
    ],
  },
  {
    id: 'xumeng',
    name: '许梦',
    country: '中国',
    gender: '女',
    age: 29,
    description: '专业的房产经纪人，知性干练，带看房源时讲解清楚、亲切大方。',
    looks: [
      ['knit', '针织外套'],
      ['fashion-women-lilac-v3', '浅紫针织'],
      ['fashion-women-black-v3', '黑色短外套'],
    ],
  },
  {
    id: 'linxiaoman',
    name: '林小满',
    country: '中国',
    gender: '女',
    age: 24,
    description: '咖啡店店主，笑容明亮，介绍新品像和熟客聊天。',
    looks: [['apron', '咖啡围裙']],
  },
  {
    id: 'chenshaoyuan',
    name: '陈绍远',
    country: '中国',
    gender: '男',
    age: 42,
    description: '商务顾问，稳重清爽，适合企业服务、金融与汽车。',
    looks: [['suit', '商务西装']],
  },
  {
    id: 'luodachuan',
    name: '罗大川',
    country: '中国',
    gender: '男',
    age: 52,
    description: '中餐主厨，掌勺三十年，讲火候和食材实在可信。',
    looks: [['chef', '主厨服']],
  },
  {
    id: 'shenyue',
    name: '沈悦',
    country: '中国',
    gender: '女',
    age: 36,
    description: '健康咨询师，语气耐心，适合康复、护理与健康科普。',
    looks: [['medical', '健康制服']],
  },
  {
    id: 'zhaojianguo',
    name: '赵建国',
    country: '中国',
    gender: '男',
    age: 47,
    description: '工厂讲解员，熟悉车间与产品，边展示边讲解，普通话沉稳清楚。',
    looks: [['workwear', '现代工装']],
  },
  {
    id: 'jiangche',
    name: '江澈',
    country: '中国',
    gender: '男',
    age: 31,
    description: '家居设计师，干净清爽，善于把空间与生活讲得具体。',
    looks: [['shirt', '休闲衬衫']],
  },
  {
    id: 'tangtang',
    name: '唐棠',
    country: '中国',
    gender: '女',
    age: 22,
    description: '花艺师，活泼自然，适合花店、礼品与节日短片。',
    looks: [['fashion-women-denim-v3', '浅蓝牛仔']],
  },
  {
    id: 'linmeixiao',
    name: '林美晓',
    country: '日本',
    gender: '女',
    age: 26,
    description: '健身教练，动作利落，带练时元气满满。',
    looks: [['fashion-women-red-v3', '运动叠穿']],
  },
  {
    id: 'lizaixun',
    name: '李在勋',
    country: '韩国',
    gender: '男',
    age: 27,
    description: '运动品牌店长，熟悉装备与搭配，讲解轻松有节奏。',
    looks: [['sport', '运动套装']],
  },
]

/** The id of a platform person's look in orders. */
export const lookId = ({ id }: Pick<Person, 'id'>, place: number) => `platform_${id}_${place + 1}`

/** The ready-made people, two looks each; `url` is the picture's name. */
export const readyMade: readonly Required<PortraitPreset>[] = [
  { id: 'ready-yawen-beauty', group_name: '雅雯', name: '美业护理', url: 'beauty' },
  { id: 'ready-yawen-chinese', group_name: '雅雯', name: '新中式', url: 'chinese' },
  { id: 'ready-haoran-suit', group_name: '浩然', name: '商务西装', url: 'suit' },
  { id: 'ready-haoran-cream', group_name: '浩然', name: '奶白工装', url: 'fashion-men-cream-v3' },
]
