/*
 * Renders the introduction to the AI customer service: a hero, the capabilities with their
 * pictures, numbered steps and a closing call. The texts sit in two constant lists that the page
 * maps over, so wording and order change there and not in the markup. Two buttons set the same
 * state, which opens one contact dialog at the foot of the page. That dialog loads the presales
 * entry through the support hook and ends in a code to scan or a link opened by the desktop
 * bridge.
 */
import './intro.css'
import { ArrowRight, BookOpenText, Bot, Check, Handshake, Headset, Network } from 'lucide-react'
import { useState } from 'react'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { Button, Dialog, DialogContent, DialogTitle, LoadingFace } from '#ui/kit/parts/index.ts'
import { useSupportEntries } from '#ui/kit/support/support-entries.ts'
import { Scene, type SceneName } from './scenes.tsx'

/**
 * Read twice by the page: the hero takes just the feature and its icon, the articles take the
 * whole entry. The order here is the order on screen and gives the articles their numbers. The
 * feature doubles as the React key in both places, so two entries must not share one.
 */
const capabilities: {
  feature: string
  Icon: typeof Bot
  title: string
  advantage: string
  benefit: string
  details: [string, string, string]
  /**
   * Limited to the scenes that exist, so a misspelt name fails at type checking; the label beside
   * it becomes the picture's spoken description.
   */
  scene: SceneName
  label: string
}[] = [
  {
    feature: '多平台统一接待',
    Icon: Network,
    title: '咨询分散，接待不分散。',
    advantage: '把不同平台的对话与顾客资料汇聚到一个工作台，统一查看、分配与跟进。',
    benefit: '少切换几个后台，多接住一份客户需求。',
    details: ['多渠道聚合', '对话统一管理', '顾客资料沉淀'],
    scene: 'Channels',
    label: '来自不同平台的对话汇聚到同一个智能接待中心',
  },
  {
    feature: 'AI 业务知识库',
    Icon: BookOpenText,
    title: '懂你的业务，才答得专业。',
    advantage: '让 AI 学习产品资料、服务说明与常见问答，按业务知识和接待要求回应咨询。',
    benefit: '减少重复答疑，让团队传递一致的业务信息。',
    details: ['业务资料学习', '专属知识配置', '接待口径统一'],
    scene: 'Knowledge',
    label: '业务知识从资料库流向 AI 对话，帮助回答客户问题',
  },
  {
    feature: 'Agent 智能员工',
    Icon: Bot,
    title: '不止回答，更能推进下一步。',
    advantage: '为 AI 员工配置人设、技能与任务，识别客户意图、收集需求，并按条件触发业务动作。',
    benefit: '把一段咨询，变成可以继续跟进的生意线索。',
    details: ['客户意图识别', '需求信息收集', '智能任务触发'],
    scene: 'Agents',
    label: '多个智能 Agent 沿客户需求路径协作，完成识别、收集与任务处理',
  },
  {
    feature: '人机协同接待',
    Icon: Handshake,
    title: 'AI 接得住，人工接得上。',
    advantage: 'AI 处理常规咨询，人工可查看上下文、介入对话或转接同事，接手时延续已有沟通。',
    benefit: '把团队精力留给复杂需求与关键成交沟通。',
    details: ['人工随时介入', '对话上下文共享', '团队协作转接'],
    scene: 'Together',
    label: '商家与 AI 同伴在共享接待场景中交接客户对话',
  },
]

/**
 * The order is the numbering of the steps, and the first text of a pair is also its React key.
 * With "as const" each pair stays a tuple, so taking it apart gives two texts.
 */
const workflow = [
  ['汇聚咨询', '连接业务渠道，让客户对话集中进来。'],
  ['学懂业务', '配置知识、AI 员工与接待任务。'],
  ['智能接待', '解答问题，识别意图，收集需求。'],
  ['协同跟进', '人工接手关键沟通，延续客户关系。'],
] as const

/**
 * Turns a position counted from zero into a label of at least two digits: 0 gives "01", 3 gives
 * "04" and 9 would give "10".
 */
const numbered = (place: number) => `${place + 1}`.padStart(2, '0')

