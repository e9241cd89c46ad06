/** Reads the requests for a change of a poster, which are in the user's own words. */

type Correction = { name: 'headline' | 'price'; text: string }

/** A new title or price: "把价格改成99元", "请将海报的标题换成：早安小满，谢谢！". */
const correction =
  /^(?:请|麻烦|帮我|把|将|海报|的)*(标题|价格)(?:修?改成|修?改为|调整为|更?换成|更?换为)[:：\s]*(.+?)(?:[，,。！!\s]+谢谢[。！!]?|。)?$/su
const quoted = /^[“"「『]([^“”"「」『』]+)[”"」』]$/u
/** Begins like a price: "¥99", "八折", "第二杯半价", "买一送一", "免费". */
const price = /^[¥￥\p{Nd}一二三四五六七八九十百第买免]/u
/** Ends like a description, not a text: "红色", "更醒目的", "大一点". */
const description = /(?:[色体字文话名的些吧]|[一大小]点|两行)(?![\p{L}\p{Nd}])/u
/** Goes on after the new text: "早安小满，背景换成庭院", "“早安小满”就行". */
const furtherWish = /^[“"「『]|[，,。；;、\s并再].*(?:[改换加删去移放调要色图字]|不[动变])/su

const aboutTexts = /[字句价码号名“"「『]|标题|文案|写上|电话|微信|地址|日期|时间|卖点|优惠|排版|logo|\p{Nd}{2}/iu
/** Separates the words that a request names, such as "周年请" in "把周年请改成周年庆". */
const betweenNames = /[把将改换成为删去除掉了，,。！!\s]+/u

/**
 * Returns a new title or price that is to be printed, or whether the request is about the poster's texts or its picture.
 * In doubt it is about texts, which prints nothing and only asks for a second press.
 */
export function readWish(request: string, printed: string): Correction | 'texts' | 'picture' {
  const [, what, rest = ''] = correction.exec(request.trim()) ?? []
  if (!what) {
    const isPrinted = request.split(betweenNames).some(words => words.length > 1 && printed.includes(words))
    return isPrinted || aboutTexts.test(request) ? 'texts' : 'picture'
  }
  const name = what === '价格' ? 'price' : 'headline'
  const [, exact] = quoted.exec(rest) ?? []
  if (exact) return { name, text: exact }
  const text = name === 'price' ? rest.replace(/[吧！!]+$/, '') : rest
  const isClear = !description.test(text) && !furtherWish.test(text) && (name !== 'price' || price.test(text))
  return isClear ? { name, text } : 'texts'
}
