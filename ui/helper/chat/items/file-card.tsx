import { Download, FileAudio, FileCode, FileImage, FileSpreadsheet, FileText, FileVideo } from 'lucide-react'
import { memo, useState } from 'react'
import { useNear } from '#ui/creation/media/use-near.ts'
import { LazyPicture } from '#ui/kit/parts/pictures.tsx'
import { VideoPlayer } from '#ui/kit/parts/player/index.ts'
import { extensionOf, type FileKind, fileAddress, fileKind } from '../file-addresses.ts'
import { phoneExport } from '../files/phone-export.ts'
import { usePage, useSessionId } from '../services/use-page.ts'
import type { ItemOf } from '../talk/item.ts'

const icons: Record<FileKind, typeof FileText> = {
  picture: FileImage,
  drawing: FileImage,
  video: FileVideo,
  sound: FileAudio,
  markdown: FileText,
  text: FileText,
  table: FileSpreadsheet,
  html: FileCode,
  other: FileText,
}
const words: Record<FileKind, string> = {
  picture: '图片',
  drawing: '图片',
  video: '视频',
  sound: '声音',
  markdown: '文档',
  text: '文本',
  table: '表格',
  html: '网页',
  other: '文件',
}

/** A video player in the conversation. Its height is fixed, so the layout doesn't shift once its size is known. */
function Film({ src, name }: { src: string; name: string }) {
  const [ratio, setRatio] = useState('9 / 16')
  const { near, watch } = useNear()
  return (
    <figure ref={watch} className="film" style={{ aspectRatio: ratio }}>
      <VideoPlayer
        label={name}
        src={near ? src : undefined}
        onSize={({ width, height }) => setRatio(`${width} / ${height}`)}
      />
    </figure>
  )
}

/** A file delivered by the helper. Pictures and videos are shown directly, others open with a click. */
export const FileCard = memo(({ item: { key, path, name } }: { item: ItemOf<'file'> }) => {
  const page = usePage()
  const sessionId = useSessionId()
  const kind = fileKind(path)
  const Icon = icons[kind]
  const address = fileAddress(sessionId, path)
  // A picture that the helper has changed keeps its path, under which the browser would show the earlier one again.
  const shown = `${address}?${key}`
  const open = () => page.openFile(sessionId, path, name)
  return (
    <div className="card file-card">
      {kind === 'video' && <Film src={shown} name={name} />}
      {kind === 'picture' && (
        <button type="button" className="seen" aria-label={`放大查看${name}`} onClick={open}>
          <LazyPicture src={shown} alt="" />
        </button>
      )}
      <button type="button" className="row" onClick={open}>
        <Icon className="icon" />
        <span>
          <b>{name}</b>
          <small className="quiet">
            {words[kind]} · {extensionOf(path).toUpperCase()} · 点击查看
          </small>
        </span>
      </button>
      {!phoneExport() && (
        <a className="button outline sm" href={address} download={name}>
          <Download className="icon" />
          保存
        </a>
      )}
    </div>
  )
})
