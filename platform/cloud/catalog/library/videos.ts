/*
 * Makes up search results for a keyword by filling it into title and transcript templates. Each
 * author takes one title from each talk, so 4 authors and 6 talks give 24 results. Ids, likes and
 * ages are hashed from the finished title, so repeating a search gives the same list.
 */
import { chance, likesOf, workId } from './copies.ts'

/** Templates of the search results for a keyword (○): four titles for each transcript. */
const talks = [
  {
    titles: [
      '做○的第五年，说几句掏心窝的话',
      '○这一行，没人告诉你的另一面',
      '如果重新做○，我会先改掉这个毛病',
      '做○，慢就是快',
    ],
    words:
      '刚做○那会儿，我总想着多接一单是一单。后来才发现，留下来的客人，记住的都是你肯多花的那十分钟。\n现在我宁可少做一点，也要把手上这一份做好。',
  },
  {
    titles: [
      '选○之前，先问老板这三句话',
      '○怎么选不踩坑？一分钟讲明白',
      '别再只比价钱了，○要这样看',
      '头一回接触○，照着这张单子问就行',
    ],
    words:
      '选○，先问用的是什么，再问价钱里包含什么，最后问不满意怎么办。\n三句都答得痛快的，多半靠得住；绕来绕去的，你就再看看。',
  },
  {
    titles: [
      '跟拍○小店的一天，从天没亮到打烊',
      '○店开门前的两小时，都在忙什么',
      '夫妻俩守着一家○小店，第八年了',
      '打烊以后，○老板还要做这件事',
    ],
    words:
      '天没亮就到店，先打扫，再把今天要用的一样样过一遍。做○，客人看见的只有那一会儿，功夫都在看不见的地方。\n晚上关了门，还得把今天听到的意见记下来。',
  },
  {
    titles: [
      '一位老顾客，让我重新认识了○',
      '做○收到的一条差评，我留到了今天',
      '她只说了一句话，我把店里的○从头到尾改了一遍，没想到老客人全回来了',
      '○做得好不好，回头客说了算',
    ],
    words:
      '有位老顾客跟我说，你家的○没有从前用心了。我一晚上没睡着，第二天从头查起，还真是忙起来省了一步。\n改回来以后她又来了，什么也没说，多带了一位朋友。',
  },
  {
    titles: [
      '同样是○，价钱为什么差一倍？',
      '把○的成本摊开给你看',
      '便宜的○，到底省在了哪儿',
      '○不是越贵越好，够用就行',
    ],
    words:
      '○的价钱，无非是材料、人工和时间。房租谁都省不了，便宜太多，就只能从这三样里扣。\n也不用专挑贵的，想清楚自己在乎哪一样，把钱花在那儿。',
  },
  {
    titles: [
      '关于○，被问了一百遍的问题',
      '○的这个误会，今天该说清楚了',
      '评论区都在问○，统一回答',
      '内行看○，先看这个小细节',
    ],
    words:
      '天天有人问我，○到底看什么。我的回答一直没变：别看宣传，看细节。\n角落干不干净，问到难处肯不肯说实话。小地方都认真的人，大地方不会糊弄你。',
  },
]
/**
 * An author's position selects the title within a talk, so a fifth author would need a fifth title
 * in each; without it the title is empty.
 */
const authors = ['街角的老板娘', '认真开店的阿诚', '小城生意经', '老李说实话']

/** The 24 videos about a keyword; `age` is in seconds. */
export const videosAbout = (keyword: string) =>
  authors.flatMap((author, turn) =>
    talks.map(({ titles, words }) => {
      // Splitting and joining replaces each ○ and inserts the keyword literally, even if it
      // contains a $, which String.replace would treat specially.
      const title = (titles[turn] ?? '').split('○').join(keyword)
      return {
        source_id: workId(title),
        title,
        author,
        likes: chance(title) < 0.05 ? null : likesOf(title),
        age: Math.floor(chance(`age ${title}`) * 30 * 86_400),
        transcript: `${title.replace(/[^？]$/u, '$&。')}\n${words.split('○').join(keyword)}`,
      }
    }),
  )
