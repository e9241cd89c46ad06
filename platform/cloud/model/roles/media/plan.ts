/*
 * Turns a wish for a video or a photo edit into a plan, orders it and follows it until its results
 * can be handed over. `film` and `photoEdit` only describe the wish; `make` walks through
 * capabilities, assets, upload, prepare and generate, and `followPlan` then polls and fetches.
 * Each pass derives its position from the calls of the turn and returns one next step, so the
 * checks must stay in this order. `followPlan` can also be entered directly with the id of an
 * earlier plan.
 */
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { recordsIn } from '../../../core/route.ts'
import { businessOf, call, mayCall, type Talk, withoutFiles } from '../../talk.ts'
import type { Answer } from '../../writer.ts'
import { answerOf, errorOf, isUnchanged, picture, upload, use, used } from './tools.ts'

type Wish = {
  /** The kind of file that the user has to upload first. */
  material?: 'photo' | 'reference_image'
  /**
   * Text for the upload call when the user's words carry no picture; with an attached one,
   * `ASK_AGAIN` takes its place.
   */
  ask?: string
  taskOf(materialId: string): PlainRecord
}

/** Attached pictures aren't uploaded as materials, so the user has to pick the file again. */
const ASK_AGAIN = '制作要用到你附的这张照片，请在电脑弹出的窗口里再选一次。手机发来的照片，要先在电脑上点开、保存。'

/** From the capabilities to a plan, which is ordered without asking: the user wants the result. */
function make(talk: Talk, { material, ask, taskOf }: Wish): Answer {
  // Nothing is uploaded or prepared before this call has succeeded, so the user isn't asked for a
  // file in vain.
  const offered = used(talk, 'capabilities')
  if (!offered) return use('capabilities', {}, '好，我先看看现在能怎么做。')
  if (offered.failed) return { text: `现在还做不了。${errorOf(offered)}` }
  // Only whether the list was requested counts here. Its result isn't read, so a failed listing
  // doesn't stop the work.
  if (!used(talk, 'assets', { action: 'list' })) return use('assets', { action: 'list' })

  const isAttached = talk.words.includes('[图片：')
  // A wish without material, such as a creative video, skips the upload and carries an empty id,
  // which its `taskOf` ignores.
  const picked = material ? upload(talk, material, isAttached ? ASK_AGAIN : ask) : { id: '' }
  if ('ask' in picked) return picked.ask
  if ('none' in picked) return { text: picked.none }
  const prepared = used(talk, 'prepare')
  if (!prepared) return use('prepare', { tasks: [taskOf(picked.id)] })
  if (prepared.failed) return { text: `没能开始制作，也没有花额度。${errorOf(prepared)}` }

  const plan_id = String(answerOf(prepared).plan_id)
  // Matching on `plan_id` makes an order count only for this very plan. Once it is recorded, later
  // passes go on to polling instead of ordering again.
  if (!used(talk, 'generate', { plan_id })) return use('generate', { plan_id }, '材料齐了，开始制作。')
  return followPlan(talk, plan_id)
}

/**
 * A status outside this list, other than "ready", counts as still running. That includes "unknown"
 * and the text "undefined" of a task without a job.
 */
const ended = ['succeeded', 'failed', 'cancelled', 'rejected']

/** Polls a plan until it has ended and presents its results. Never orders a plan twice. */
export function followPlan(talk: Talk, plan_id: string): Answer {
  const look = used(talk, 'status', { plan_id })
  if (!look) return use('status', { plan_id })
  if (look.failed) return { text: `暂时查不到进度。${errorOf(look)}稍后问我一句“好了吗”，我接着查原来的任务。` }
  const jobs = recordsIn(answerOf(look).tasks).map(({ job }) => (isRecord(job) ? job : {}))
  const states = jobs.map(({ status }) => String(status))

  // The conversation broke off between planning and ordering.
  if (states.every(state => state === 'ready') && !used(talk, 'generate')) return use('generate', { plan_id })
  // One open job is enough to keep waiting: with "succeeded" and "running" the plan is polled
  // again, until `isUnchanged` sees the same result in the last four polls and the user gets a
  // text instead.
  if (states.some(state => !ended.includes(state) && state !== 'ready')) {
    if (!isUnchanged(talk, look)) return use('status', { plan_id })
    return {
      text: states.includes('unknown')
        ? '这份任务有没有送到，现在还不能确定。我没有再提交，不会重复花额度。过一会儿问我一句“好了吗”，我再查。'
        : '还在制作中，比平时慢一些。你先忙别的，过一会儿问我一句“好了吗”，我接着查，不会重新生成。',
    }
  }
  const fetched = used(talk, 'result', { plan_id })
  if (!fetched) return use('result', { plan_id })
  if (fetched.failed) return { text: `已经做好了，但暂时取不回来。${errorOf(fetched)}` }
  return handOver(talk, recordsIn(answerOf(fetched).outputs))
}

