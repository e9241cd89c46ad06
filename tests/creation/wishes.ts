import { join } from 'node:path'
import { filmed } from '../support/films.ts'
import { button, press } from '../support/moves.ts'
import { type RunningProgram, samples } from '../support/program.ts'
import { open, type Sight } from './patient-user.ts'

/** A result that the soak's user orders, and what it costs. */
export type Wish = Sight & {
  name: string
  /** The path of the ordering request. */
  path: string
  /** The kind of each charge. */
  cost: readonly string[]
  /** The cloud never refuses it: the next press would rightly order something new, or what was typed would be gone. */
  unrefused?: true
  /** Changes the input, so that the order differs from all earlier ones; `text` is unique. */
  prepare?(program: RunningProgram, text: string): Promise<unknown>
}

const jobs = '/v1/jobs'
const field = ({ page }: RunningProgram, name: string) => page.getByRole('textbox', { name, exact: true })

/** Switches to the project for filmed people or for photos. */
async function openKind(program: RunningProgram, kind: 'film' | 'photo') {
  const name = kind === 'film' ? '视频数字人类型' : '图片数字人'
  await open(program, '/avatar')
  await press(program, name)
  if (kind === 'film') await program.page.getByRole('menuitem', { name: /^免训练数字人/ }).click()
  await program.page.getByRole('button', { name, pressed: true }).waitFor()
  await open(program, '/avatar')
}

/** Selects a person, and confirms that this discards an earlier video. */
async function choosePerson(program: RunningProgram, name: RegExp) {
  const agree = button(program, '继续更换')
  await press(program, name)
  await agree
    .or(program.page.getByRole('button', { name, pressed: true }))
    .first()
    .waitFor()
  if (await agree.isVisible()) await agree.click()
}

const switchSound = (program: RunningProgram) => program.page.getByRole('switch', { name: '保留原声' }).click()

