/*
 * Renders the start of copy writing as three cards. The cards link to the same route and differ in
 * their `mode` search value, so the choice travels in the URL and not in component state.
 */
import { Link } from '@tanstack/react-router'
import { ArrowRight } from 'lucide-react'
import { ProductLogo } from '#ui/kit/parts/index.ts'
import { HookDrawing, IdeaDrawing, ReferenceDrawing } from './drawings.tsx'

/**
 * `mode` doubles as React key and search value, so it has to stay unique within the list.
 */
const ways = [
  { mode: 'reference', name: '爆款参考', text: '从行业爆款里，找到创作灵感', Lines: ReferenceDrawing },
  { mode: 'hooks', name: '钩子创作', text: '选个好开头，展开你的主题', Lines: HookDrawing },
  { mode: 'idea', name: '我有想法', text: '写下想法，或直接粘贴文案', Lines: IdeaDrawing },
] as const

export const Chooser = () => (
  <section className="copy-chooser">
    <header>
      <ProductLogo size={56} />
      <h1>这条视频，从哪里写起？</h1>
    </header>
    <div className="copy-ways">
      {ways.map(({ mode, name, text, Lines }) => (
        <Link key={mode} to="/industry" search={{ mode }} className="sheet">
          <svg className="drawing" viewBox="0 0 240 180" aria-hidden="true">
            <Lines />
          </svg>
          <h2>
            {name}
            <ArrowRight className="icon" />
          </h2>
          <p className="quiet phrases">{text}</p>
        </Link>
      ))}
    </div>
  </section>
)
