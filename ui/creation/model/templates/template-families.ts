/*
 * Expands a compact table of designs into full template ids, and finds the family or the preview
 * name for an id. Each row pairs a list of revisions with a list of designs, and every design in
 * the row gets every revision of it: the row of `zhuanyeshenzong` yields four ids, from
 * `morvia-zhuanyeshenzong-20261006-r1` to `morvia-zhuanyeshenzong-20261027-r4`. A design that
 * gains a revision apart from its neighbours therefore has to move to another row. Preview names
 * come from the alias table first, then from the id itself if a family has it; other ids give
 * undefined.
 */
import { BUILTIN_PACKAGING_TEMPLATE_ID } from './input-schema.ts'

/** The designs of packaging templates by their revisions, oldest first. Ids are `morvia-<design>-<revision>`. */
const designs: readonly (readonly [revisions: string, designs: string])[] = [
  [
    '20261006-r1 20261006-r2',
    `
      meili-hong chenwen-molan qingxin-naihuang songchi-jinglan qingyang-ins ultra-huanse qingxin-huanse
      rouyu-jianbai senxi-caolv yuyan-ins wenyi-huanse qingya-huang-shuangyu guoji-cheng-shuangyu
      qingxin-ins-shuangyu yuanqi-huanse liangyan-huanse zouxin-hong caise-qingjian huangse-shanliang
      xianhuang-lianglan huangbai-jianyin chenjing-yanlan gaozhi-honghuang nuanxian-yingcheng zhigan-yasong
      xianliang-chenghuang nuanxi-chenghuang chaoliu-zhuangse mengtan-2024 lianai-xiongmei xiren-qimiaoye
      rehong-naonao baokuan-cuxiao honglan-xiaoguan liujin-yiyi hongjin-shishi xinnian-zhufu jijian-lv
      qingshuang-ins jianyue-emoji taishi-zongyi gudian-huaijiu jijian-ins caila-mengqu yuanqi-katong qq-mengqu
      yilu-fanhua-2 binfen-tianxi danya-xinzhongshi guofeng-shuyun heihuang-kuangkuang jichu-heibai-ai-huazhonghua
      liangcai-zhuangse-ai-huazhonghua zhuanye-lv-ai-huazhonghua xijing-lv-ai-huazhonghua
      mingkuai-huang-ai-huazhonghua bantou-jianhuang-ai-huazhonghua xingshen-lanbai lanzi-fangge qingtou-yafen
      gaoji-fenzi suya-jianghong juejue-zi mingkuai-caicai huopo-liangfen shimao-meihong guya-shuilv
      gudian-shenzong lvyi-yangyang
    `,
  ],
  [
    '20261006-r1 20261006-r2 20261006-r3',
    `
      yuanqi-fenqu zhuayan-lanhuang gaozhi-hong jichu-huanse manwei-cubiao news-blue-ai-pip jianyue-title
      jianjie-huangbai jichu-baijin subai-guofeng jijian-sibian zhuanyejinzong menglonglan jianyuehuanse
      yazheng-fangfang ai-peitu-jiangjie chunzimu-ai-huazhonghua shangwu-keji-ai-huazhonghua fugu-sizhi sizhi-hong
      zhuanye-jianbian-cheng dingshe-kehuanse jingdian-kehuanse baida-huang-shuangyu xiuli-kehuanse
      tongyong-kehuanse
    `,
  ],
  ['20261005-r1 20261005-r2 20261005-r3', 'xingmukepu xingmuhuanse'],
  ['20261005-r1 20261006-r2 20261006-r3', 'gaojihong-shuangyu qingshebai-shuangyu'],
  ['20261006-r1 20261006-r2 20261006-r3 20261006-r4', 'zhishiheijin gaojihuanse'],
  ['20261006-r1 20261006-r2 20261006-r3 20261027-r4', 'zhuanyeshenzong'],
  ['20261006-r2 20261006-r3 20261006-r4', 'huoliyuanyuan'],
  ['20261005-r1 20261006-r2 20261006-r3 20261006-r4 20261006-r5', 'rodovavav'],
]