/** The orders that the soak repeats. */
export const round: readonly Wish[] = [
  {
    name: '配音',
    screen: '/voice',
    path: jobs,
    cost: ['voice'],
    async prepare(program, text) {
      await field(program, '配音文案').fill(text)
      await press(program, 'voice.wav')
    },
    buttons: ['生成配音', '查询本次结果'],
    result: 'workflow.artifacts.audio.id',
  },
  {
    name: '数字人',
    screen: '/avatar',
    path: jobs,
    cost: ['avatar'],
    prepare: program => choosePerson(program, /talk\.mp4.*单镜头/),
    buttons: ['仍然生成', '生成数字人', '重新生成', '查询本次结果'],
    result: 'workflow.artifacts.avatar.id',
  },
  {
    name: '包装',
    screen: '/effects',
    path: jobs,
    cost: ['effects'],
    buttons: ['确定', '生成成片', '重新生成', '查询本次结果'],
    result: 'workflow.artifacts.video.id',
  },
  {
    name: '标题',
    screen: '/cover',
    path: '/v1/text/generate',
    cost: ['title'],
    buttons: ['生成标题'],
    result: 'workflow.title',
  },
  {
    name: '封面',
    screen: '/cover',
    path: jobs,
    cost: ['cover'],
    buttons: ['生成封面', '重新生成', '查询本次结果'],
    result: 'workflow.artifacts.cover.id',
  },
  {
    name: '试听',
    screen: '/voice',
    path: jobs,
    cost: ['voice'],
    buttons: ['试听一句', '查询试听', '重试本次试听'],
    result: 'workflow.voicePreview.id',
  },
  {
    name: '换装',
    screen: '/avatar',
    path: jobs,
    cost: ['outfit'],
    async prepare(program, text) {
      await openKind(program, 'photo')
      await choosePerson(program, /^photo\.jpg/)
      await press(program, '选择服装')
      await press(program, '自定义服装')
      await field(program, '服装描述').fill(text)
    },
    buttons: ['替换服装', '查询本次结果', '选择服装'],
    result: 'workflow.artifacts.outfit.id',
  },
  {
    name: '一键成片',
    screen: '/copy',
    path: jobs,
    cost: ['voice', 'avatar', 'effects', 'title', 'cover'],
    unrefused: true,
    async prepare(program, text) {
      await openKind(program, 'film')
      await open(program, '/copy')
      await field(program, '文案内容').fill(text)
    },
    buttons: ['一键成片 · 查询本次结果', '确认并开始生成', '文案一键产出视频', '更多文案操作'],
    result: 'workflow.artifacts.cover.id',
  },
  {
    name: '提示词',
    screen: '/creative',
    path: '/v1/creation/prompt',
    cost: ['prompt'],
    prepare: (program, text) => field(program, '你的创意需求').fill(text),
    buttons: ['AI 优化提示词', '核对提示词'],
    result: 'candidate',
  },
  {
    name: '创意视频',
    screen: '/creative',
    path: '/v1/creation/jobs',
    cost: ['video_generate'],
    prepare: program => press(program, '采用此提示词'),
    buttons: ['生成短视频', '核对原生成请求'],
    result: 'selectedOutputId',
  },
  {
    name: 'AI导演',
    screen: '/commerce-director',
    path: '/v1/text/generate',
    cost: ['director_visual'],
    async prepare(program, text) {
      await open(program, '/product-video')
      if (await button(program, '下一步：AI导演').isDisabled())
        await program.page.getByLabel('选择商品图片').setInputFiles(join(samples, 'shop.jpg'))
      await field(program, '商品名称').fill(text.slice(0, 12))
      await button(program, '下一步：AI导演').and(program.page.locator(':enabled')).waitFor()
    },
    buttons: ['继续原策划', '查询原策划进度', '重新策划'],
    result: 'commerceDirector.script.theme',
  },
  {
    name: '走心视频，上一个没有回音',
    screen: '/heartfelt-make',
    path: jobs,
    cost: ['effects', 'effects'],
    unrefused: true,
    async prepare(program, text) {
      await open(program, '/heartfelt')
      await field(program, '走心文案正文').fill(text)
      await press(program, '确认文案，开始制作')
      await program.page.getByLabel('选择原始视频').setInputFiles(await filmed(program, '门店.mp4', 'blue', 12))
      const unanswered = program.cloud.order({ do: 'lose', when: 'after', method: 'POST', path: jobs })
      await press(program, '生成视频')
      await unanswered.met
      await switchSound(program)
    },
    buttons: ['生成视频'],
    result: 'heartfelt.output.jobId',
  },
  {
    name: '走心视频，换回上一个',
    screen: '/heartfelt-make',
    path: '/v1/jobs/by-key/<key>',
    cost: [],
    unrefused: true,
    prepare: switchSound,
    buttons: ['生成视频'],
    result: 'heartfelt.output.jobId',
  },
  {
    name: '文案裂变',
    screen: '/copy',
    path: '/v1/copy/history/<id>/fission',
    cost: ['fission'],
    async prepare(program) {
      // An empty project takes the variant without a question. A kill during that would leave it in the history only.
      await open(program, '/industry')
      await press(program, '新建项目')
    },
    // After a kill the list opens on the entry that waits.
    buttons: ['文案裂变', /^今天的第/, '历史文案', '更多文案操作'],
    result: 'workflow.copy',
  },
  {
    name: '账号采集',
    screen: '/ip-companion/center',
    path: '/v1/ip-companion/snapshots',
    cost: ['account_capture'],
    unrefused: true,
    async prepare(program, text) {
      await program.page.getByRole('tab', { name: '账号诊断' }).click()
      const account = field(program, '账号 ID 或主页链接')
      // A kill right after the last result leaves its request stored: asking for it once more settles that.
      while (!(await account.isEnabled()))
        await button(program, '查询原采集请求')
          .click({ timeout: 1000 })
          .catch(() => {})
      await account.fill(text)
    },
    buttons: ['查询原采集请求', '连接并采集', '账号诊断'],
    result: { element: '.diagnosis-head h2' },
  },
]
