/** What is asked of the writing assistant, and what it answers. */
export const Conversation = () => (
  <aside className="conversation" aria-label="写作对话">
    <h2>AI写作即将开放</h2>
    <p className="quiet phrases">选题、写作、配图和改写正在制作。现在可以先自己写，排版、复制和导出都能用。</p>
  </aside>
)
