/*
 * Puts the shapes of a page together: a head, a card grid, a failure notice, a video player and a
 * step footer. The industry choice has two stages: the page shows the settled choice, while the
 * dialog edits a draft that is copied over only on confirmation. Both use the same card grid with
 * different names, selection and setter. A picked video file becomes an object URL that feeds the
 * player.
 */
import { Trash2 } from 'lucide-react'
import { createElement, useState } from 'react'
import { type IndustryName, industryNames, industryScene } from '../../drawings/index.ts'
import {
  Button,
  ChoiceDialog,
  Failure,
  MediaCard,
  MediaGrid,
  PageHead,
  StepFooter,
  Tool,
  UploadField,
} from '../index.ts'
import { VideoPlayer } from '../player/index.ts'
import { Sheet } from './sheet.tsx'

type CardsProps = { names: readonly IndustryName[]; chosen: string | undefined; onChoose(name: string): void }

/**
 * Position decides the extras: the second name gets a badge and the third a delete tool, while the
 * other cards get false for both. A list shorter than that simply has no such card.
 */
const Cards = ({ names, chosen, onChoose }: CardsProps) => (
  <MediaGrid label="行业" least={160}>
    {names.map(name => (
      <MediaCard
        key={name}
        picture={createElement(industryScene(name))}
        ratio="16 / 9"
        title={name}
        text="示例场景"
        badge={name === names[1] && '00:15'}
        chosen={name === chosen}
        onClick={() => onChoose(name)}
        tools={
          name === names[2] && (
            <Tool label={`删除${name}`}>
              <Trash2 className="icon" />
            </Tool>
          )
        }
      />
    ))}
  </MediaGrid>
)

export function Shapes() {
  const [chosen, setChosen] = useState<string | undefined>(industryNames[0])
  // Also says whether the dialog is open: undefined means closed. The head's button copies the
  // settled choice in, so the dialog starts with that card marked.
  const [draft, setDraft] = useState<string>()
  // Also the player's key, so picking another file mounts a fresh player instead of passing a new
  // source to the old one. An empty pick gives undefined and leaves the player without a source.
  const [video, setVideo] = useState<string>()
  return (
    <Sheet title="每个页面的形状" wide>
      <PageHead
        title="选择行业"
        description="标题下的一句话说明这一页做什么。"
        actions={
          <Button variant="outline" size="sm" onClick={() => setDraft(chosen)}>
            全部行业
          </Button>
        }
      />
      <Cards names={industryNames.slice(0, 6)} chosen={chosen} onChoose={setChosen} />
      <div className="two">
        <div className="stack">
          <Failure
            title="暂时无法读取作品"
            cause="云端连接中断。"
            action={
              <Button variant="outline" size="sm">
                重试
              </Button>
            }
          />
          <UploadField
            label="选一段视频试试播放器"
            accept="video/*"
            onFiles={([file]) => setVideo(file && URL.createObjectURL(file))}
          />
        </div>
        <div style={{ height: 240 }}>
          <VideoPlayer key={video} label="示例视频" src={video} times />
        </div>
      </div>
      <StepFooter reason="请先选择声音">
        <Button variant="outline">上一步</Button>
        <Button disabled>生成配音</Button>
      </StepFooter>
      {draft && (
        <ChoiceDialog
          title="选择行业"
          text="确认之前，选择只是草稿。"
          note={`已选：${draft}`}
          confirmLabel="使用这个行业"
          onConfirm={() => {
            setChosen(draft)
            // Closes the dialog. React batches both updates, so the page shows the new choice in
            // the same render that removes the dialog.
            setDraft(undefined)
          }}
          onClose={() => setDraft(undefined)}
        >
          <Cards names={industryNames} chosen={draft} onChoose={setDraft} />
        </ChoiceDialog>
      )}
    </Sheet>
  )
}
