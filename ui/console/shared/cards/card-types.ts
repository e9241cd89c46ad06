/** The kinds of cards that platforms send, by the name of their shop windows. */
export const CARD_TYPE_LABELS: Readonly<Record<string, string>> = {
  note_card: '小红书笔记卡',
  contact_card: '小红书名片卡',
  landing_card: '小红书落地卡',
  xhs_lead_card: '小红书留资卡',
  transaction_card: '小红书交易卡',
  question_card: '抖音问题引导卡',
  lead_card: '抖音留资卡',
  appointment_card: '抖音预约卡',
  collect_card: '抖音一键留电话',
  laike_lead_card: '抖音来客广告留资卡',
}
