import { Download, FileAudio, FileCode, FileImage, FileSpreadsheet, FileText, FileVideo } from 'lucide-react'
import { memo } from 'react'
import { LazyPicture } from '#ui/kit/parts/pictures.tsx'
import { extensionOf, type FileKind, fileAddress, fileKind } from '../files/addresses.ts'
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

/** A file that the helper hands over. */
export const FileCard = memo(({ item: { path, name } }: { item: ItemOf<'file'> }) => {
  const page = usePage()
  const sessionId = useSessionId()
  const kind = fileKind(path)
  const Icon = icons[kind]
  const address = fileAddress(sessionId, path)
  return (
    <div className="card file-card">
      <button type="button" className="row" onClick={() => page.openFile(sessionId, path, name)}>
        {kind === 'picture' ? <LazyPicture src={address} alt="" /> : <Icon className="icon" />}
        <span>
          <b>{name}</b>
          <small className="quiet">
            {words[kind]} · {extensionOf(path).toUpperCase()} · 点击查看
          </small>
        </span>
      </button>
      <a className="button outline sm" href={address} download={name}>
        <Download className="icon" />
        保存
      </a>
    </div>
  )
})
