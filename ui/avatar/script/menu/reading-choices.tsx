/*
 * Shows the reading panel for the word under the open menu and turns a choice into a mark. The
 * word is cut from the script by the menu's range and sent with the speech profile to fetch
 * suggestions. A pressed suggestion and a reading typed and confirmed with Enter both end in
 * `apply`, which marks the script through the editor and, if asked, saves the reading for the
 * account.
 */
import { useEffect, useState } from 'react'
import { isFilledText, type PlainRecord } from '#common/checks.ts'
import { voiceApi } from '#ui/creation/cloud/voice-api.ts'
import { codePoints } from '#ui/creation/model/voice/text-offsets.ts'
import { Checkbox, Input, NativeSelect, onEnter } from '#ui/kit/parts/index.ts'
import { readingModesFor } from '../model/menus.ts'
import { Item, Items, type MenuProps } from './item.tsx'
import { rememberReading } from './remember-reading.ts'

/** How a word is read: as the cloud suggests, or as the user writes it. */
export function ReadingChoices({ menu, editor, speechProfile }: MenuProps) {
  const { range, mark } = menu
  // The range counts code points, so the text is split the same way: in 😀银行 the range 1-2 is 银,
  // although the emoji takes two string units.
  const word = codePoints(editor.store.read().script.text).slice(range.start, range.end).join('')
  const [suggestions, setSuggestions] = useState<readonly PlainRecord[]>([])
  const [own, setOwn] = useState(mark?.reading ?? '')
  const [mode, setMode] = useState(mark?.reading_mode)
  const [everywhere, setEverywhere] = useState(false)
  const [remember, setRemember] = useState(false)
  // Derived on every render, so a mode that this language lacks never stays chosen: a mark in
  // pinyin shows as cmu under en.
  const { offered, chosen } = readingModesFor(speechProfile, mode)

  useEffect(() => {
    // An answer that arrives after the word or profile has changed, or after unmounting, must not
    // fill the list.
    let isWanted = true
    voiceApi.readings(word, speechProfile).then(
      ({ items }) => isWanted && setSuggestions(items),
      // Without suggestions the user still writes the reading.
      () => {},
    )
    return () => {
      isWanted = false
    }
  }, [word, speechProfile])

  function apply(reading: string, more: PlainRecord = {}) {
    const reading_mode = chosen?.mode ?? 'replacement'
    // The order matters: a mode that came with a suggestion overrides the selected one, while the
    // reading itself is set last.
    const fields = { reading_mode, ...more, reading }
    // The editor takes the range and the mark to replace from its own open menu, so neither is
    // passed.
    editor.applyAnnotation('reading', fields, everywhere)
    if (remember)
      void rememberReading({ word, reading, reading_mode: fields.reading_mode, speech_profile: speechProfile })
  }

  return (
    <>
      <h2 className="cut">{word}</h2>
      <Items menu={menu}>
        {suggestions.map(
          ({ reading, ...more }, i) =>
            isFilledText(reading, 200) && (
              // biome-ignore lint/suspicious/noArrayIndexKey: a list that comes once
              <Item key={i} onPress={() => apply(reading, more)}>
                {reading}
              </Item>
            ),
        )}
      </Items>
      <div className="stack own">
        <NativeSelect
          aria-label="读音方式"
          value={chosen?.mode}
          onChange={({ target }) => setMode(offered.find(({ mode }) => mode === target.value)?.mode)}
        >
          {offered.map(({ mode, label }) => (
            <option key={mode} value={mode}>
              {label}
            </option>
          ))}
        </NativeSelect>
        <Input
          aria-label="自定义读音，回车应用"
          placeholder={chosen?.example}
          value={own}
          onChange={event => setOwn(event.target.value)}
          onKeyDown={onEnter(() => own.trim() && apply(own.trim()))}
        />
        <Checkbox label="全文同词" checked={everywhere} onChange={setEverywhere} />
        <Checkbox label="记住此词读音" checked={remember} onChange={setRemember} />
      </div>
    </>
  )
}
