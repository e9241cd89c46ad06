import { EmptyFace } from '#ui/kit/parts/index.ts'

/** What is asked of the writing assistant, and what it answers. */
export const Conversation = () => (
  <aside className="conversation" aria-label="写作对话">
    <EmptyFace
      drawing="chat"
      title="AI写作即将开放"
      text="选题、写作和改写正在制作。现在可以先自己写，排版、复制和导出都能用。"
    />
  </aside>
)
