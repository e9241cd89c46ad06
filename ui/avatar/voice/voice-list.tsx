/*
 * Lists the account's voices with a name search, a sample button for each row and a way to add
 * one. The chosen voice and the search text live in the workflow state, while `searching` only
 * says whether the search field is open. Library and sample player come from the parent, so other
 * parts of the page can use the same ones. With no voices and no loading under way, `NoVoices`
 * replaces the add button.
 */
import { Pause, Play, Plus, Search, X } from 'lucide-react'
import { useState } from 'react'
import type { useCloudAssets } from '#ui/creation/media/queries.ts'
import { IconButton, type useVoiceSample } from '#ui/creation/pieces/index.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { Button, Failure, intoView, LoadingFace, oneStop, SearchInput, Spinner } from '#ui/kit/parts/index.ts'
import { findVoices } from './rules.ts'
import { SpeechProfilePicker } from './speech-profile-picker.tsx'

type Props = {
  library: ReturnType<typeof useCloudAssets>
  sample: ReturnType<typeof useVoiceSample>
  onAdd(): void
}

/** The account's voices, to listen to and to choose from. */
export function VoiceList({ library, sample, onAdd }: Props) {
  const { state, update } = useWorkflow()
  const { voiceId, voiceSearch } = state
  // The search text outlives this component, so the field starts open when one is stored;
  // otherwise the list would be filtered with no visible cause.
  const [searching, setSearching] = useState(voiceSearch !== '')
  const found = findVoices(library.assets, voiceSearch)
  // The chosen voice when the search leaves it out. With 'Anna' and '店主' in the library, '店主'
  // chosen and 'anna' searched, the list shows Anna and the line above it names 店主. `includes`
  // compares objects, which works because `findVoices` returns the library's own entries.
  const hidden = library.assets.find(voice => voice.id === voiceId && !found.includes(voice))
  // Means that there is at least one voice. An account whose library was read but is empty gives
  // false and so gets `NoVoices`, not the message about a search without matches.
  const isLoaded = library.assets.length > 0

  function search(text: string) {
    // The row of the playing voice may drop out of the list, and its pause button with it.
    sample.stop()
    update({ voiceSearch: text })
  }
  function toggleSearch() {
    // Closing the field also clears the text, or a filter would stay in force unseen. Without a
    // text there is nothing to clear, and a playing sample goes on.
    if (searching && voiceSearch) search('')
    setSearching(!searching)
  }
  return (
    <section className="voice-list" aria-labelledby="choose-voice">
      <header className="beside">
        <h2 id="choose-voice">选择声音</h2>
        <SpeechProfilePicker compact />
        <IconButton label={searching ? '收起声音搜索' : '搜索声音'} aria-expanded={searching} onClick={toggleSearch}>
          {searching ? <X className="icon" /> : <Search className="icon" />}
        </IconButton>
      </header>
      {searching && (
        <SearchInput
          aria-label="搜索声音"
          placeholder="输入声音名称"
          autoFocus
          value={voiceSearch}
          onChange={({ target }) => search(target.value)}
        />
      )}
      {hidden && <p className="small quiet cut">当前声音：{hidden.name}</p>}
      {found.length > 0 && (
        <ul ref={oneStop} className="scrolls">
          {found.map(({ id, name }) => (
            <li
              key={id}
              ref={id === voiceId ? intoView : undefined}
              className="row"
              aria-current={id === voiceId || undefined}
            >
              <IconButton
                className="filled"
                label={`${sample.playing === id ? '暂停' : '试听'}${name}`}
                onClick={() => {
                  // Listening to a voice also chooses it, and so does pausing it, since both go
                  // through this button.
                  update({ voiceId: id })
                  void sample.toggle(id)
                }}
              >
                {sample.loading === id ? (
                  <Spinner />
                ) : sample.playing === id ? (
                  <Pause className="icon" />
                ) : (
                  <Play className="icon" />
                )}
              </IconButton>
              <button
                type="button"
                className="cut"
                title={name}
                aria-pressed={id === voiceId}
                onClick={() => {
                  // Choosing by name ends the sample that is playing, even when it is this voice's
                  // own.
                  sample.stop()
                  update({ voiceId: id })
                }}
              >
                {name}
              </button>
            </li>
          ))}
        </ul>
      )}
      {found.length === 0 && library.loading && <LoadingFace label="正在读取声音…" />}
      {found.length === 0 && isLoaded && (
        <p className="quiet" role="status">
          没有找到匹配的声音，请换个名称搜索。
        </p>
      )}
      {isLoaded || library.loading ? (
        <button type="button" className="row add" onClick={onAdd}>
          <span className="tool">
            <Plus className="icon" aria-hidden="true" />
          </span>
          添加声音
        </button>
      ) : (
        <NoVoices error={library.error} onAdd={onAdd} onRetry={() => void library.refresh()} />
      )}
    </section>
  )
}

/**
 * An empty `error` means that the account simply has no voices. Any other text shows the failure
 * with a retry button, and adding a voice steps back to the outlined style.
 */
type NoVoicesProps = { error: string; onAdd(): void; onRetry(): void }

/** Shown without voices: adding one is the next step. */
const NoVoices = ({ error, onAdd, onRetry }: NoVoicesProps) => (
  <div className="face">
    {error ? <Failure title="暂时无法读取声音" cause={error} /> : <p role="status">添加一个声音后即可配音</p>}
    <div className="actions">
      {error && (
        <Button variant="secondary" onClick={onRetry}>
          重试
        </Button>
      )}
      <Button variant={error ? 'outline' : 'default'} onClick={onAdd}>
        <Plus className="icon" aria-hidden="true" />
        添加声音
      </Button>
    </div>
  </div>
)
