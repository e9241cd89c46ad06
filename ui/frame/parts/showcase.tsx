/*
 * Renders a board with the interface parts in their various states, so they can be looked at and
 * tried together. Each section is a component with its own local state and sample data; nothing
 * here calls a server. The parts come through the shared index, the drawings from their own, and
 * notices go through the `toast` store, which the Toaster mounted at the root displays. At the end
 * the sections are mounted into the page's `app` element.
 */
import { ArrowRight, Copy, Ellipsis, ImagePlus, Pencil, Plus, RefreshCw, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { Drawing, drawingNames, industryNames, industryScene, PersonaPortrait, personas } from '../drawings/index.ts'
import { toast } from '../notices/toasts.ts'
import * as Parts from './index.ts'
import './showcase.css'

/**
 * Taken from the namespace so that JSX can use the bare names. It goes through the index on
 * purpose of use: a part that the index doesn't export can't be shown here. A new part has to be
 * added both there and to this list before a section can draw it.
 */
const {
  Button,
  Checkbox,
  Choices,
  ConfirmDialog,
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
  EditableScriptCell,
  EmptyFace,
  FailedFace,
  Field,
  Input,
  LazyPicture,
  LoadingFace,
  Menu,
  MenuContent,
  MenuItem,
  MenuLabel,
  MenuSeparator,
  MenuTrigger,
  NativeSelect,
  NativeTitleBar,
  Pager,
  ProductLogo,
  Progress,
  Radios,
  ReferenceThumbs,
  ScriptTable,
  SearchInput,
  Segments,
  Select,
  SelectContent,
  SelectItem,
  SelectTrigger,
  SelectValue,
  SideSheet,
  SideSheetContent,
  SideSheetHeader,
  SideSheetTitle,
  SideSheetTrigger,
  Slider,
  Spinner,
  Tab,
  Table,
  TabList,
  TabPanel,
  Tabs,
  Textarea,
  Toaster,
  Tool,
  TooltipProvider,
  UploadField,
} = Parts

/**
 * The frame around each section; `wide` only adds a class, so the width itself is left to the
 * stylesheet.
 */
const Sheet = ({ title, wide, children }: { title: string; wide?: boolean; children: ReactNode }) => (
  <section className={wide ? 'sheet wide' : 'sheet'}>
    <h2>{title}</h2>
    {children}
  </section>
)

/**
 * `as const` keeps the literal names; as plain strings they would not fit a `variant` prop that
 * takes a fixed set of names.
 */
const variants = ['default', 'secondary', 'outline', 'destructive', 'ghost', 'link'] as const

/**
 * Each variant yields a flat run of five children: its name, then the button at rest, busy,
 * disabled and small. Six variants make 30 children of one container, with no element per row, so
 * adding a state here changes the length of each row and the layout must follow. The numbered
 * keys, such as `ghost1` to `ghost4`, keep the siblings in a run apart.
 */
const Buttons = () => (
  <Sheet title="按钮">
    <div className="states">
      {variants.map(variant => [
        <code key={variant} className="small quiet">
          {variant}
        </code>,
        <Button key={`${variant}1`} variant={variant}>
          生成配音
        </Button>,
        <Button key={`${variant}2`} variant={variant} busy>
          正在生成
        </Button>,
        <Button key={`${variant}3`} variant={variant} disabled>
          生成配音
        </Button>,
        <Button key={`${variant}4`} variant={variant} size="sm">
          <Plus className="icon" />
          小按钮
        </Button>,
      ])}
    </div>
    <div className="beside">
      <Button size="lg">
        开始创作
        <ArrowRight className="icon" />
      </Button>
      <Button asChild variant="outline">
        <a href="#there">像按钮的链接</a>
      </Button>
      <Button variant="outline" busy>
        <RefreshCw className="icon" />
        刷新
      </Button>
      <Button variant="outline">
        <RefreshCw className="icon" />
        刷新
      </Button>
      <Tool label="刷新">
        <RefreshCw className="icon" />
      </Tool>
      <Tool label="正在刷新" busy>
        <RefreshCw className="icon" />
      </Tool>
      <Tool label="复制" className="filled">
        <Copy className="icon" />
      </Tool>
      <Button size="icon" aria-label="添加">
        <Plus className="icon" />
      </Button>
    </div>
  </Sheet>
)

/**
 * Shows fields with hints, errors and disabled controls. Most inputs are uncontrolled: they start
 * from `defaultValue` and keep their own text. The messages are fixed samples, so the phone error
 * stays when the number is corrected, and `9/100` is part of the label, matching the nine
 * characters the text starts with, and doesn't count along.
 */
function Fields() {
  // Names of the files last handed over by the first upload field, joined with 、 for the line at
  // the bottom; a new choice replaces the old text. The `check` there returns a message to refuse
  // a file and undefined to accept it. Its limit is decimal: 5,000,000 bytes pass, 5,000,001
  // don't.
  const [files, setFiles] = useState('')
  return (
    <Sheet title="填写">
      <div className="two">
        <Field label="作品名称" hint="最多 80 个字">
          <Input placeholder="请输入作品名称" />
        </Field>
        <Field label="手机号" error="请输入 11 位手机号">
          <Input defaultValue="1385712" />
        </Field>
        <Field label="所属行业">
          <NativeSelect>
            <option>茶饮咖啡烘焙</option>
            <option>餐饮</option>
          </NativeSelect>
        </Field>
        <Field label="声音">
          <Select>
            <SelectTrigger>
              <SelectValue placeholder="请选择声音" />
            </SelectTrigger>
            <SelectContent>
              <SelectItem value="a">小满本人</SelectItem>
              <SelectItem value="b">温柔知性女声，语速偏慢，适合讲述很长很长的故事和产品介绍</SelectItem>
              <SelectItem value="c" disabled>
                暂不可用的声音
              </SelectItem>
            </SelectContent>
          </Select>
        </Field>
        <Field label="表达名称">
          <Input defaultValue="自然表达" disabled />
        </Field>
        <Field label="搜索">
          <SearchInput placeholder="搜索顾客" />
        </Field>
      </div>
      <Field
        label={
          <>
            补充表达<small className="push">9/100</small>
          </>
        }
        hint="可选"
      >
        <Textarea defaultValue="像与朋友面对面说话" />
      </Field>
      <div className="two">
        <UploadField
          label="上传门店图片"
          hint="支持JPG、PNG格式，最大5MB"
          icon={<ImagePlus className="icon" />}
          accept="image/*"
          multiple
          check={file => (file.size > 5_000_000 ? '图片不能超过 5MB' : undefined)}
          onFiles={list => setFiles(list.map(file => file.name).join('、'))}
        />
        <UploadField label="上传视频" hint="支持MP4格式" error="视频读取失败，请重新选择" onFiles={() => {}} />
        <UploadField label="上传音频" hint="先选择声音" disabled onFiles={() => {}} />
      </div>
      <p className="quiet">{files}</p>
    </Sheet>
  )
}

/**
 * Shows the controls for choosing, all of them controlled except the tabs, which start from
 * `defaultValue` and keep their own state.
 */
function Values() {
  // One flag drives several boxes, so they move together. The last switch shows the opposite: it
  // starts off, and turning it on passes true, which sets the flag to false and clears the
  // agreement and the other switch.
  const [on, setOn] = useState(true)
  // The slider moves in steps of 0.1, where sums of fractions can carry a long tail; `toFixed(1)`
  // keeps the label short, as in 1.2×.
  const [speed, setSpeed] = useState(1.2)
  const [mood, setMood] = useState('自然')
  const [force, setForce] = useState('正常')
  const [part, setPart] = useState('全部下载')
  // Turns texts into options whose value and label are the same: `named('轻柔', '正常')` gives two
  // objects, the first with 轻柔 as both. The values must differ within a group, since the value
  // alone tells which option is chosen.
  const named = <Value extends string>(...names: Value[]) => names.map(value => ({ value, label: value }))
  return (
    <Sheet title="选择">
      <div className="two">
        <div className="stack">
          <Checkbox label="我已阅读并同意" checked={on} onChange={setOn} />
          <Checkbox label="同时保存当前声音" checked={false} disabled onChange={setOn} />
          <Checkbox label="剪辑气口" role="switch" checked={on} onChange={setOn} />
          <Checkbox label="背景音乐" role="switch" checked={!on} onChange={value => setOn(!value)} />
        </div>
        <Radios label="下载范围" value={part} options={named('全部下载', '仅封面', '仅视频')} onChange={setPart} />
      </div>
      <Segments label="力度" value={force} options={named('轻柔', '正常', '有力')} onChange={setForce} />
      <Choices
        label="情绪"
        value={mood}
        options={named('自然', '平静', '激动', '轻声细语', '高兴')}
        onChange={setMood}
      />
      <Field
        label={
          <>
            语速<b className="push">{speed.toFixed(1)}×</b>
          </>
        }
      >
        <Slider value={speed} min={0.5} max={2} step={0.1} onChange={setSpeed} />
      </Field>
      <Tabs defaultValue="whole">
        <TabList>
          <Tab value="whole">完整配音</Tab>
          <Tab value="try">试听</Tab>
          <Tab value="off" disabled>
            历史
          </Tab>
        </TabList>
        <TabPanel value="whole">完整配音在这里。</TabPanel>
        <TabPanel value="try">先听一句。</TabPanel>
      </Tabs>
    </Sheet>
  )
}

/**
 * Shows what opens above the page: dialogs, a side sheet, a menu, a confirmation and notices. The
 * dialogs, sheet and menu hold their own open state through their triggers; only the confirmation
 * is steered from here. The dialog with forty paragraphs is there to show one taller than the
 * window.
 */
function Over() {
  // One value instead of several flags, so that busy and failed can't hold together. All but `no`
  // keep the confirmation open; cancelling returns to `no`.
  const [asked, setAsked] = useState<'no' | 'open' | 'busy' | 'failed'>('no')
  // Plays a deletion that fails, and deletes nothing. Confirming goes from `open` to `busy` and
  // after 1.5 seconds to `failed`, where the dialog stays open with its error. Confirming again
  // starts from `busy`, which takes the error away while it waits.
  const remove = () => {
    setAsked('busy')
    setTimeout(() => setAsked('failed'), 1500)
  }
  return (
    <Sheet title="浮在上面的">
      <div className="beside" style={{ flexWrap: 'wrap' }}>
        <Dialog>
          <DialogTrigger asChild>
            <Button variant="outline">弹窗</Button>
          </DialogTrigger>
          <DialogContent>
            <DialogHeader>
              <DialogTitle>添加声音</DialogTitle>
              <DialogDescription>录一段话，或上传一段录音。</DialogDescription>
            </DialogHeader>
            <Field label="名称">
              <Input />
            </Field>
            <Field label="场景">
              <Select>
                <SelectTrigger>
                  <SelectValue placeholder="请选择" />
                </SelectTrigger>
                <SelectContent>
                  <SelectItem value="a">口播</SelectItem>
                  <SelectItem value="b">直播</SelectItem>
                </SelectContent>
              </Select>
            </Field>
            <DialogFooter>
              <DialogClose asChild>
                <Button variant="outline">取消</Button>
              </DialogClose>
              <Button onClick={() => toast.success('声音已添加')}>保存</Button>
            </DialogFooter>
          </DialogContent>
        </Dialog>
        <Dialog>
          <DialogTrigger asChild>
            <Button variant="outline">很长的弹窗</Button>
          </DialogTrigger>
          <DialogContent>
            <DialogHeader>
              <DialogTitle>用户协议</DialogTitle>
            </DialogHeader>
            {Array.from({ length: 40 }, (_, line) => (
              <p key={String(line)}>第 {line + 1} 条：请在使用前仔细阅读每一条内容。</p>
            ))}
          </DialogContent>
        </Dialog>
        <SideSheet>
          <SideSheetTrigger asChild>
            <Button variant="outline">侧边栏</Button>
          </SideSheetTrigger>
          <SideSheetContent>
            <SideSheetHeader>
              <SideSheetTitle>顾客标签</SideSheetTitle>
            </SideSheetHeader>
            <Checkbox label="老顾客" checked onChange={() => {}} />
          </SideSheetContent>
        </SideSheet>
        <Button variant="outline" onClick={() => setAsked('open')}>
          确认
        </Button>
        <Menu>
          <MenuTrigger asChild>
            <Tool label="更多">
              <Ellipsis className="icon" />
            </Tool>
          </MenuTrigger>
          <MenuContent align="start">
            <MenuLabel>作品</MenuLabel>
            <MenuItem>
              <Pencil className="icon" />
              重命名
            </MenuItem>
            <MenuItem disabled>
              <Copy className="icon" />
              复制
            </MenuItem>
            <MenuSeparator />
            <MenuItem destructive>
              <Trash2 className="icon" />
              删除
            </MenuItem>
          </MenuContent>
        </Menu>
      </div>
      <div className="beside" style={{ flexWrap: 'wrap' }}>
        <Button variant="ghost" onClick={() => toast.info('请在桌面客户端检查更新')}>
          info
        </Button>
        <Button variant="ghost" onClick={() => toast.success('作品已删除')}>
          success
        </Button>
        <Button variant="ghost" onClick={() => toast.warning('素材较大，上传可能需要几分钟')}>
          warning
        </Button>
        <Button
          variant="ghost"
          onClick={() =>
            toast.error('退出失败，请检查网络后重试', {
              description: '账号仍保持登录，没有内容丢失。',
              action: { label: '重试', run: () => toast.success('已退出') },
            })
          }
        >
          error
        </Button>
      </div>
      <ConfirmDialog
        open={asked !== 'no'}
        title="删除此作品？"
        text="将删除「早安小满，第二只半价」的本机工程、云端工程和项目文件，无法恢复。已下载到下载目录的文件会保留。"
        confirmLabel="确认删除"
        destructive
        busy={asked === 'busy'}
        error={asked === 'failed' && '删除失败，请检查网络后重试'}
        onConfirm={remove}
        onCancel={() => setAsked('no')}
      />
    </Sheet>
  )
}

/**
 * Shows a plain table, a pager and a script table. The second row of the script table has a
 * disabled cell, and its remaining cells are empty so that the row still fills the four columns.
 * The column widths add up to 1100, above the script table's default minimum of 1000.
 */
function Lists() {
  // Counted from 1, up to the three pages given to the pager; the table above it doesn't change
  // with it.
  const [page, setPage] = useState(1)
  // Saved edits come back here and are shown again. The picture cell beside it ignores its
  // `onChange`, so it falls back to its placeholder after a save.
  const [line, setLine] = useState('每天早上六点，和睦路第一盏亮起来的灯，是我们小满面包房。')
  // Kept as text because the cell passes its draft on as typed. Saving "3" stores "3"; saving "0"
  // leaves "2.5", as the cell refuses numbers that aren't above zero.
  const [seconds, setSeconds] = useState('2.5')
  return (
    <Sheet title="列表与表格" wide>
      <Table>
        <thead>
          <tr>
            <th>作品</th>
            <th>状态</th>
            <th className="number">播放</th>
          </tr>
        </thead>
        <tbody>
          <tr>
            <td>
              <b>早安小满，第二只半价</b>
            </td>
            <td>
              <span className="badge done">已完成</span>
            </td>
            <td className="number">12,408</td>
          </tr>
          <tr>
            <td>
              <b>一只可颂的二十七层</b>
            </td>
            <td>
              <span className="badge now">
                <Spinner />
                生成中 62%
              </span>
            </td>
            <td className="number">—</td>
          </tr>
        </tbody>
      </Table>
      <div className="beside">
        <span className="quiet push">共 46 个作品</span>
        <Pager page={page} pages={3} onPage={setPage} />
      </div>
      <ScriptTable
        label="分镜脚本"
        columns={[
          { title: '画面', width: 260 },
          { title: '台词', width: 420 },
          { title: '时长', width: 160 },
          { title: '参考', width: 260 },
        ]}
      >
        <tr>
          <td>
            <EditableScriptCell label="画面" value="" onChange={() => {}} />
          </td>
          <td>
            <EditableScriptCell label="台词" value={line} onChange={setLine} />
          </td>
          <td>
            <EditableScriptCell label="时长" value={seconds} numeric suffix=" 秒" onChange={setSeconds} />
          </td>
          <td>
            <ReferenceThumbs
              items={[
                { id: 'a', label: '门店外景' },
                { id: 'b', url: 'missing.png', label: '可颂' },
              ]}
            />
          </td>
        </tr>
        <tr>
          <td>
            <EditableScriptCell label="画面" value="师傅揉面" disabled onChange={() => {}} />
          </td>
          <td />
          <td />
          <td />
        </tr>
      </ScriptTable>
    </Sheet>
  )
}

/**
 * Shows waiting, empty and failed states. The two pictures differ in one prop: without `src` the
 * cell only keeps its 16 / 9 place, while `missing.png` is meant to fail, so that the icon appears
 * in the same space. One progress bar has a value and the other none, for work whose extent isn't
 * known.
 */
const Faces = () => (
  <Sheet title="等待、没有、出错" wide>
    <div className="two">
      <div className="stack">
        <Progress value={46} label="生成阶段进度" />
        <Progress label="正在上传" />
        <LazyPicture alt="封面" ratio="16 / 9" />
        <LazyPicture alt="封面" ratio="16 / 9" src="missing.png" />
      </div>
      <EmptyFace
        title="还没有生成作品"
        text="提交创作后，可在这里查看图片、视频及生成进度。"
        action={<Button variant="secondary">开始创作</Button>}
      />
      <EmptyFace drawing="chat" title="暂无聊天记录" text="开始新的对话，探索更多可能" />
      <FailedFace title="作品加载失败，请重试" text="作品都还在，连上网络后再试一次。" onRetry={() => {}} />
      <LoadingFace label="正在加载作品" />
    </div>
  </Sheet>
)

/**
 * Draws whatever the name lists contain, so a drawing, persona or industry added there appears
 * here by itself. Portraits come at 96 and 24 pixels to compare the line weight at both sizes. The
 * two lists are separate arrays, so their equal keys don't clash.
 */
const Drawings = () => (
  <Sheet title="图画" wide>
    <div className="drawings">
      {drawingNames.map(name => (
        <Drawing key={name} name={name} />
      ))}
    </div>
    <div className="beside">
      <ProductLogo size={56} />
      {personas.map(persona => (
        <PersonaPortrait key={persona} persona={persona} size={96} />
      ))}
      {personas.map(persona => (
        <PersonaPortrait key={persona} persona={persona} size={24} />
      ))}
    </div>
    <div className="scenes">
      {industryNames.map(name => {
        // The capital letter is needed: JSX would take a lowercase name for an HTML tag. The
        // component comes from a fixed table, so a new render finds the same one and doesn't mount
        // the scene anew.
        const Scene = industryScene(name)
        return <Scene key={name} label={name} />
      })}
    </div>
  </Sheet>
)

/**
 * Null when the page has no such element; then nothing is mounted and no error is thrown.
 */
const root = document.getElementById('app')
if (root)
  createRoot(root).render(
    <TooltipProvider delayDuration={300}>
      <Toaster position="top-center" />
      <main className="board">
        <div className="wide">
          <NativeTitleBar>
            <a href="#home">
              <ProductLogo size={28} />
              Morvia AI
            </a>
          </NativeTitleBar>
        </div>
        <Buttons />
        <Values />
        <Fields />
        <Over />
        <Lists />
        <Faces />
        <Drawings />
      </main>
    </TooltipProvider>,
  )
