import { useRef } from 'react'
import { Field, Input, Segments, Tab, TabList, TabPanel, Tabs, Textarea } from '#ui/kit/parts/index.ts'
import { useGrowthPage } from '../page/context.ts'
import { briefTabs } from './settings.ts'
import { TopicBrief } from './topics.tsx'
import { useWriterSettings } from './use-settings.ts'

/** What the article is to be about: a suggested topic, the user's own words, or an article to imitate. */
export function BriefTabs() {
  const page = useGrowthPage()
  const [{ tab }, change] = useWriterSettings()
  const tabs = useRef<HTMLDivElement>(null)
  function open(place: string) {
    // In a small window what it opens lies below the edge.
    tabs.current?.scrollIntoView({ behavior: 'smooth' })
    page.set({ topic: null })
    change({ tab: briefTabs[Number(place)] })
  }
  return (
    <Tabs ref={tabs} className="brief" value={String(briefTabs.indexOf(tab))} onValueChange={open}>
      <TabList aria-label="写作方式">
        {briefTabs.map((each, place) => (
          <Tab key={each} value={String(place)}>
            {each}
          </Tab>
        ))}
      </TabList>
      <TabPanel value="0">
        <TopicBrief />
      </TabPanel>
      <TabPanel value="1">
        <OwnBrief />
      </TabPanel>
      <TabPanel value="2">
        <Imitation />
      </TabPanel>
    </Tabs>
  )
}

function OwnBrief() {
  const [{ title, angle, outline }, change] = useWriterSettings()
  return (
    <>
      <Field label="选题或写作方向" hint="写下想写的主题即可，角度和大纲可选；也可以在下方输入写作要求后开始。">
        <Textarea
          rows={2}
          placeholder="例如：新手怎样挑选适合自己的茶，也可以直接输入标题"
          value={title}
          onChange={({ target }) => change({ title: target.value.replace(/[\r\n]+/g, ' ') })}
        />
      </Field>
      <Field label="切入角度">
        <Input placeholder="从哪个角度展开…" value={angle} onChange={({ target }) => change({ angle: target.value })} />
      </Field>
      <Field label="内容大纲（可选）">
        <Textarea
          rows={4}
          placeholder="输入文章大纲..."
          value={outline}
          onChange={({ target }) => change({ outline: target.value })}
        />
      </Field>
    </>
  )
}

const sources = [
  { value: 'link', label: '粘贴文章链接' },
  { value: 'text', label: '直接粘贴文本' },
]

function Imitation() {
  const [{ remix, reference }, change] = useWriterSettings()
  const give = ({ target }: { target: { value: string } }) => change({ reference: target.value })
  return (
    <>
      <Segments
        label="参考来源"
        value={remix}
        options={sources}
        onChange={next => next !== remix && change({ remix: next, reference: '' })}
      />
      {remix === 'link' ? (
        <Field label="文章链接 *" hint="点击开始仿写后读取文章内容">
          <Input placeholder="粘贴微信公众号或其他文章链接..." value={reference} onChange={give} />
        </Field>
      ) : (
        <Field label="参考文章内容 *" hint={`${reference.length} 字符`}>
          <Textarea rows={8} placeholder="直接粘贴你想仿写的文章内容..." value={reference} onChange={give} />
        </Field>
      )}
    </>
  )
}
