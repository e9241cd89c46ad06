/*
 * Edits the steps that answer or interact on Xiaohongshu and WeChat Channels. Values come from the
 * node and go back as partial changes; the two reply forms share the text field of the send form,
 * and all three end with the same note.
 */
import type { VideoInteractNode, VideoReplyNode, XhsReplyNode } from '#common/channels/flows/records.ts'
import { Checkbox, ChecklistPicker, Field } from '#ui/kit/parts/index.ts'
import { Choice } from '../choice.tsx'
import { useEditing } from '../editing.ts'
import type { NodeFormProps } from './form.ts'
import { MessageText } from './send-form.tsx'

const note = <p className="small quiet">此动作可保存为停用配置，接通对应渠道事件与发送能力后才能启用。</p>

/**
 * Shows a fixed choice. With a single option there is nothing to switch to, so the handler is
 * empty and the node isn't changed.
 */
const onlyText = <Choice label="消息类型" value="text" options={[['text', '文本']]} onChange={() => {}} />

/**
 * A new reply mode clears text and knowledge bases in the same change, so no content of the former
 * mode stays behind. Going from specified to reference therefore empties the text as well,
 * although both use the same field. An empty mode also shows the text field, since ai alone leads
 * to the knowledge bases.
 */
export function XhsReplyForm({ node, change }: NodeFormProps<XhsReplyNode>) {
  const { knowledge_space = [] } = useEditing().resources
  return (
    <>
      {onlyText}
      <Choice
        label="回复方式"
        value={node.reply_mode}
        options={[
          ['', '选择回复方式'],
          ['specified', '指定内容'],
          ['reference', '参考话术'],
          ['ai', 'AI 智能'],
        ]}
        onChange={reply_mode => change({ reply_mode, text: '', knowledge_ids: [] })}
      />
      {node.reply_mode === 'ai' ? (
        <Field label="知识库">
          <ChecklistPicker
            label="评论回复知识库"
            placeholder="请选择知识库"
            empty="暂无可选项"
            missing="知识库已失效"
            clearable
            options={knowledge_space}
            value={node.knowledge_ids}
            onChange={knowledge_ids => change({ knowledge_ids })}
          />
        </Field>
      ) : (
        <MessageText text={node.text} onChange={text => change({ text })} />
      )}
      {note}
    </>
  )
}

export const VideoReplyForm = ({ node, change }: NodeFormProps<VideoReplyNode>) => (
  <>
    {onlyText}
    <MessageText text={node.text} onChange={text => change({ text })} />
    {note}
  </>
)

/**
 * The two flags are independent, so both, one or neither can be set.
 */
export const VideoInteractForm = ({ node, change }: NodeFormProps<VideoInteractNode>) => (
  <>
    <b>互动方式</b>
    <Checkbox label={'点赞\u3000给视频号主页第一个视频点赞'} checked={node.like} onChange={like => change({ like })} />
    <Checkbox
      label={'点小心心\u3000给视频号主页第一个视频点小心心'}
      checked={node.heart}
      onChange={heart => change({ heart })}
    />
    {note}
  </>
)
