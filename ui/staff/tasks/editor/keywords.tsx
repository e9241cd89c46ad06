/*
 * Shows a task's keywords as a table, with an input for one new word and a dialog for importing
 * many. The list and the word being typed both belong to the parent's form, so each edit leaves
 * through `change`; local state just tracks whether the dialog is open and the list expanded.
 * Single words pass through `withWord` and imports through `mergeKeywords`.
 */
import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { KeywordImport } from '#ui/console/shared/keywords.tsx'
import { Button, Input, onEnter, RemoveTool, Table } from '#ui/kit/parts/index.ts'
import { mergeKeywords } from '#ui/staff/shared/keywords.ts'
import { type TaskForm, withWord } from './form.ts'

const importWords = {
  text: '每行输入一个选项',
  csv: ['仅读取CSV文件的第一列数据(忽略其他列)', '每一行视为一个选项值', '自动跳过空行', '仅支持 .csv 文件格式'],
  pick: '点击上传 CSV 文件',
}

/** A long list would push the rest of the form out of reach. */
const SHORT = 10

type TaskKeywordsProps = {
  form: TaskForm
  change(part: Partial<TaskForm>): void
  /** Why one couldn't be added. */
  onFailure(failure: string): void
}

/** The words that a message is searched for. */
export function TaskKeywords({ form, change, onFailure }: TaskKeywordsProps) {
  const { keywords, word } = form
  const [importing, setImporting] = useState(false)
  const [whole, setWhole] = useState(false)
  // Counts the leading keywords left out of the table. With 13 keywords it is 3, so the last ten
  // are shown, and the first visible row removes index 3 + 0. Without adding `hidden` to the row's
  // place, the wrong keyword would be deleted.
  const hidden = whole ? 0 : Math.max(0, keywords.length - SHORT)

  // Runs on Enter and on the confirm button. A blank word comes back from `withWord` as the
  // unchanged form, so Enter on an empty input adds nothing.
  function add() {
    try {
      // Passes the whole form, so the longer list and the emptied `word` arrive together. The word
      // becomes '' and not null, which keeps the input open for the next one. If `withWord`
      // throws, `change` isn't reached and the typed text stays.
      change(withWord(form))
    } catch (error) {
      onFailure(cleanBridgeError(error, '添加失败'))
    }
  }
  // Null turns into '', which opens the input. Text that is already being typed is kept when the
  // link in the empty table is clicked again.
  const begin = () => change({ word: word ?? '' })
  return (
    <div className="stack">
      <header className="beside">
        <div>
          <b>关键词</b>
          <p className="small quiet">消息内容包含以下关键词</p>
        </div>
        <Button variant="outline" size="sm" className="push" onClick={() => setImporting(true)}>
          批量添加
        </Button>
      </header>
      <Table aria-label="关键词" className="task-words">
        <thead>
          <tr>
            <th scope="col">关键词</th>
            <th scope="col">操作</th>
          </tr>
        </thead>
        <tbody>
          {hidden > 0 && (
            <tr>
              <td colSpan={2}>
                <Button variant="link" onClick={() => setWhole(true)}>
                  显示前面的{hidden}个
                </Button>
              </td>
            </tr>
          )}
          {keywords.slice(hidden).map((keyword, place) => (
            <tr key={keyword}>
              <td>{keyword}</td>
              <td>
                <RemoveTool
                  label={`删除关键词${keyword}`}
                  onClick={() => change({ keywords: keywords.toSpliced(hidden + place, 1) })}
                >
                  <Trash2 className="icon" />
                </RemoveTool>
              </td>
            </tr>
          ))}
          {keywords.length === 0 && (
            <tr>
              <td colSpan={2} className="quiet">
                还没有关键词
                <br />
                你可以选择{' '}
                <Button variant="link" onClick={begin}>
                  添加一条
                </Button>{' '}
                或者{' '}
                <Button variant="link" onClick={() => setImporting(true)}>
                  批量添加
                </Button>
                的方式添加
              </td>
            </tr>
          )}
        </tbody>
      </Table>
      {word === null ? (
        <Button variant="link" className="start" onClick={begin}>
          <Plus className="icon" />
          添加一条
        </Button>
      ) : (
        <div className="beside">
          <Input
            ref={focusOnce}
            aria-label="输入关键词"
            placeholder="请输入关键词，回车确认"
            value={word}
            onChange={event => change({ word: event.target.value })}
            onKeyDown={onEnter(add)}
          />
          <Button variant="ghost" size="sm" onClick={() => change({ word: null })}>
            取消
          </Button>
          <Button variant="secondary" size="sm" disabled={!word.trim()} onClick={add}>
            确认
          </Button>
        </div>
      )}
      <KeywordImport
        open={importing}
        title="批量导入"
        description="选择导入方式添加多个选项"
        tooLarge="请选择不超过1MB的CSV文件"
        onlyCsv
        words={importWords}
        onClose={() => setImporting(false)}
        onImport={entries => {
          // Extends the present list instead of replacing it. If the merge throws, the list stays
          // as it was.
          change({ keywords: mergeKeywords(keywords, entries) })
          return true
        }}
      />
    </div>
  )
}

/**
 * Stands outside the component so that it is the same function on each render. React calls a new
 * ref callback again, so an inline one would take the focus back whenever the form renders. React
 * may also pass null when the input goes away.
 */
const focusOnce = (input: HTMLInputElement | null) => input?.focus()