/** Every family with the ids of its revisions, the newest last. */
export const PACKAGING_TEMPLATE_FAMILIES: readonly (readonly string[])[] = designs.flatMap(([revisions, names]) =>
  names
    .trim()
    .split(/\s+/)
    .map(name => revisions.split(' ').map(revision => `morvia-${name}-${revision}`)),
)

/**
 * Leads from each id to the array of its whole family, so all revisions of a design share one
 * array and its last element is the newest. `morvia-huoliyuanyuan-20261006-r2`, for example, leads
 * to three ids ending in r4. If an id stood in two rows, the later family would silently replace
 * the earlier one here. A Map also gives undefined for a name like `constructor`, which a plain
 * object would find on its prototype.
 */
const families = new Map(PACKAGING_TEMPLATE_FAMILIES.flatMap(family => family.map(id => [id, family])))

/** All revisions of the design that a template belongs to. */
export const packagingTemplateFamily = (id: string) => families.get(id)

/**
 * Looked up once while the module loads, so it has to stand below both the map and the function
 * that reads it. The value is undefined if the table lacks the built-in id, and its type says so.
 */
export const BUILTIN_TEMPLATE_FAMILY = packagingTemplateFamily(BUILTIN_PACKAGING_TEMPLATE_ID)

/** Templates whose preview files have the name of another revision, or a shorter one. */
const PACKAGING_PREVIEW_ALIASES = new Map([
  ['morvia-rodovavav-20261005-r1', 'rodovavav-r1'],
  ['morvia-rodovavav-20261006-r2', 'rodovavav-r2'],
  ['morvia-rodovavav-20261006-r3', 'rodovavav-r3'],
  ['morvia-huoliyuanyuan-20261006-r2', 'morvia-huoliyuanyuan-20261006-r3'],
  ['morvia-jianyuehuanse-20261006-r1', 'morvia-jianyuehuanse-20261006-r2'],
  ['morvia-zhuanyeshenzong-20261006-r1', 'morvia-zhuanyeshenzong-20261006-r2'],
  ['morvia-menglonglan-20261006-r1', 'morvia-menglonglan-20261006-r2'],
  ['morvia-zhuanyejinzong-20261006-r1', 'morvia-zhuanyejinzong-20261006-r2'],
  ['morvia-manwei-cubiao-20261006-r1', 'morvia-manwei-cubiao-20261006-r2'],
  ['morvia-jichu-huanse-20261006-r1', 'morvia-jichu-huanse-20261006-r2'],
  ['morvia-gaozhi-hong-20261006-r1', 'morvia-gaozhi-hong-20261006-r2'],
  ['morvia-zhuayan-lanhuang-20261006-r1', 'morvia-zhuayan-lanhuang-20261006-r2'],
  ['morvia-yuanqi-fenqu-20261006-r1', 'morvia-yuanqi-fenqu-20261006-r2'],
  ['morvia-gaojihong-shuangyu-20261005-r1', 'morvia-gaojihong-shuangyu-20261006-r2'],
  ['morvia-qingshebai-shuangyu-20261005-r1', 'morvia-qingshebai-shuangyu-20261006-r2'],
  ['morvia-yazheng-fangfang-20261006-r1', 'morvia-yazheng-fangfang-20261006-r2'],
  ['morvia-zhishiheijin-20261006-r1', 'morvia-zhishiheijin-20261006-r2'],
  ['morvia-gaojihuanse-20261006-r1', 'morvia-gaojihuanse-20261006-r2'],
  ['morvia-zhuanyeshenzong-20261027-r4', 'morvia-zhuanyeshenzong-20261006-r3'],
])

/** The file name of a template's shipped preview, without extension. */
export const packagingPreviewName = (id: string) =>
  PACKAGING_PREVIEW_ALIASES.get(id) ?? (families.has(id) ? id : undefined)