/** Shows pictures in the answer, and gives videos as files. */
function handOver(talk: Talk, outputs: PlainRecord[]): Answer {
  const made = outputs.filter(({ ready }) => ready === true)
  if (!made.length) return { text: '这次没有做成。你可以换一张图或换个说法，要重新做就告诉我。' }
  const saved = made.filter(({ local_path }) => typeof local_path === 'string')
  if (!saved.length) return { text: '已经做好了，但没能存到下载文件夹。问我一句“好了吗”，我只重新下载，不会再生成。' }
  const isFilm = ({ asset }: PlainRecord) => isRecord(asset) && asset.kind === 'video'
  // Videos are presented one per pass. The paths already presented in this turn are left out, so
  // the next pass takes the next video and the closing text comes after the last.
  const presented = talk.done.filter(({ name }) => name === 'present').map(({ input }) => input.path)
  const next = saved.find(output => isFilm(output) && !presented.includes(output.local_path))
  if (next) return call('present', { path: next.local_path, title: '成片.mp4' })
  const pictures = saved.filter(output => !isFilm(output)).map(({ local_path }) => picture('修改后的照片', local_path))
  if (pictures.length) return { text: [...pictures, '换好了，照片也存到了下载文件夹。'].join('\n\n') }
  return { text: '视频做好了，点一下就能播放。下载文件夹和“我的作品”里也各有一份。' }
}

/** A video of the store, of a product, or of what the user describes. */
export function film(talk: Talk): Answer {
  const { system } = talk
  // "做个视频" alone names no subject.
  const isBare = !talk.words.replace(
    /[请帮给我想要能不可以]|生成|做|拍|来|剪|[一条个段支]|短?视频|[吧吗呗，。！？!?\s]/g,
    '',
  )
  // This exact text also serves as the key by which the question is found again below, so both
  // uses must share the constant.
  const question = '想拍什么？选一个，或者直接说说画面。'
  // Earlier turns are searched too, with this turn's calls last, so the newest answer to the
  // question wins.
  const asked = [...(talk.before ?? []), ...talk.done].findLast(({ input }) => input.question === question)
  const [, told] = /^用户回答：(.+)/s.exec(asked?.result ?? '') ?? []
  if (isBare && !told && mayCall(talk, 'ask_user'))
    return call('ask_user', { question, choices: [{ label: '门店探店' }, { label: '商品展示' }] })
  if (isBare && !told) return { text: '想拍什么，跟我说一声就开始：门店、商品，或者你想好的画面。' }
  const words = isBare && told ? told : withoutFiles(talk.words)
  const { trade, products } = businessOf(system)
  // The store is tested first, so words that name both a store and a product give "store_visit".
  // Words that name neither become the prompt themselves.
  const mode = /探店|门店|店里/.test(words) ? 'store_visit' : /商品|产品/.test(words) ? 'product_showcase' : 'creative'
  if (mode === 'creative')
    return make(talk, {
      taskOf: () => ({
        type: 'video',
        mode,
        name: '创意视频',
        prompt: `竖屏短片，画面明亮自然。${words.slice(0, 800)}`,
      }),
    })
  const isStore = mode === 'store_visit'
  const about = (isStore ? trade : products) || (isStore ? '社区小店' : '店里的招牌商品')
  return make(talk, {
    material: 'reference_image',
    ask: isStore ? '请选一张门店的照片，画面会按它来做。' : '请选一张商品的照片，画面会按它来做。',
    taskOf: id => ({
      type: 'video',
      mode,
      name: isStore ? '探店视频' : '商品视频',
      commerce: { description: about.slice(0, 40), speechEnabled: false },
      materials: [{ asset_id: id, role: isStore ? 'background' : 'product' }],
    }),
  })
}

/** Changes the clothes or background of a person's photo. */
export const photoEdit = (talk: Talk): Answer =>
  make(talk, {
    material: 'photo',
    ask: '请选一张要改的人物照片。',
    taskOf: id => ({
      type: 'image_edit',
      name: '照片修改',
      reference_id: id,
      prompt: withoutFiles(talk.words).slice(0, 120),
      edit_target: /背景/.test(talk.words) ? 'background' : 'outfit',
    }),
  })
