/*
 * Turns one photo-edit task into the body of its order, after making sure that the replacement has
 * a single source: a text, a material or a system material. It works on its argument alone and
 * sends nothing.
 */
import type { PlainRecord } from '#common/checks.ts'
import { MOST_EDIT_TEXT } from '../catalog.ts'
import { ToolFailure } from '../frame/index.ts'
import { filledText, rules } from '../rules.ts'
import type { TaskDraft } from './prepare.ts'
import { paramKeys } from './video-task.ts'

const videoKeys = ['mode', 'model_id', ...paramKeys, 'materials', 'storyboard_mode', 'shots']

/** Checks other clothes or another background for a photo. */
export function imageTask(task: PlainRecord): TaskDraft {
  // A field counts as given unless it is undefined, so even `shots: null` is refused.
  if (videoKeys.some(key => task[key] !== undefined)) throw new ToolFailure('图片编辑不能携带视频字段')
  const { edit_target = 'outfit', material_id, system_material_id } = task
  if (edit_target !== 'outfit' && edit_target !== 'background') throw new ToolFailure('当前只支持服装和背景编辑')
  const text = task.prompt === undefined ? '' : filledText(task.prompt, MOST_EDIT_TEXT)
  // An empty text counts as absent. A text with a `material_id` gives two sources and fails, as
  // does a task with none.
  const sources = [text || undefined, material_id, system_material_id].filter(source => source !== undefined)
  if (sources.length !== 1) throw new ToolFailure('替换描述与素材须三选一')
  const body = {
    kind: 'outfit',
    reference_id: rules.id(task.reference_id),
    text,
    edit_target,
    ...(material_id !== undefined && { material_id: rules.id(material_id) }),
    ...(system_material_id !== undefined && { system_material_id: filledText(system_material_id, 60) }),
  }
  const name = task.name === undefined ? '生意帮手图片编辑' : filledText(task.name, 160)
  return { type: 'image_edit', name, model_name: '千问图片编辑', body }
}
