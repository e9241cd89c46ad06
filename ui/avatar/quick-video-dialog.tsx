/*
 * Gathers the settings of a whole video in one dialog and starts the run that makes it. `Choices`
 * holds the four steps and a footer that tells, before the click, whether the run begins anew,
 * goes on from an unfinished one or may cost again. Voice, avatar and style are written to the
 * workflow as they are changed, so cancelling doesn't undo them. The effects mode is kept in the
 * dialog instead and handed to `start`. Voices and avatars are both chosen through `AssetSelect`,
 * which works on a library that its caller has loaded.
 */
import { FolderOpen, Play, RefreshCw, Volume2 } from 'lucide-react'
import { type ReactNode, useEffect, useId, useState } from 'react'
import { colorGradeLabel } from '#common/creation/effects.ts'
import { useCloudAssets } from '#ui/creation/media/queries.ts'
import { isCopyDubbed } from '#ui/creation/model/workflow/narration.ts'
import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'
import {
  DialogTitleBar,
  LabelledSwitch,
  PhotoAvatarDialog,
  SegmentedButtons,
  useVoiceSample,
  VideoAvatarDialog,
} from '#ui/creation/pieces/index.ts'
import { goesOnWith, mayPayForVoice } from '#ui/creation/whole-videos/quick-video.ts'
import { useQuickVideo } from '#ui/creation/whole-videos/quick-video-provider.tsx'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  focusWhole,
  MediaCard,
  MediaGrid,
  NativeSelect,
  Spinner,
  Tool,
} from '#ui/kit/parts/index.ts'
import {
  EffectPickerDialog,
  type EffectPickerType,
  QuickEffectRow,
  STYLE_PACKAGING_NAMES,
  StylePreviewTile,
  useCustomStyles,
} from '#ui/packaging/index.ts'
import { DeliveryPanel } from './script/index.ts'
import { currentDesign, withDesign } from './voice/rules.ts'
import { SpeechProfilePicker } from './voice/speech-profile-picker.tsx'
import './quick-video.css'

type QuickVideoDialogProps = { open: boolean; onOpenChange(open: boolean): void }

/**
 * One-click video: all settings besides the copy. They are the workflow's, so the pages of the single steps share them.
 */
export function QuickVideoDialog({ open, onOpenChange }: QuickVideoDialogProps) {
  // Picks the upload dialog. Both share the flag `managing`, and as each opens for its own kind
  // only, they can't be open together.
  const isFilm = useWorkflow().state.avatarMode === 'video'
  // Kept outside `Choices`, whose state is lost when the main dialog closes.
  const [managing, setManaging] = useState(false)
  return (
    <>
      <Dialog open={open} onOpenChange={onOpenChange}>
        <DialogContent
          className="one-click"
          aria-describedby={undefined}
          onOpenAutoFocus={focusWhole}
          holdsWork={false}
        >
          <DialogTitleBar title="一键产出视频" />
          <Choices onManage={() => setManaging(true)} onClose={() => onOpenChange(false)} />
        </DialogContent>
      </Dialog>
      {/* Siblings of the dialog, not children: a running upload goes on when both are closed. */}
      <VideoAvatarDialog open={managing && isFilm} onOpenChange={setManaging} />
      <PhotoAvatarDialog open={managing && !isFilm} onOpenChange={setManaging} />
    </>
  )
}

/** Remounted at every opening: starts with "全自动" or the mode of an unfinished run, and stops a playing voice sample. */
function Choices({ onManage, onClose }: { onManage(): void; onClose(): void }) {
  const { state } = useWorkflow()
  // Spaces and line breaks alone count as no copy.
  const isBlank = state.copy.trim() === ''
  const { start, busy, waiting } = useQuickVideo()
  // Undefined until the user picks a mode, so the default below can still follow an unfinished
  // run.
  const [chosen, setMode] = useState<EffectsMode>()
  // The user's pick comes first, then the mode of the unfinished run, then `auto`. If a custom run
  // was left unfinished, reopening the dialog gives `custom` again, so the mode alone doesn't make
  // it look like a different order.
  const mode = chosen ?? waiting?.input.effectsMode ?? 'auto'
  // The line in the footer. The order of the checks matters: those further down need a waiting
  // run, and a run that begins anew is announced before any talk of going on.
  function reason() {
    if (isBlank) return '请先输入文案'
    // Nothing to explain while a run is busy; the button shows that itself.
    if (busy) return ''
    // Without an unfinished run, a cost is pointed out only if the copy already has its voice,
    // since that would be made a second time.
    if (!waiting) return isCopyDubbed(state) ? '将从头生成并重新计费' : ''
    // Compares the run with the present settings at each render, so a change in the steps above
    // shows in this line at once.
    if (!goesOnWith(waiting, mode, state)) return '文案或配置与上次未完成的生成不同，将从头生成并重新计费'
    // Has to come before the texts below, which promise that nothing already submitted or usable
    // is charged twice.
    if (mayPayForVoice(waiting)) return '上次的配音迟迟没有结果，若仍未完成，将重新配音并计费'
    return waiting.status === 'failed'
      ? '将从上次失败的步骤继续，仍可用的结果不会重复计费'
      : '将继续上次未完成的生成，已提交的步骤不会重复计费'
  }
  async function begin() {
    // Closes only if the run has started. Otherwise the dialog stays open with the settings in
    // place for another try.
    if (await start(mode)) onClose()
  }
  // Only a blank copy disables the start button. The other reasons inform the user but don't stop
  // the order.
  return (
    <>
      <DialogBody>
        <VoiceStep />
        <PersonStep onManage={onManage} />
        <EffectsStep mode={mode} onMode={setMode} />
        <Step number="04" name="标题发布">
          <p className="quiet outlook">特效包装完成后自动生成标题与封面，最后停留在发布步骤</p>
        </Step>
      </DialogBody>
      <DialogFooter>
        <p className="quiet reason" role="status">
          {reason()}
        </p>
        <Button variant="outline" onClick={onClose}>
          取消
        </Button>
        <Button disabled={isBlank} busy={busy} onClick={() => void begin()}>
          确认并开始生成
        </Button>
      </DialogFooter>
    </>
  )
}

