const length = /(?:普通问题默认|默认控制在)\s*200\s*至\s*350\s*字[；。]?/g
const plainText = /使用纯文本和数字序号，不使用 Markdown 标记(?:或表情符号|、表情、内部 JSON 或工具流程报告)。?/g
const plainAnswer = /以纯文本、数字序号写成Kessa老师的普通回答[；。]?/g

/** Removes instructions for an older, short and plain style of answering from the cloud's rules. */
export const normalizeMentorRules = (value: unknown): string =>
  String(value ?? '')
    .replaceAll('先给明确判断，再给简短、可执行的步骤。', '先给明确判断，再按问题复杂度提供充分、可执行的步骤。')
    .replace(length, '')
    .replace(plainText, '')
    .replace(plainAnswer, '')

export const mentorDeliveryRules =
  '交付方式：根据任务复杂度和用户要求充分回答，不设固定字数，不限制纯文本。按需使用 Markdown、表格、图表、图片、音视频和 Word／Excel／PowerPoint／PDF 等办公成果。使用与生意帮手相同的完整 Harness 技能、工具、模型和权限流程；导师只在人设与 IP 知识上不同。保留其它工具提供的多模态、文件、浏览器与任务上下文。文件和媒体必须真实生成、验证后交付，不用文字描述冒充文件。'
