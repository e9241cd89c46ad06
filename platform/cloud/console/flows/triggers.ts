/** What can start a flow, in the order in which the editor offers it. */
export const triggers: Readonly<Record<string, string>> = {
  customer_message: '顾客发送消息',
  conversation_opened: '对话开启',
  conversation_ended: '对话结束',
  customer_enter: '顾客进入聊天窗口',
  agent_no_reply: '客服一段时间未响应',
  customer_no_reply: '顾客一段时间未响应',
  xhs_comment: '收到小红书评论',
  xhs_ad_info: '小红书广告留资',
  xhs_ad_enter: '小红书广告进线',
  video_comment: '视频号收到评论',
  video_follow: '视频号新增关注',
}