/** Step 1: the voice, its language and its delivery. */
function VoiceStep() {
  const { state, update } = useWorkflow()
  const { voiceId, speed } = state
  const library = useCloudAssets('voice')
  const { loading, playing, toggle, stop } = useVoiceSample('试听暂不可用')
  // biome-ignore lint/correctness/useExhaustiveDependencies: the sample of a voice ends when another is chosen
  useEffect(() => stop, [voiceId, stop])

  function listen() {
    stop()
    void toggle(voiceId)
  }
  // Shows whether the sample is playing; while it loads, a spinner takes the place of this sign.
  const Sign = playing ? Volume2 : Play
  // The sample button needs the voice to be in the loaded list, so an id left over from a removed
  // voice can't be played. `currentDesign` reads the delivery out of the state, and `withDesign`
  // turns the changed one back into a patch for it.
  return (
    <Step number="01" name="配音">
      <div className="speaker">
        <SpeechProfilePicker />
        <div className="field">
          <span className="beside">选择声音</span>
          <AssetSelect
            library={library}
            what="声音"
            reloadLabel="刷新声音列表"
            whenEmpty="还没有声音，请先到“配音合成”添加。"
            value={voiceId}
            onChange={id => update({ voiceId: id })}
          >
            <Button
              variant="outline"
              disabled={loading !== '' || !library.assets.some(({ id }) => id === voiceId)}
              onClick={listen}
            >
              {loading ? <Spinner /> : <Sign className="icon" />}
              试听
            </Button>
          </AssetSelect>
        </div>
      </div>
      <DeliveryPanel
        design={currentDesign(state)}
        voiceId={voiceId}
        speed={speed}
        onChange={design => update(withDesign(design))}
        onSpeed={rate => update({ speed: rate })}
      />
    </Step>
  )
}

/**
 * From the label on the button to the mode that the workflow stores.
 */
const kinds = { 图片: 'image', 视频: 'video' } as const

/** Step 2: the avatar. `onManage` opens the place where avatars of the chosen kind are uploaded. */
function PersonStep({ onManage }: { onManage(): void }) {
  const { state, update } = useWorkflow()
  const { avatarMode, avatarId, trimPauses } = state
  const isFilm = avatarMode === 'video'
  // The two kinds of avatar live in separate libraries, so the list changes with the mode.
  const library = useCloudAssets(isFilm ? 'avatar' : 'photo')
  // Changing the kind clears the avatar, because an id from one library isn't listed in the other.
  // The comparison keeps a click on the present kind from doing so: in image mode, "图片" leaves the
  // chosen photo alone, while "视频" empties the choice.
  return (
    <Step number="02" name="数字人">
      <SegmentedButtons
        label="数字人类型"
        items={['图片', '视频']}
        value={isFilm ? '视频' : '图片'}
        onChange={kind => kinds[kind] !== avatarMode && update({ avatarMode: kinds[kind], avatarId: '' })}
      />
      <AssetSelect
        library={library}
        what="数字人形象"
        reloadLabel="刷新数字人列表"
        whenEmpty="还没有形象，点击“后台”上传。"
        value={avatarId}
        onChange={id => update({ avatarId: id })}
      >
        <Button variant="outline" onClick={onManage}>
          <FolderOpen className="icon" />
          后台
        </Button>
      </AssetSelect>
      <LabelledSwitch label="剪辑气口" checked={trimPauses} onCheckedChange={on => update({ trimPauses: on })} />
    </Step>
  )
}

type EffectsMode = WorkflowState['effectsMode']

/** Step 3: the effects, from the account's defaults or switched on here. */
const EffectsStep = ({ mode, onMode }: { mode: EffectsMode; onMode(mode: EffectsMode): void }) => (
  <Step number="03" name="特效">
    <div className="beside mode">
      <SegmentedButtons
        label="特效方式"
        items={['全自动', '自定义']}
        value={mode === 'auto' ? '全自动' : '自定义'}
        onChange={name => onMode(name === '全自动' ? 'auto' : 'custom')}
      />
      <Precedence mode={mode} />
    </div>
    {mode === 'auto' ? <StyleCards /> : <EffectSwitches />}
  </Step>
)

