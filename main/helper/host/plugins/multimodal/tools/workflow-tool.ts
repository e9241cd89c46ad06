/*
 * Declares one tool that takes a video from finding a text to downloading the result, as a list of
 * steps saved under a flow_id. Preparing stores the steps without submitting them; running,
 * polling and fetching then go back to the same flow_id, which is how work resumes after a break.
 * Step types, their fields, the catalogue sections and the step limit come from shared tables, so
 * the schema follows changes made there.
 */
import { choice, flag, list, record, text, whole } from '#common/agent/parameter.ts'
import { stepFields } from '#common/workflow-steps/fields.ts'
import { sections } from '#common/workflow-steps/sections.ts'
import { MOST_STEPS, stepTypes } from '#common/workflow-steps/table.ts'
import { type MediaTool, needed } from './media-tools.ts'

/**
 * A step needs an id because later steps refer to its output by that name; its input offers the
 * fields of all step types at once, and the model has to pick those that its type uses. Search
 * pages by offset: with a limit of 20, the third page starts at 40. The poll throttle removes
 * wait_seconds before it asks. For result, a value other than 0 makes it poll the status of the
 * same flow_id first and fetch afterwards; 0 fetches at once.
 */
export const workflowTool: MediaTool = {
  operation: 'workflow',
  label: {
    catalog: '查看可用的素材和设置',
    search: '查找行业文案',
    project: '查看视频项目',
    prepare: '安排制作步骤',
    run: '按步骤制作',
    status: '按步骤制作',
    result: '取回成品',
  },
  description: [
    '视频获客的唯一流程，用一个长期有效的 flow_id 把各步连起来。文案：行业文案库搜索、短视频实时搜索与继续翻页、作品原文提取、',
    '按原文仿写、五种结构创作、保存人设并按人设改写、存入历史文案并裂变。',
    '成片：写文案、配音、单机位和双机位数字人、图片数字人、创意视频、动作迁移、全能复刻、实拍素材、智能混剪、字幕与画中画、',
    '人像美化、包装、调色和背景音乐、封面、下载。不需要任何厂商账号。\n',
    'catalog 看目录，search 搜行业文案库，project 看项目：这三个只读取。\n',
    'prepare 保存整套步骤，不提交；缺材料时返回要问用户的问题，一次转告。',
    'run 在用户明确要成品后执行；status 只查询；已就绪的步骤成功后再 run 往下走；result 取回真实文件。\n',
    '实时搜索是一个 discovery_search 步骤，也要 prepare 和 run；搜到的标题不是作品原文，选定的作品要用 extract 提取。',
    'source_copy 只用真实的原文编号和版本；copy_fission 之前先用 copy_save 存档。\n',
    '继续、恢复、重试都用原来的 flow_id，绝不为同一条视频从头另建流程。',
    'state 是 blocked 就走不下去了：用户要重做时，新流程只排没成功的步骤，已完成的用它 output 里的真实编号和文字接上。',
  ].join(''),
  parameters: {
    action: needed(choice('本次动作', ['catalog', 'search', 'project', 'prepare', 'run', 'status', 'result'])),
    section: choice('仅 catalog：要看的目录，先看 overview', sections),
    query: record('仅 search：行业文案库的条件', {
      industry_id: text('industries 目录中的行业编号'),
      keyword: text('关键词，不超过100字', { maxLength: 100 }),
      keyword_scope: choice('all 搜标题和正文，title 只搜标题', ['all', 'title']),
      opc: flag('true 搜跨行业的通用内容'),
      favorites: flag('true 只搜本账号收藏的'),
      limit: whole('每页条数，1至100', { minimum: 1, maximum: 100 }),
      offset: whole('从第几条开始，0至10000', { minimum: 0, maximum: 10_000 }),
    }),
    project_id: text('仅 project：要查看的项目编号'),
    name: text('仅 prepare：视频项目的名称'),
    steps: list(
      `仅 prepare：全部步骤，按先后排列，最多${MOST_STEPS}步`,
      record('一个步骤', {
        id: needed(text('小写的步骤标识，如 voice、avatar、finish；后面的步骤用 @标识.成果 引用它')),
        type: needed(choice('步骤类型；各类型要填什么见技能 morvia-video-creation', stepTypes)),
        input: record('本步骤的内容，只填该类型用到的字段', { ...stepFields }),
        project_id: text('已有项目的编号；加工以前的视频时要填，其他时候不填，沿用前面步骤的项目'),
      }),
    ),
    flow_id: text('prepare 返回的流程编号；继续和恢复都用它'),
    wait_seconds: whole('仅 status 和 result：最多等几秒，0至40；持续查询时填30', { minimum: 0, maximum: 40 }),
    save_local: flag('仅 result：默认 true，把成品存到本机并返回绝对路径'),
  },
  reads: ['catalog', 'search', 'project', 'status'],
}
