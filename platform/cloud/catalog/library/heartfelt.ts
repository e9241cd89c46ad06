/*
 * Turns the fixed texts below into entries of the same form as the trade copies, with a category
 * added. The helpers of copies.ts supply repeatable numbers, seeded here with the whole text and
 * not with the title. Editing a text, even a line break, therefore changes its id, page, likes and
 * age.
 */
import { sha256 } from '../../core/secrets.ts'
import { chance, type LibraryCopy, likesOf, workId, workPage } from './copies.ts'

/** Texts of heartfelt videos, with their line breaks. */
const texts: Record<string, readonly string[]> = {
  励志共情: [
    '生活不会辜负\n每一个早起的人\n天没亮就出门\n天黑了还有盼头',
    '累的时候\n就看看灶上的火\n它不说话\n却一直亮着',
    '没人看见的日子\n也要好好过\n把面揉匀\n把路走稳',
    '三十岁开店\n四十岁还在学\n慢一点没关系\n停下才可惜',
    '跌倒了就歇一歇\n拍拍身上的灰\n店门还得开\n日子还得往前',
    '你吃过的苦\n不会白吃\n总有一天\n它会变成底气',
    '别怕生意淡\n只怕心先散\n把今天做好\n明天自然有人来',
    '凌晨四点的街\n只有我和路灯\n它照着路\n我守着店',
  ],
  生意感悟: [
    '生意做久了才懂\n便宜留不住人\n用心才可以',
    '客人不说\n不代表没尝出来\n料放足了\n话就可以少说',
    '开店第一年\n想的是赚钱\n开店第十年\n想的是别砸了招牌',
    '同行抢的是今天\n我们守的是明天\n价钱可以商量\n品质不商量',
    '货好不好\n回头客说了算\n他再来一次\n比夸十句都真',
    '赚快钱容易\n赚长久的钱难\n难的那条路\n走的人少',
    '生意淡的时候\n擦擦桌子\n理理货架\n机会喜欢干净的店',
    '一分钱一分货\n我们多给一分\n多出来的那一分\n叫放心',
  ],
  做人做事: [
    '答应别人的事\n再小也记着\n信用这东西\n丢了很难找回来',
    '话说三分\n事做十分\n剩下的七分\n让时间去讲',
    '帮过你的人\n要记一辈子\n你帮过的人\n转身就可以忘',
    '宁可少卖一单\n不说一句假话\n晚上睡得着\n比什么都强',
    '手艺要精\n心要平\n急出来的东西\n经不起细看',
    '人前不夸口\n人后不偷懒\n做事的样子\n就是做人的样子',
    '吃亏的时候\n别急着算账\n路还很长\n大家都看得见',
    '别人托付的事\n当自己的事办\n自己的事\n当今天的事办',
  ],
  客户感恩: [
    '感谢每一位\n绕路来的老顾客\n你多走的那几步\n我一直记得',
    '你说还是老样子\n我就知道\n今天又是\n踏实的一天',
    '下雨天还来的人\n都是自己人\n热茶先倒上\n慢慢坐',
    '从一个人来\n到带着孩子来\n谢谢你们\n陪小店长大',
    '你随口一句好吃\n够我高兴一整天\n明天我还这样做',
    '店很小\n记性却很好\n你不吃香菜\n你爱靠窗坐',
    '最难的那一年\n你们没有走\n这份情\n我用每一单来还',
    '生意做不完\n人情忘不掉\n谢谢你\n又推开这扇门',
  ],
  幽默自嘲: [
    '别人开店为了自由\n我开店以后\n最自由的\n是我家的猫',
    '老板这个称呼\n听着很威风\n其实进货是我\n拖地也是我',
    '说好今天早点关门\n结果来了一桌人\n算了\n钱比觉香',
    '减肥减了三年\n开的是蛋糕店\n这事怪不得我',
    '我的理想是躺平\n房租说\n你先站起来',
    '客人问我累不累\n我说不累\n腰不同意',
    '年轻时想当老板\n当了老板才发现\n全店最怕老板的\n是我自己',
    '朋友圈发了十条\n点赞全是亲戚\n没事\n亲戚也要吃饭',
  ],
}

type HeartfeltCopy = LibraryCopy & { category: string }

/**
 * Likes are a number here, possibly 0, while the other metrics stay null. Ages run from 1 day to
 * just under 61, in seconds.
 */
function copyOf(category: string, text: string): HeartfeltCopy {
  // The first two lines become the title: 减肥减了三年 and 开的是蛋糕店 give 减肥减了三年，开的是蛋糕店. Later lines appear
  // only in the texts.
  const title = text.split('\n').slice(0, 2).join('，')
  const id = workId(text)
  return {
    category,
    opc: false,
    age: Math.floor((1 + chance(`age ${text}`) * 60) * 86_400),
    summary: {
      id: sha256(text).slice(0, 32),
      version: 1,
      title,
      industry_id: 'heartfelt',
      author: '街角小店',
      tags: [category],
      can_reference: true,
      platform: 'douyin',
      source_id: id,
      source_url: workPage(id),
      metrics: { likes: likesOf(text), comments: null, shares: null, favorites: null, views: null },
      likes_label: '',
    },
    texts: { transcript: text.replaceAll('\n', ''), clean_script: text, ocr: '' },
  }
}

/**
 * Keeps the order in which the categories and texts are written; unlike the trade copies, these
 * aren't sorted by age.
 */
export const heartfeltCopies: readonly HeartfeltCopy[] = Object.entries(texts).flatMap(([category, all]) =>
  all.map(text => copyOf(category, text)),
)
