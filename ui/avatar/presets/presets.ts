import { digests } from './digests.ts'

const presets = [
  { id: 'suit', kind: 'outfit', name: '利落商务西装', industries: '商务咨询、房产、汽车、金融、服务业' },
  { id: 'shirt', kind: 'outfit', name: '清爽休闲衬衫', industries: '零售、教育、数码、家居、服务业' },
  { id: 'sport', kind: 'outfit', name: '都市运动套装', industries: '健身、运动、户外、体育' },
  { id: 'chinese', kind: 'outfit', name: '时尚新中式', industries: '茶文化、文创、珠宝、养生' },
  { id: 'chef', kind: 'outfit', name: '现代主厨服', industries: '餐饮、酒店、烘焙' },
  { id: 'apron', kind: 'outfit', name: '茶饮咖啡围裙', industries: '茶饮、咖啡、花店、烘焙、手作' },
  { id: 'beauty', kind: 'outfit', name: '简约美业制服', industries: '美容、美发、美甲、护理' },
  { id: 'medical', kind: 'outfit', name: '现代健康制服', industries: '医疗健康、康复、护理' },
  { id: 'office', kind: 'background', name: '现代办公室', industries: '商务、咨询、教育' },
  { id: 'studio', kind: 'background', name: '柔光棚拍', industries: '各行业' },
  { id: 'home', kind: 'background', name: '温暖居家客厅', industries: '家居、家政、生活服务' },
  { id: 'street', kind: 'background', name: '都市商业街', industries: '零售、本地生活' },
  { id: 'workwear', kind: 'outfit', name: '都市现代工装', industries: '汽修、家装、家电、安装维护' },
  { id: 'knit', kind: 'outfit', name: '轻奢针织外套', industries: '零售、教育、家居、生活服务' },
  { id: 'restaurant', kind: 'background', name: '现代餐饮门店', industries: '餐饮、火锅、餐厅' },
  { id: 'cafe', kind: 'background', name: '精品咖啡茶饮店', industries: '咖啡、茶饮、轻食' },
  { id: 'bakery', kind: 'background', name: '明亮烘焙工作室', industries: '烘焙、甜品、蛋糕' },
  { id: 'salon', kind: 'background', name: '简约美业护理店', industries: '美容、美甲、皮肤护理、美发' },
  { id: 'clinic', kind: 'background', name: '清爽健康咨询室', industries: '医疗健康、康复、护理' },
  { id: 'education', kind: 'background', name: '温暖教育咨询室', industries: '教育培训、托育、学习辅导' },
  { id: 'gym', kind: 'background', name: '现代健身工作室', industries: '健身、瑜伽、运动训练' },
  { id: 'retail', kind: 'background', name: '精品零售展示店', industries: '零售、精品、家居用品' },
  { id: 'auto', kind: 'background', name: '整洁汽车服务店', industries: '汽修、汽车美容、汽车服务' },
  { id: 'tea', kind: 'background', name: '雅致新中式茶空间', industries: '茶叶、茶文化、养生、文创' },
  { id: 'flowers', kind: 'background', name: '清新花艺工作室', industries: '花店、花艺、礼品' },
  { id: 'hotel', kind: 'background', name: '现代酒店接待厅', industries: '酒店、民宿、住宿服务' },
  {
    id: 'fashion-men-blue-v3',
    kind: 'outfit',
    name: '男款·钴蓝短夹克叠穿',
    industries: '通用时尚 · 男款',
    gender: 'male',
    category: 'fashion',
  },
  {
    id: 'fashion-men-cream-v3',
    kind: 'outfit',
    name: '男款·奶白工装森林绿',
    industries: '通用时尚 · 男款',
    gender: 'male',
    category: 'fashion',
  },
  {
    id: 'fashion-men-black-v3',
    kind: 'outfit',
    name: '男款·黑色极简设计感',
    industries: '通用时尚 · 男款',
    gender: 'male',
    category: 'fashion',
  },
  {
    id: 'fashion-men-sport-v3',
    kind: 'outfit',
    name: '男款·冰蓝轻机能叠穿',
    industries: '通用时尚 · 男款',
    gender: 'male',
    category: 'fashion',
  },
  {
    id: 'fashion-men-plum-v3',
    kind: 'outfit',
    name: '男款·葡紫衬衫牛仔叠穿',
    industries: '通用时尚 · 男款',
    gender: 'male',
    category: 'fashion',
  },
  {
    id: 'fashion-women-red-v3',
    kind: 'outfit',
    name: '女款·樱桃红运动叠穿',
    industries: '通用时尚 · 女款',
    gender: 'female',
    category: 'fashion',
  },
  {
    id: 'fashion-women-denim-v3',
    kind: 'outfit',
    name: '女款·浅蓝牛仔奶黄叠穿',
    industries: '通用时尚 · 女款',
    gender: 'female',
    category: 'fashion',
  },
  {
    id: 'fashion-women-black-v3',
    kind: 'outfit',
    name: '女款·黑色短外套雾紫',
    industries: '通用时尚 · 女款',
    gender: 'female',
    category: 'fashion',
  },
  {
    id: 'fashion-women-sage-v3',
    kind: 'outfit',
    name: '女款·鼠尾草绿都市工装',
    industries: '通用时尚 · 女款',
    gender: 'female',
    category: 'fashion',
  },
  {
    id: 'fashion-women-lilac-v3',
    kind: 'outfit',
    name: '女款·浅紫短针织牛仔',
    industries: '通用时尚 · 女款',
    gender: 'female',
    category: 'fashion',
  },
] as const

export type PhotoEditPreset = {
  /** What the cloud knows the material by. */
  id: string
  kind: 'outfit' | 'background'
  name: string
  /** The trades that it suits. */
  industries: string
  file: string
  /** SHA-256 of the picture. */
  sha256: string
  gender?: 'male' | 'female'
  category?: 'fashion'
}

/** The clothes and places that everybody can put a photo avatar into, in the order in which they are shown. */
export const photoEditPresets: { version: 3; items: readonly PhotoEditPreset[] } = {
  version: 3,
  items: presets.map(preset => ({ ...preset, file: `${preset.id}.webp`, sha256: digests[preset.id] })),
}
