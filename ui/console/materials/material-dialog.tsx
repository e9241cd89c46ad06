/*
 * Shows the form for adding or editing one material and hands all work to a single editor hook.
 * The kind being edited selects the fields, and the page supplies the wording. Inputs read their
 * values from the editor and report changes back to it, so the fields and the action row share one
 * state. While the editor is locked the whole fieldset is disabled and the dialog cannot be closed
 * by its own button; other requests to close go through the editor's cancel.
 */
import { Plus, X } from 'lucide-react'
import type { Material } from '#common/console/materials.ts'
import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogTitle,
  Field,
  Input,
  NativeSelect,
  RemoveTool,
  Textarea,
} from '#ui/kit/parts/index.ts'
import { UnsavedFile } from '../shared/files/unsaved-file.tsx'
import { Options } from '../shared/options.tsx'
import { FIELD_TYPES, hasOptions, isFieldKey, MATERIALS, MOST_OPTIONS, TAG_COLORS } from './materials.ts'
import { type MaterialEditor, type MaterialEditorProps, useMaterialEditor } from './use-material-editor.ts'

/**
 * Limits field keys and single options as well as names.
 */
const LONGEST_NAME = 80

/** Edits a group, a tag or a field. */
export function MaterialDialog(props: MaterialEditorProps) {
  const { editing, page, groups, open } = props
  const { kind, row } = editing
  const editor = useMaterialEditor(props)
  const words = MATERIALS[page]
  // A page without groups yields undefined here, which matches no kind, so its own wording is
  // used.
  const isGroup = kind === words.groups?.kind
  // Completes the title: without a row it reads as adding this thing, with one as editing it.
  const one = isGroup ? words.groups?.name : words.one
  return (
    <Dialog open={open} onOpenChange={next => !next && editor.cancel()}>
      <DialogContent className="material-dialog" closeDisabled={editor.locked} holdsWork={false}>
        <DialogTitle>{`${row ? '编辑' : '添加'}${one}`}</DialogTitle>
        <DialogBody>
          <fieldset className="stack" disabled={editor.locked}>
            {isGroup && <Name editor={editor} label={`${one}名称`} hint={`请输入${one}名称`} />}
            {kind === 'tag' && <TagFields editor={editor} groups={groups} />}
            {kind === 'field' && <FieldFields editor={editor} isNew={!row} />}
          </fieldset>
        </DialogBody>
        <ActionRow editor={editor} confirm={words.confirm} />
      </DialogContent>
    </Dialog>
  )
}

const Name = ({ editor, label, hint }: { editor: MaterialEditor; label: string; hint: string }) => (
  <Field label={label}>
    <Input
      placeholder={hint}
      maxLength={LONGEST_NAME}
      value={editor.name}
      onChange={event => editor.rename(event.target.value)}
    />
  </Field>
)

/**
 * The colour falls back to blue for an empty text as well as for a missing value. A missing group
 * becomes an empty text, which selects the prompt instead of the word "undefined".
 */
const TagFields = ({ editor, groups }: { editor: MaterialEditor; groups: readonly Material[] }) => (
  <>
    <Name editor={editor} label="名称" hint="请输入标签名称" />
    <Field label="颜色">
      <NativeSelect
        value={String(editor.data.color || 'blue')}
        onChange={event => editor.change({ color: event.target.value })}
      >
        <Options options={TAG_COLORS} />
      </NativeSelect>
    </Field>
    <Field label="分类">
      <NativeSelect
        value={String(editor.data.group_id ?? '')}
        onChange={event => editor.change({ group_id: event.target.value })}
      >
        <Options first="请选择分类" options={groups.map(({ id, name }) => [id, name])} />
      </NativeSelect>
    </Field>
  </>
)

/**
 * Key and type can be set only while the field is new; later both inputs are disabled, while name,
 * options and description stay open. Each handler passes just the part of the data that it
 * changes.
 */
function FieldFields({ editor, isNew }: { editor: MaterialEditor; isNew: boolean }) {
  const { data, change } = editor
  const key = String(data.key ?? '')
  // The stored value has no guaranteed shape, so anything but an array counts as no options, and
  // entries are turned into text. Edits build new arrays and leave this one alone: with "a" and
  // "b", changing place 1 to "c" gives "a" and "c", and removing place 0 gives "b".
  const options = Array.isArray(data.options) ? data.options.map(String) : []
  // An empty key is not marked as wrong, so a fresh form opens without an error. An existing key
  // is not checked either, as its input is disabled and the user could not correct it.
  const isWrong = isNew && key !== '' && !isFieldKey(key)
  return (
    <>
      <Name editor={editor} label="显示名称*" hint="例如：用户名" />
      <Field label="名称*" error={isWrong && '须以小写字母开头，只含小写字母、数字和下划线'}>
        <Input
          placeholder="例如：username"
          maxLength={LONGEST_NAME}
          disabled={!isNew}
          value={key}
          onChange={event => change({ key: event.target.value })}
        />
      </Field>
      <Field label="类型*">
        <NativeSelect
          aria-label="字段类型"
          disabled={!isNew}
          value={String(data.type ?? '')}
          onChange={event => change({ type: event.target.value })}
        >
          <Options first="请选择类型" options={FIELD_TYPES.map(type => [type, type])} />
        </NativeSelect>
      </Field>
      {hasOptions(data.type) && (
        <div className="stack">
          {options.map((option, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: only the position identifies an option
            <div key={place} className="beside">
              <Input
                aria-label={`选项 ${place + 1}`}
                placeholder={`选项 ${place + 1}`}
                maxLength={LONGEST_NAME}
                value={option}
                onChange={event => change({ options: options.with(place, event.target.value) })}
              />
              <RemoveTool
                label={`移除选项 ${place + 1}`}
                onClick={() => change({ options: options.toSpliced(place, 1) })}
              >
                <X className="icon" />
              </RemoveTool>
            </div>
          ))}
          <Button
            variant="outline"
            size="sm"
            className="start"
            disabled={options.length >= MOST_OPTIONS}
            onClick={() => change({ options: [...options, ''] })}
          >
            <Plus className="icon" />
            添加选项
          </Button>
        </div>
      )}
      <Field label="描述">
        <Textarea
          placeholder="请输入描述"
          maxLength={2000}
          value={String(data.description ?? '')}
          onChange={event => change({ description: event.target.value })}
        />
      </Field>
    </>
  )
}

/**
 * Stands outside the form's fieldset, so a locked form does not by itself disable the save button,
 * which follows canSave. That matters after an unclear save, when the same button offers to query
 * the earlier result. A running request takes precedence over that label, and the page's own
 * wording comes last.
 */
export const ActionRow = ({ editor, confirm }: { editor: MaterialEditor; confirm: string }) => (
  <footer className="actions">
    {editor.unclear && (
      <p className="note small" role="status">
        回执未确认，请重试原保存请求。
      </p>
    )}
    {editor.isWaiting && <UnsavedFile />}
    <Button variant="outline" disabled={editor.locked} onClick={editor.cancel}>
      取消
    </Button>
    <Button busy={editor.busy} disabled={!editor.canSave} onClick={() => void editor.save()}>
      {editor.busy ? '提交中…' : editor.unclear ? '查询原保存结果' : confirm}
    </Button>
  </footer>
)
