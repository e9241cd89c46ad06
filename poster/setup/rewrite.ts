import { generate, saveHistory } from '../protocol/index.ts'
import { correct } from '../results/actions.ts'
import { isTextOurs } from '../results/adjustments.ts'
import { current, currentItem, planState, state } from '../state/state.ts'
import { render, toast } from '../view/index.ts'

/** Such as "标题改成：早安小满": a new text that needs no new picture. */
const newText = /^(标题|价格)(?:改成|改为|调整为)[:：\s]*(.+)$/

/** "修改这张": corrects the poster's own words at once; for anything else the picture is made anew, as requested. */
export async function rewrite(): Promise<void> {
  const scope = planState()
  const [result, item] = [current(), currentItem()]
  const request = scope.rewriteText?.trim()
  if (!request) return toast('请说明希望调整什么。')
  if (!result || !item) return

  const [, what, text] = newText.exec(request) ?? []
  if (text && isTextOurs(item)) {
    correct(item, what === '价格' ? 'price' : 'headline', text)
    item.revision += 1
    render()
    saveHistory(result, state.route, state.mode)
    return toast('文字已更新，没有调用生成模型。')
  }

  if (scope.preparing || scope.confirming) return
  scope.revisionPrompt = request
  await generate(true)
  // A request that was refused must not go along with the next order, and one that is being ordered must stay.
  if (!scope.confirming) scope.revisionPrompt = undefined
}
