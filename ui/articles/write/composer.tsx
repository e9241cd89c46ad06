/*
 * Renders the instruction field with the options that apply to writing: length, switches, engine
 * and mode. Every value comes from the writer settings and each change goes straight back there,
 * so `generation.send()` is called without arguments. While a generation is busy the text can
 * still be edited, but the send button is disabled.
 */
import { ArrowUp } from 'lucide-react'
import type { KeyboardEvent } from 'react'
import { writingSwitches } from '#common/articles/records.ts'
import { Button, Segments, Textarea } from '#ui/kit/parts/index.ts'
import { engines, writingModes } from '../page/brief.ts'
import { useGeneration, useGrowth, useWriterSettings } from '../page/context.ts'
import { isBusy } from '../page/tasks.ts'
import { LengthChoice } from './length.tsx'

/** The field for instructions: what to write, or what to change. It stays usable while a generation runs. */
export function Composer() {
  const generation = useGeneration()
  const busy = useGrowth(isBusy)
  // Each switch name is itself the key of a setting, so a click on one writes the opposite of
  // `settings[name]` under that name. A name added to `writingSwitches` needs a matching setting.
  const [settings, change] = useWriterSettings()
  // The stored engine and mode are looked up in the lists of options. A value that is no longer
  // offered gives undefined instead of an unknown option.
  const { composer, engine, mode } = settings
  const send = () => void generation.send()
  function press(event: KeyboardEvent) {
    // Ctrl+Enter or Cmd+Enter sends, while Enter alone stays a line break. During input with an
    // IME, Enter confirms the characters being composed, so `isComposing` keeps that key press
    // from sending a half-finished instruction.
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey) || event.nativeEvent.isComposing) return
    event.preventDefault()
    send()
  }
  return (
    <section className="writing-composer" aria-label="写作指令">
      <div className="options">
        <div className="beside">
          <span className="small quiet">篇幅</span>
          <LengthChoice field="字数" />
        </div>
        <div className="chips">
          {writingSwitches.map(name => (
            <button
              key={name}
              type="button"
              className="choice"
              aria-pressed={settings[name]}
              onClick={() => change({ [name]: !settings[name] })}
            >
              {name}
            </button>
          ))}
        </div>
        <div className="beside">
          <span className="small quiet">引擎</span>
          <Segments
            label="引擎"
            value={engines.find(each => each === engine)}
            options={engines.map(value => ({ value, label: value }))}
            onChange={engine => change({ engine })}
          />
        </div>
      </div>
      <Textarea
        rows={3}
        aria-label="写作指令"
        placeholder="输入主题或写作指令，直接开始新写作..."
        value={composer}
        onChange={({ target }) => change({ composer: target.value })}
        onKeyDown={press}
      />
      <div className="beside">
        <Segments
          label="写作模式"
          value={writingModes.find(each => each === mode)}
          options={writingModes.map(value => ({ value, label: `${value}模式` }))}
          onChange={mode => change({ mode })}
        />
        <Button
          size="icon"
          variant="secondary"
          className="push"
          aria-label="发送写作指令"
          title="发送写作指令"
          disabled={composer.trim() === '' || busy}
          onClick={send}
        >
          <ArrowUp className="icon" />
        </Button>
      </div>
    </section>
  )
}
