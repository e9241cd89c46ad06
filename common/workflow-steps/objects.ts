/*
 * Defines small builders for JSON Schema parameters and composes them into the settings of
 * commerce videos, portrait beautification and voice design. The builders are constants that run
 * while the module loads, so they have to stand above the records that call them.
 */
import { videoModes } from '../agent/media.ts'
import type { Parameter } from '../agent/parameter.ts'
import { creationModeLabels } from '../creation/modes.ts'
import { portraitBeautySchema } from '../creation/portrait.ts'
import { deliveryChoices, emotionFiles } from '../creation/voice.ts'

/**
 * `more` is spread last, so it can add limits or an enum and would also win over `type` and
 * `description`.
 */
export const text = (description: string, more: Parameter = {}): Parameter => ({ type: 'string', description, ...more })
export const number = (description: string, more: Parameter = {}): Parameter => ({
  type: 'number',
  description,
  ...more,
})
export const whole = (description: string, more: Parameter = {}): Parameter => ({
  type: 'integer',
  description,
  ...more,
})
export const flag = (description: string): Parameter => ({ type: 'boolean', description })
/**
 * Built on `text`, so the values are strings. A choice among numbers takes `whole` with an `enum`,
 * as `schema_version` does.
 */
export const choice = (description: string, values: readonly string[]): Parameter => text(description, { enum: values })
export const list = (description: string, items: Parameter): Parameter => ({ type: 'array', description, items })
/**
 * Refuses members that aren't listed, but has no `required` list: under JSON Schema an empty
 * object passes, at each level of nested records.
 */
export const record = (description: string, properties: Record<string, Parameter>): Parameter => ({
  type: 'object',
  description,
  properties,
  additionalProperties: false,
})

/** What the ways to make a video mean, for those who choose among them. */
export const videoModeWords = videoModes.map(mode => `${mode} ${creationModeLabels[mode]}`).join('，')

/** What a product or store video is told beside its references. */
export const commerceFields = record('商品或门店视频的设置', {
  presetId: text('人像库中已授权的预置人像编号'),
  description: text('商品或门店介绍；与启用的台词合计不超过50字'),
  speechEnabled: flag('是否说台词'),
  speechText: text('启用台词时逐字说出的内容，仅用于商品口播'),
  avatarMode: choice('image 使用人物图片，custom 按描述生成人物', ['image', 'custom']),
  ethnicity: text('人物族裔'),
  gender: choice('人物性别', ['随机', '女', '男']),
  age: text('人物年龄段'),
  avatarDescription: text('对人物的其他描述'),
})

/** Everything that portrait beautification can be set to. */
export const portraitFields = record(
  '本机人像美化的设置',
  Object.fromEntries(
    portraitBeautySchema.groups.flatMap(group =>
      group.controls.map(({ key, label, options, min = 0, max = 100 }) => {
        const name = `${group.label}：${label}`
        // The defaults of 0 and 100 apply to each bound separately: a control with only `max` 50
        // gets the range 0 to 50.
        if (!options) return [key, number(`${name}，${min}至${max}`, { minimum: min, maximum: max })]
        const meanings = options.map(([value, title]) => `${value} ${title}`).join('、')
        // Takes just the first item of each pair, so an input must hold the value and not its
        // title. The type is string here, whereas a control without options takes a number.
        return [key, text(`${name}，${meanings}`, { enum: options.map(([value]) => value) })]
      }),
    ),
  ),
)

/**
 * The positions in `preview_range` and in the annotations are plain integers: the schema doesn't
 * compare `start` with `end` or with the length of the text.
 */
export const voiceDesignFields = record('配音的表达设计；编号与可用标注来自 voice 目录', {
  schema_version: whole('固定为1', { enum: [1] }),
  preset_id: text('表达预设编号'),
  preset_version: whole('固定为1', { enum: [1] }),
  text_revision: whole('文案修订号'),
  reference_revision: whole('音色修订号'),
  pronunciation_revision: whole('读音修订号'),
  output_loudness: choice('输出响度', ['soft', 'standard', 'loud']),
  purpose: choice('final 正式配音，preview 试听', ['final', 'preview']),
  preview_range: record('试听范围，按文案的字符位置', { start: whole('开始位置'), end: whole('结束位置') }),
  delivery: record('整体语气', {
    emotion: choice('情绪', emotionFiles),
    degree: choice('情绪强度', deliveryChoices.degree),
    pace: choice('语速', deliveryChoices.pace),
    projection: choice('发声力度', deliveryChoices.projection),
    note: text('补充说明'),
    reference_style: flag('沿用音色样本的说话方式'),
  }),
  annotations: list(
    '文案中的标注',
    record('一处标注', {
      id: text('标注编号'),
      type: choice('标注类型', [
        ...['emphasis', 'reading', 'pause', 'breath', 'quick_breath'],
        ...['laughter', 'laughing', 'sigh', 'cough'],
      ]),
      start: whole('开始字符位置'),
      end: whole('结束字符位置'),
      source: text('标注处的原文'),
      reading: text('指定的读音'),
      reading_mode: choice('读音写法', ['pinyin', 'cmu', 'replacement']),
      pause_ms: whole('停顿毫秒数'),
      order: whole('同一位置的先后次序'),
    }),
  ),
})
