/*
 * Renders the sheets for buttons, form fields and value pickers. The button sheet is stateless and
 * crosses a list of variants with a fixed set of conditions. Most fields keep their own text
 * through defaultValue or a placeholder, and only the names of picked files come back up to be
 * printed below. The pickers are controlled: each gets its value from state and reports a change
 * to a setter, and the checkboxes that can be changed share one boolean.
 */
import { ArrowRight, Copy, ImagePlus, Plus, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import {
  Button,
  Checkbox,
  Choices,
  Field,
  Input,
  NativeSelect,
  Radios,
  SearchInput,
  Segments,
  Select,
  SelectContent,
  SelectItem,
  SelectTrigger,
  SelectValue,
  Slider,
  Tab,
  TabList,
  TabPanel,
  Tabs,
  Textarea,
  Tool,
  UploadField,
} from '../index.ts'
import { Sheet } from './sheet.tsx'

/**
 * The const assertion keeps the literal strings, so each entry can be passed as a variant; without
 * it the array would be string[]. The order here is the order on the sheet.
 */
const variants = ['default', 'secondary', 'outline', 'destructive', 'ghost', 'link'] as const

/**
 * Each variant yields an array of five cells: its name, then a normal, a busy, a disabled and a
 * small button. Six variants make 30 cells, all direct children of one container, so adding a
 * condition adds a cell to each variant. The digit behind the variant keeps keys apart within an
 * array, as in ghost, ghost1 and ghost2. Buttons that show nothing but an icon need a label or
 * aria-label, since the icon gives them no readable name.
 */
export const Buttons = () => (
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
 * The picture upload checks each file by size: over 5,000,000 bytes returns the message, and
 * exactly 5,000,000 returns undefined, which means no objection. The limit is decimal, so a file
 * of 5 × 1024 × 1024 = 5,242,880 bytes is refused.
 */
export function Fields() {
  // Holds only the joined names, not the files. Picking a.png and b.png prints "a.png、b.png", and
  // the next pick replaces that text instead of adding to it.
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

export function Values() {
  // Shared by the checkboxes, so changing one moves the others. The last switch shows the opposite
  // and has to negate on the way back as well: while this is true it is off, and turning it on
  // reports true, stores false and clears the first checkbox and the other switch.
  const [on, setOn] = useState(true)
  // Must stay within the slider's 0.5 to 2. Steps of 0.1 can leave floating-point remainders, so
  // the label rounds with toFixed(1): 1.2000000000000002 reads as 1.2×.
  const [speed, setSpeed] = useState(1.2)
  // Has to equal the value of one of the options below, as must the two states after it; another
  // text would match no option.
  const [mood, setMood] = useState('自然')
  const [force, setForce] = useState('正常')
  const [part, setPart] = useState('全部下载')
  // Makes the option list from bare texts, with each text as both value and label: named('轻柔',
  // '正常') gives { value: '轻柔', label: '轻柔' } and { value: '正常', label: '正常' }. The type parameter
  // lets TypeScript infer the literal texts instead of plain string.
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
