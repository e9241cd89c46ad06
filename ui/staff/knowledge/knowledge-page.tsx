/*
 * Lays out three tabs: knowledge spaces with their documents, reference notes and public tasks.
 * Opening a space puts its documents in the grid's place and adds the import menu to the page
 * head. The state sits in this component because its parts affect each other: the menu in the head
 * picks the import mode that SpaceView shows, and a change of tab closes the space. A failed load
 * of the spaces is reported below the tabs while there is no data to show.
 */
import { ChevronDown } from 'lucide-react'
import { useState } from 'react'
import type { SmartTask } from '#common/staff/tasks.ts'
import { useRecordCatalog } from '#ui/console/shared/requests/catalog.ts'
import {
  Button,
  Failure,
  Menu,
  MenuContent,
  MenuItem,
  MenuTrigger,
  PageHead,
  Tab,
  TabList,
  TabPanel,
  Tabs,
} from '#ui/kit/parts/index.ts'
import { PublicTaskList } from '../tasks/public-task-list.tsx'
import { IMPORT_WORDS, type ImportMode } from './documents/import-rules.ts'
import { SpaceView } from './documents/space-view.tsx'
import { ReferenceList } from './references/reference-list.tsx'
import { SpaceGrid } from './spaces/space-grid.tsx'
import type { KnowledgeSpace } from './spaces/spaces.ts'
import './knowledge.css'

/**
 * The keys are the tab values and the labels are what users see. Their order here is the order of
 * the tabs.
 */
const TABS = { spaces: '业务知识', references: '参考知识', tasks: '智能任务' } as const
type KnowledgeTab = keyof typeof TABS

type KnowledgePageProps = {
  /** A public task to edit at once. */
  initialTask?: SmartTask | null
}

/** The knowledge of the shop's AI staff: documents, notes, and public tasks. */
export function KnowledgePage({ initialTask = null }: KnowledgePageProps) {
  const spaces = useRecordCatalog('knowledge_space')
  // A task passed in selects the tasks tab at once, so that its editor is visible.
  const [tab, setTab] = useState<KnowledgeTab>(initialTask ? 'tasks' : 'spaces')
  // initialTask is read on the first render; a later change of the prop has no effect unless the
  // page is mounted anew.
  const [task, setTask] = useState(initialTask)
  // The space as it was when opened. Its id finds the current record in the catalog, and this copy
  // stands in while the catalog has no such record.
  const [opened, setOpened] = useState<KnowledgeSpace | null>(null)
  const [importing, setImporting] = useState<ImportMode | null>(null)
  // The space may have been renamed since it was opened.
  const space = opened && (spaces.data?.items.find(({ id }) => id === opened.id) ?? opened)

  // Runs on a change of tab and on a click on a tab. With 'spaces' active and a space open, a
  // click on that tab goes back to the grid; the task stays, since `next` equals `tab`.
  function choose(next: KnowledgeTab) {
    setTab(next)
    setOpened(null)
    // Otherwise the task's editor would open again with every change of tab.
    if (next !== tab) setTask(null)
  }
  return (
    <section className="knowledge-page" aria-label="知识与素材">
      <PageHead
        title="知识与素材"
        actions={
          space && (
            <Menu>
              <MenuTrigger asChild>
                <Button>
                  新增知识
                  <ChevronDown className="icon" />
                </Button>
              </MenuTrigger>
              <MenuContent align="end">
                {(['table', 'text'] as const).map(mode => (
                  <MenuItem key={mode} onSelect={() => setImporting(mode)}>
                    <span className="words">
                      <b>{IMPORT_WORDS[mode].title}</b>
                      <span className="small quiet">{IMPORT_WORDS[mode].entry}</span>
                    </span>
                  </MenuItem>
                ))}
              </MenuContent>
            </Menu>
          )
        }
      />
      <Tabs className="knowledge-tabs" value={tab} onValueChange={next => choose(next as KnowledgeTab)}>
        <TabList aria-label="知识与素材">
          {Object.entries(TABS).map(([id, label]) => (
            // A click on the active tab returns to its first page.
            <Tab key={id} value={id} onClick={() => choose(id as KnowledgeTab)}>
              {label}
            </Tab>
          ))}
        </TabList>
        <TabPanel value="spaces">
          {space ? (
            <SpaceView
              key={space.id}
              space={space}
              importing={importing}
              onImported={() => setImporting(null)}
              onBack={() => setOpened(null)}
            />
          ) : (
            <SpaceGrid spaces={spaces.data?.items} onOpen={setOpened} />
          )}
        </TabPanel>
        <TabPanel value="references">
          <ReferenceList />
        </TabPanel>
        <TabPanel value="tasks">
          <PublicTaskList initialEdit={task ?? undefined} />
        </TabPanel>
      </Tabs>
      {tab === 'spaces' && spaces.error && !spaces.data && (
        <Failure
          title="暂时无法读取知识空间"
          cause={spaces.error.message}
          action={
            <Button variant="outline" size="sm" onClick={() => void spaces.refetch()}>
              重试
            </Button>
          }
        />
      )}
    </section>
  )
}