/** Tells that the defaults or a packaging template override the choices below, before the video is paid for. */
function Precedence({ mode }: { mode: EffectsMode }) {
  const { packagingTemplate } = useWorkflow().state
  // With custom effects and no template the choices below count as they are, so there is nothing
  // to tell. In automatic mode the note appears with or without a template.
  if (mode === 'custom' && !packagingTemplate) return null
  return (
    <p className="small quiet">
      {mode === 'auto'
        ? '成片以账号的默认设置为准；要指定风格，请选“自定义”。'
        : '已开启网感包装模板，画面效果以模板为准；可在“特效包装”中关闭。'}
    </p>
  )
}

function StyleCards() {
  const { state, update } = useWorkflow()
  // A card is marked only while no custom style is set, even if `effectStyle` still holds its
  // name. The preview goes by position, so the order of the names has to match that of the tiles.
  return (
    <MediaGrid label="风格包装" least={84}>
      {STYLE_PACKAGING_NAMES.map((name, index) => (
        <MediaCard
          key={name}
          ratio="16 / 9"
          picture={<StylePreviewTile index={index} />}
          title={name}
          chosen={!state.customStyleId && name === state.effectStyle}
          // Clears the custom style, which the picker would otherwise go on marking as chosen.
          onClick={() => update({ effectStyle: name, customStyleId: undefined })}
        />
      ))}
    </MediaGrid>
  )
}

function EffectSwitches() {
  const { effectStyle, colorGrade } = useWorkflow().state
  const { items, status } = useCustomStyles()
  // Both opens the picker and says what it is for; undefined means closed. One dialog can thus
  // serve the style and the colour grade.
  const [picker, setPicker] = useState<EffectPickerType>()
  return (
    <div className="switches">
      <QuickEffectRow label="风格包装" value={effectStyle} onChange={() => setPicker('style')} />
      <QuickEffectRow label="达芬奇调色" value={colorGradeLabel(colorGrade)} onChange={() => setPicker('grade')} />
      <QuickEffectRow label="网感大字" />
      <QuickEffectRow label="背景音乐" />
      <EffectPickerDialog
        type={picker}
        customStyles={items}
        customStylesStatus={status}
        onClose={() => setPicker(undefined)}
      />
    </div>
  )
}

/** A step of the video: its name at the left, its settings at the right. */
function Step({ number, name, children }: { number: string; name: string; children: ReactNode }) {
  // Ties the section to its heading, so that each step is announced by its number and name. A
  // generated id keeps the steps from clashing on one page.
  const id = useId()
  return (
    <section className="one-click-step" aria-labelledby={id}>
      <h2 id={id}>
        <span className="quiet">{number}</span>
        {`\u3000${name}`}
      </h2>
      <div className="stack">{children}</div>
    </section>
  )
}

type AssetSelectProps = {
  /**
   * Loaded by the caller, which may need the list itself: the voice step checks in it whether a
   * sample can be played.
   */
  library: ReturnType<typeof useCloudAssets>
  /** What is chosen here, such as "声音". */
  what: string
  reloadLabel: string
  /** Shown while the library is empty: says where to add one. */
  whenEmpty: string
  value: string
  /**
   * Gets an empty string when the user goes back to the first entry, which clears the choice.
   */
  onChange(id: string): void
  /** Further buttons of the row. */
  children: ReactNode
}

/** Selects one of the user's assets. A value that is no longer listed counts as none. */
function AssetSelect({ library, what, reloadLabel, whenEmpty, value, onChange, children }: AssetSelectProps) {
  const { assets, error, loading, refresh } = library
  // Keeps the spinner on for the whole of a reload by hand, whether or not the library reports
  // `loading` meanwhile.
  const [reloading, setReloading] = useState(false)
  // With a and b in the list and c as the value, the first entry is shown. Nothing is written
  // back, so the workflow keeps c until the user chooses. The same happens before the list has
  // arrived: the value appears as soon as it is listed.
  const shown = assets.some(({ id }) => id === value) ? value : ''
  async function reload() {
    setReloading(true)
    await refresh()
    setReloading(false)
  }
  // An error replaces the text of the first entry, which can't be seen while an asset is selected;
  // in that case it is repeated below the row. The hint for an empty library waits until loading
  // has ended without an error, because an empty list proves nothing before that.
  return (
    <div className="asset-select">
      <div className="beside">
        <NativeSelect
          aria-label={`选择${what}`}
          aria-invalid={error !== '' || undefined}
          value={shown}
          onChange={({ target }) => onChange(target.value)}
        >
          <option value="">{error || `请选择${what}`}</option>
          {assets.map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
        </NativeSelect>
        <Tool label={reloadLabel} onClick={() => void reload()}>
          {loading || reloading ? <Spinner /> : <RefreshCw className="icon" />}
        </Tool>
        {children}
      </div>
      {error && shown && <p className="small trouble">{error}</p>}
      {!loading && !error && assets.length === 0 && <p className="small quiet">{whenEmpty}</p>}
    </div>
  )
}