export function CustomerIntroPage() {
  const [contact, setContact] = useState(false)
  // Shared by the hero button and the closing one, so both lead to the same dialog.
  const ask = () => setContact(true)
  return (
    <div className="customer-intro">
      <section className="intro-hero">
        <div className="stack">
          <p className="kicker">
            <Headset className="icon" />
            Morvia AI · 社媒获客智能客服
          </p>
          <h1>
            让每一次咨询，
            <br />
            <em>都更接近成交。</em>
          </h1>
          <p className="lead">汇聚多平台对话，让 AI 带着你的业务知识接待、识别需求、执行任务。需要时，人工随时接手。</p>
          <Button size="lg" data-onboarding="customer" onClick={ask}>
            咨询 AI 客服方案
            <ArrowRight className="icon" />
          </Button>
          <ul className="features" aria-label="AI客服核心能力">
            {capabilities.map(({ feature, Icon }) => (
              <li key={feature}>
                <Icon className="icon" />
                {feature}
              </li>
            ))}
          </ul>
        </div>
        <Scene name="Hero" label="多平台对话汇入 AI 接待中心，知识库与智能 Agent 支持商家协同服务客户" />
      </section>

      <section className="stack">
        <p className="kicker">从接待到转化</p>
        <h2>一套完整的 AI 客服能力</h2>
        <p className="quiet">重复问题交给 AI，重要客户交给你。</p>
        <div className="capabilities">
          {capabilities.map(({ feature, Icon, title, advantage, benefit, details, scene, label }, place) => (
            <article key={feature}>
              <div className="picture">
                <Scene name={scene} label={label} />
                <span>{numbered(place)}</span>
              </div>
              <p className="kicker">
                <Icon className="icon" />
                {feature}
              </p>
              <h3>{title}</h3>
              <p className="quiet">{advantage}</p>
              <p className="beside">
                <Check className="icon" />
                {benefit}
              </p>
              <ul className="details">
                {details.map(detail => (
                  <li key={detail}>{detail}</li>
                ))}
              </ul>
            </article>
          ))}
        </div>
      </section>

      <section className="stack">
        <p className="kicker">让接待形成闭环</p>
        <h2>从第一句咨询，到下一次跟进</h2>
        <ol className="intro-steps">
          {workflow.map(([title, text], place) => (
            <li key={title}>
              <span className="kicker">{numbered(place)}</span>
              <b>{title}</b>
              <span className="quiet">{text}</span>
            </li>
          ))}
        </ol>
      </section>

      <section className="intro-end">
        <h2>把客户接待，变成生意的下一步。</h2>
        <p>为你的业务，搭建一支 AI 与人工协作的接待团队。</p>
        <Button size="lg" onClick={ask}>
          咨询专属方案
          <ArrowRight className="icon" />
        </Button>
      </section>
      <ContactDialog open={contact} onClose={() => setContact(false)} />
    </div>
  )
}

/**
 * Opening comes solely from the parent's state; a change to closed is handed to onClose, and a
 * change to open is ignored. As a constant it may stand below the page, which reads it when
 * rendering, after the module has run.
 */
const ContactDialog = ({ open, onClose }: { open: boolean; onClose(): void }) => (
  <Dialog open={open} onOpenChange={next => !next && onClose()}>
    <DialogContent aria-describedby={undefined}>
      <DialogTitle>联系Tamsi · 方案咨询</DialogTitle>
      <Contact />
    </DialogContent>
  </Dialog>
)

/** Fetches the contact of presales each time it is mounted. */
function Contact() {
  const support = useSupportEntries()
  // Holds failures that the support hook cannot know of: an image that did not load and a link
  // that did not open. It is declared before the early returns because hooks must run in the same
  // order on each render.
  const [error, setError] = useState('')
  const entry = support.entry('presales')
  const code = support.code('presales')

  if (support.loading) return <LoadingFace label="正在获取客服入口…" />
  // A local error wins over a failed fetch. The result is a text or false, so with no entry and no
  // failure the alert below falls back to its own wording that the entry is unavailable.
  const trouble = error || (support.failed && '暂时无法获取正式客服入口，请重试')
  if (!entry || trouble) {
    return (
      <div className="stack centered" role="alert">
        <p>{trouble || '正式客服入口暂不可用'}</p>
        <Button
          variant="secondary"
          onClick={() => {
            // Both steps are needed: the hook fetches again, while clearing the local text lets
            // the normal view return once that fetch succeeds.
            setError('')
            support.retry()
          }}
        >
          重试
        </Button>
      </div>
    )
  }
  // From here on the entry exists, so its url can be read. The image appears only for a code in
  // the "cloud" state; in other states the sentence and the button remain.
  return (
    <div className="stack centered">
      {code.state === 'cloud' && (
        <img
          className="support-code"
          src={code.url}
          alt="Tamsi正式客服二维码"
          draggable={false}
          onError={() => setError('二维码加载失败，请重试')}
        />
      )}
      <p>扫码联系Tamsi，了解AI客服方案</p>
      <Button
        onClick={() =>
          getDesktopBridge()
            .openCustomerService({ url: entry.url })
            .catch(() => setError('客服链接打开失败，请重试'))
        }
      >
        打开客服
      </Button>
    </div>
  )
}
