/** Reads the requests for a change of a poster, which are in the user's own words. */

/** Matches any of these patterns, which are separated by spaces. */
const anyOf = (...patterns: string[]) => new RegExp(patterns.join(' ').replaceAll(' ', '|'), 'iu')

/** A new title or price: "把价格改成99元", "请将标题换成：早安小满". */
const correction =
  /^(?:请|麻烦|帮我|给我|把|将|这张|海报|[上里]面?|的|[，,\s])*(标题|价格)(?:修改|更改|更换|调整|改|换)(?:成|为)([:：\s]*)(.+)$/su
const quoted = /^[“"「『‘']([^“”"「」『』‘’']+)[”"」』’'](.*)$/su
const thanks = /(?:[，,。！!\s]+(?:谢谢|多谢|辛苦)了?)?[。！!~～\s]*$/u

/** A price has an amount, and nothing but the usual words of an offer. */
const amount = anyOf(
  '\\p{Nd} [一二两三四五六七八九十百千万]([元块折]|[一二三四五六七八九十百千万]) 免费 半价 买[一二两三].*[送赠]',
)
const offer =
  /^(?![减降])[\p{Nd}\s.,，、/+~～¥￥$%（）()零一二两三四五六七八九十百千万半元块角毛分折起每份杯碗个件斤克位人餐盒瓶套次张只双对箱包第买送赠满减立直降仅需要原现特会员价活动到手拼团购优惠新客首单券后免费邮秒杀限时-]+$/u
const afterPrice = /(?:吧|哦|呀|啊|哈|啦|就行|就好|即可|(?:可以|好|行)吗|[？?])+$/u

/** Joins a second wish to a title, which may have a comma itself. */
const and = '(?:[，,；;、\\s]|并|再|同时|然后|顺便|另外).*'
const goesOn = anyOf(
  '(?:改|换|变|调整|移|放)(?:成|为|到|在) 。. \\n',
  `${and}(?:放大|缩小|加粗|加上|加个|去掉|删|去除|保[留持]|不[变动]|别动|不要有|换|改|调|移|居中|对齐|别的|其[他它])`,
  `${and}(?:背景|画面|图|颜色|字|文案|标题|价格|电话|地址|二维码|logo|排版|风格|商品|产品|人物|模特)`,
  `${and}(?:喜庆|活泼|大气|简洁|高级|[红橙黄绿青蓝紫粉黑白灰金银]色的?$|(?:一点|些|[大小高低亮暗]点)$)`,
)
/** Describes a title instead of being one, or ends in a way that may belong to the request. */
const describes = anyOf(
  '^[大深浅亮暗]?[红橙黄绿青蓝紫粉黑白灰金银棕彩]色?的?(?:大?字|字体)?$ (?:字体|大字|小字|[黑宋楷圆]体|手写体|书法字|艺术字|描边|对齐)$',
  '(?:大|小|粗|细|高|低|亮|暗|深|浅|长|短|单|庆|泼|馨|式|级|爱|看|楚|显|眼|目|人)(?:一点|一?些|点儿)$ ^[大小粗细高低亮暗深浅长短]点$ ^更.*[力感]$ ^一句',
  '^(?:居中|[上下左右][边面方]|[一两二三]行|[横竖]排|英文|中文|拼音|原来|别的|其他|其它)$ (?:店名|名称|主题)$ [那这]种',
  '[的吧哦呀啊哈啦嘛呗]$ (?:可以|好|行)吗[?？]?$',
)

const aboutTexts = anyOf(
  '标题 价格 价钱 [售原现特单]价 优惠 文字 文案 字(?!人) 电话 手机号 号码 微信 联系方式 地址 店名 名称 名字 日期 时间 卖点 口号 标语 广告语',
  '二维码 logo 排版 版式 对齐 [写印][上着成] 标[注明] 注明 [这那]句 句话 段话 [“”"「『‘] \\p{Nd}{5} \\p{Nd}[元折] \\p{Nd}[改换][成为]\\p{Nd} [¥￥满减]\\p{Nd}',
)

/** What is to be replaced or removed: "把周年请改成周年庆", "去掉现烤现卖". */
const target = /^(?:请|麻烦|帮我|给我|把|将|\s)*(.{2,}?)(?:改|换)(?:成|为)|(?:去掉|删掉|删除|去除)(.{2,}?)[。！\s]*$/su

type Correction = { name: 'headline' | 'price'; text: string }

/**
 * Returns a new title or price that is to be printed. `texts` is any other wish about texts, also a correction that says
 * more than that or could be understood in two ways. `printed` are the present texts, to which a request may refer.
 */
export function readWish(request: string, printed: string): Correction | 'texts' | 'picture' {
  const [, what, gap = '', rest = ''] = correction.exec(request.trim()) ?? []
  if (!what) {
    const [, replaced, removed] = target.exec(request.trim()) ?? []
    const meant = replaced ?? removed
    return aboutTexts.test(request) || (meant && printed.includes(meant)) ? 'texts' : 'picture'
  }
  const name = what === '价格' ? 'price' : 'headline'
  const [, words, after = ''] = quoted.exec(rest) ?? []
  if (words) return /^吧?$/.test(after.replace(thanks, '')) ? { name, text: words } : 'texts'
  if (name === 'price') {
    const text = rest.replace(thanks, '').replace(afterPrice, '')
    return amount.test(text) && offer.test(text) ? { name, text } : 'texts'
  }
  const text = rest.replace(/([，,。\s]+(谢谢|多谢|辛苦)了?[。！!~～]*|[。\s]+)$/, '')
  return !text || goesOn.test(text) || (!/[:：]/.test(gap) && describes.test(text)) ? 'texts' : { name, text }
}
