/*
 * Renders one panel for each entry of LEARNING_TABS, inside the scrolling tabs. The entry
 * 'knowledge_ids' becomes a multi-select over the given spaces, and the other entries become
 * Markdown fields. There, the tab's key is also the name of the form field that is read and
 * written, so a new entry needs a text field of the same name in the form data. Nothing is stored
 * here: values come from data and edits leave through change.
 */
import { ScrollTabs } from '#ui/kit/parts/index.ts'
import { type Catalogue, RecordMultiSelect, type StaffForm } from '../shared/form.tsx'
import { MarkdownLiteField } from '../shared/markdown/markdown-lite-editor.tsx'
import { LEARNING_TABS } from './places.ts'

type StaffKnowledgeSectionProps = StaffForm & { spaces: Catalogue }

/** The section "学习资料": what the staff member knows about the business. */
export const StaffKnowledgeSection = ({ data, change, spaces }: StaffKnowledgeSectionProps) => (
  <ScrollTabs label="学习资料" tabs={LEARNING_TABS}>
    {LEARNING_TABS.map(([key, label]) =>
      key === 'knowledge_ids' ? (
        <section key={key} data-tab={key} className="stack">
          <header>
            <h3>{label}</h3>
            <p className="quiet">选择该 AI 接待时可调用的知识库；多选；内容在「知识库管理」中维护</p>
          </header>
          <RecordMultiSelect
            label={label}
            placeholder="请选择业务知识"
            catalogue={spaces}
            value={data.knowledge_ids}
            onChange={ids => change('knowledge_ids', ids)}
          />
        </section>
      ) : (
        <section key={key} data-tab={key} data-guide={key} className="stack">
          <header>
            <h3>{label}</h3>
            {key === 'terminology' && <p className="quiet">把容易被误读的业务名词集中说明</p>}
          </header>
          <MarkdownLiteField label={label} value={data[key]} onChange={value => change(key, value)} />
        </section>
      ),
    )}
  </ScrollTabs>
)
