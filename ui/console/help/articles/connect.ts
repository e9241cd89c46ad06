import { channelPlatforms } from '#common/console/platforms.ts'
import { code, flow, items, settings, steps, table, text, type WrittenArticle } from '../content.ts'

const webhook = settings('webhook')
const api = settings('api')

export const connect: WrittenArticle[] = [
  {
    id: 'webhooks',
    title: '把新客资推送到群里',
    summary: '顾客留下电话，工作群马上知道。',
    sections: [
      flow(
        '以飞书群为例',
        ['建机器人', '选事件', '填地址', '选内容', '查日志'],
        '在飞书群里添加自定义机器人，复制它的地址。钉钉、企业微信和Lark也一样。',
        '打开“设置 → Webhooks”，点“添加 Webhook”，写好名称，订阅事件选“顾客成为客资”。',
        '推送平台选“飞书”，把地址粘贴到“推送至 URL”。',
        '要自己决定消息里有什么，在推送字段里选“自定义”，打开需要的几项，再点“确定”。',
        '下一位顾客留资后，点“日志”看推送结果；明确失败的可以点“重试”。',
      ),
      table(
        '还能订阅哪些事件',
        ['事件', '可以推送到'],
        ['顾客成为客资', '群机器人、EC、自定义地址'],
        ['更新顾客', '群机器人、EC、自定义地址'],
        ['顾客发送消息、抖音进线事件', '自定义地址'],
        ['生成AI印象、对话结束', '自定义地址'],
        ['渠道账号状态变更', '自定义地址'],
      ),
    ],
    target: webhook,
    related: ['webhook-protocol', 'service-notification', 'mobile'],
  },
  {
    id: 'service-notification',
    title: '微信服务号通知',
    summary: '目前只能保存，先用群机器人代替。',
    sections: [
      text(
        '现在还收不到通知',
        '在Webhooks里可以为“顾客成为客资”和“渠道账号状态变更”选择微信服务号，并勾选要通知的客服。但服务号通知还没有开通，保存后保持关闭，不会发送任何消息。',
        '想马上知道有新客资，请改用飞书、钉钉或企业微信的群机器人，并把需要通知的同事加进群。账号授权是否失效，目前要到“设置 → 新媒体平台”里查看，或推送到自己的系统。建议每周看一次账号状态，别等顾客找不到人才发现。',
      ),
    ],
    target: webhook,
    related: ['webhooks', 'channel-overview'],
  },
  {
    id: 'webhook-protocol',
    title: '接收推送并验证签名',
    summary: '给开发人员：怎样确认推送是真的。',
    sections: [
      items(
        '接收地址要做到',
        '使用公开的HTTPS地址，接收POST方法的JSON数据。',
        '先用收到的原始字节验证签名，再解析JSON。解析后重新生成的文字可能已经变了。',
        '处理成功返回HTTP 200；耗时的工作放到返回之后再做。',
        '点Webhook列表里的钥匙图标可以看到密钥，每条配置都不同，不要写进网页或发到群里。',
      ),
      code(
        '签名的计算方法',
        '收到的签名 = 请求头 X-Morvia-Signature',
        '算出的签名 = SHA1(请求体原始字节 + Webhook 密钥)',
        '',
        '两者相同  → 处理数据，返回 200',
        '两者不同  → 不处理',
      ),
    ],
    target: webhook,
    related: ['webhooks', 'api-sign'],
  },
  {
    id: 'api-start',
    title: '准备使用开放API',
    summary: '生成密钥，交给开发人员读取消息。',
    sections: [
      steps(
        '拿到接口密钥',
        '打开“设置 → API”，点“生成密钥”。已经有密钥时会直接显示，不用再生成。',
        '复制app_key；点眼睛图标显示secret_key后，再复制它。',
        '点“帮助文档”，把其中的请求说明连同密钥一起交给开发人员。请当面或用密码工具传递密钥。',
        '让开发人员先读取最近一小时的消息，能读到再接入正式系统。',
        '不再使用或怀疑泄露时点“删除”。用这组密钥的程序会立刻不能访问，换上新密钥才会恢复。',
      ),
    ],
    target: api,
    related: ['api-sign', 'api-messages', 'webhooks'],
  },
  {
    id: 'api-sign',
    title: '计算API签名',
    summary: '给开发人员：四个请求头和签名顺序。',
    sections: [
      items(
        '每次请求都带上四个请求头',
        'X-App-Key：工作台里的app_key。',
        'X-Timestamp：当前的Unix时间，以秒为单位，不是毫秒。',
        'X-Nonce：新生成的UUID。每个只能用一次，重试也要换新的。',
        'X-Signature：按下面的顺序算出的签名。',
      ),
      code(
        '按这个顺序计算',
        '1. 请求体按键排序，写成没有多余空格的UTF-8 JSON：',
        '   {"from_tm":1791388800,"page":1,"page_size":100,"to_tm":1791475199}',
        '',
        '2. body_hash = MD5(上面的JSON)',
        '',
        '3. X-Signature = MD5(app_key + timestamp + nonce + body_hash + secret_key)',
        '   五段文字直接相连，中间没有加号和空格。',
      ),
    ],
    target: api,
    related: ['api-start', 'api-messages', 'troubleshoot'],
  },
  {
    id: 'api-messages',
    title: '用API读取对话消息',
    summary: '给开发人员：按时间或顾客分页读取。',
    sections: [
      table(
        '请求参数',
        ['参数', '含义', '限制'],
        ['page', '第几页', '从1开始'],
        ['page_size', '每页条数', '最多100'],
        ['from_tm、to_tm', '开始和结束时间，Unix秒', '不早于31天前'],
        ['client_ids', '只读这些顾客的消息', '可代替时间范围'],
      ),
      code(
        '读取一天的消息',
        'POST /v1/private-customer/openapi/chat/messages',
        'Content-Type: application/json',
        'X-App-Key: <app_key>',
        'X-Timestamp: <当前Unix秒>',
        'X-Nonce: <新的UUID>',
        'X-Signature: <签名>',
        '',
        '{"from_tm":1791388800,"page":1,"page_size":100,"to_tm":1791475199}',
        '',
        '# 每分钟最多60次。逐页增加page，每一页都重新签名。',
        '# 只返回当前团队的数据；超过31天的请提前保存。',
      ),
    ],
    target: api,
    related: ['api-sign', 'api-enums', 'api-start'],
  },
  {
    id: 'api-enums',
    title: '平台和事件标识对照',
    summary: '把数据里的英文标识换成中文。',
    sections: [
      table('平台', ['标识', '平台'], ...channelPlatforms.map(platform => [...platform])),
      table(
        '推送事件',
        ['标识', '事件'],
        ['client_become_resource', '顾客成为客资'],
        ['client_send_msg', '顾客发送消息'],
        ['im_enter_msg', '抖音进线事件'],
        ['update_client_attr', '更新顾客'],
        ['event_type_end_chat_session', '生成AI印象'],
        ['event_type_common_end_chat_session', '对话结束'],
        ['channel_push_auth_event', '渠道账号状态变更'],
      ),
    ],
    target: api,
    related: ['api-messages', 'webhook-protocol'],
  },
  {
    id: 'api-seat',
    title: '把客服数据接入系统',
    summary: '没有专用接口时，可以这样取得。',
    sections: [
      text(
        '目前没有单独的客服接口',
        '开放API只提供对话消息，不能直接读取客服名单、登录时间或在线时长。角色权限里的“客服登录数据”现在也没有对应页面，勾选后不会多出报表。',
        '需要每周汇总人工接待量，可以在“数据报表”打开“详细报告”，点“数据导出”，再把表格导入自己的系统；其中人工接待和AI接待是分开的。需要在对话结束时触发别的程序，用Webhook订阅“对话结束”，比反复读取消息更及时。',
      ),
    ],
    target: api,
    related: ['report-seat', 'webhooks', 'api-messages'],
  },
]
