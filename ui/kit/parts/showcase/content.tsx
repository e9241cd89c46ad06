/*
 * Renders lists, waiting and empty faces, and drawings as sheets with fixed sample content. Only
 * the list sheet keeps state: its pager and two of its script cells hand a new value to a setter,
 * and the next render passes it back down. The faces take constant props and handlers that do
 * nothing. The drawings are mapped from the name lists of the drawings module, so a name added
 * there appears here without an edit.
 */
import { useState } from 'react'
import {
  Drawing,
  drawingNames,
  industryNames,
  industryScene,
  ModeDrawing,
  modeDrawingNames,
  PersonaPortrait,
  personas,
} from '../../drawings/index.ts'
import {
  Button,
  EditableScriptCell,
  EmptyFace,
  FailedFace,
  LazyPicture,
  LoadingFace,
  Pager,
  ProductLogo,
  Progress,
  ReferenceThumbs,
  ScriptTable,
  Spinner,
  Table,
} from '../index.ts'
import { Sheet } from './sheet.tsx'

/**
 * The script cells cover several cases of EditableScriptCell: an empty value shows the
 * placeholder, a disabled cell can't be opened, and two cells store what is saved. The thumbnail
 * without a url shows just its icon, and one whose picture fails to load hides the image, so the
 * icon remains there too.
 */
export function Lists() {
  // Pages count from 1. With 3 pages, the pager disables its back button at 1 and its forward
  // button at 3, so page stays within 1 to 3.
  const [page, setPage] = useState(1)
  const [line, setLine] = useState('每天早上六点，和睦路第一盏亮起来的灯，是我们小满面包房。')
  // Kept as text because the cell edits and stores strings. Saving "3" shows "3 秒", where the
  // suffix is drawn by the cell and isn't part of the value; "0" or "abc" is dropped and 2.5
  // stays.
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

export const Faces = () => (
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
 * The portraits are mapped twice, at size 96 and at size 24. Both passes may use the persona as
 * key, since React needs keys to be unique only within one array.
 */
export const Drawings = () => (
  <Sheet title="图画" wide>
    <div className="drawings">
      {modeDrawingNames.map(name => (
        <ModeDrawing key={name} name={name} />
      ))}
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
        // JSX treats a lowercase tag as an HTML element, so the component needs a capitalised
        // variable before it can be rendered.
        const Scene = industryScene(name)
        return <Scene key={name} label={name} />
      })}
    </div>
  </Sheet>
)
