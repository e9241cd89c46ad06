import './assets.css'

const uses = {
  film: '视频中的人脸和声音信息，用来制作数字人',
  photo: '照片中的人脸信息，用来制作数字人',
  voice: '录音中的声音信息，用来合成配音',
} as const

type ConsentNoteProps = {
  to: keyof typeof uses
  /** What is still missing, or how the upload stands. */
  status: string
}

/** Beside the button that saves a face or a voice: what it agrees to, as the user agreement promises to ask separately. */
export const ConsentNote = ({ to, status }: ConsentNoteProps) => (
  <div className="note consent">
    {status && <span role="status">{status}</span>}
    <p className="small">保存即表示你单独同意我们处理{uses[to]}；如果是别人的，你已取得本人的单独同意。</p>
  </div>
)
