/*
 * Shows the platform's people in a dialog and hands the chosen look to the caller. The paged list
 * and its filters live in a library store; its `person` field switches the dialog between the list
 * and one person's looks. Choosing a look reports it and closes the dialog, and a person with a
 * single look skips the second step.
 */
import { ArrowLeft, Check } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import type { PlatformPortrait, PlatformPortraitLook } from '#common/creation/persons.ts'
import { creationApi } from '#ui/creation/cloud/creation-api.ts'
import { ModeDrawing } from '#ui/kit/drawings/index.ts'
import {
  Button,
  ChoiceDialog,
  EmptyFace,
  FailedFace,
  Failure,
  LazyPicture,
  LoadingFace,
  MediaCard,
  MediaGrid,
} from '#ui/kit/parts/index.ts'
import { useStore } from '#ui/kit/store.ts'
import { PlatformFilters } from './platform-filters.tsx'
import { createPlatformLibrary, type PlatformLibrary, type PlatformLibraryState } from './platform-library.ts'
import './platform.css'

export type PlatformPortraitDialogProps = {
  open: boolean
  onOpenChange(open: boolean): void
  onSelect(look: PlatformPortraitLook): void
  /** The look that is chosen now. */
  selectedId?: string
}

/** "平台形象库": people who need nobody's agreement. */
export function PlatformPortraitDialog({ open, onOpenChange, onSelect, selectedId }: PlatformPortraitDialogProps) {
  // Created once per mounted component, so filters and people already loaded outlive closing the
  // dialog; opening it again asks for the current page anew.
  const [library] = useState(() => createPlatformLibrary(creationApi.platformPortraits))
  const state = useStore(library.store)
  const { person } = state
  useEffect(() => {
    if (!open) return
    library.open()
    // Closing drops an answer still in flight, stops a pending country search and clears the
    // person, so the dialog opens on the list next time.
    return library.close
  }, [library, open])
  /** How far the list was scrolled when somebody was looked at. */
  const scrolled = useRef(0)

  function choose(look: PlatformPortraitLook) {
    onSelect(look)
    onOpenChange(false)
  }
  function look(chosen: PlatformPortrait, card: Element) {
    // With exactly one look there is nothing to compare, so it is chosen at once. Two or more open
    // the person's looks; so does an empty list, since `only` is then undefined.
    const [only, ...more] = chosen.images
    if (only && more.length === 0) return choose(only)
    scrolled.current = card.closest('.dialog-body')?.scrollTop ?? 0
    library.show(chosen)
  }

  return (
    <ChoiceDialog
      open={open}
      className="platform-portraits"
      title="平台形象库"
      text="官方提供的虚拟人物，选好形象即可使用，无需本人扫码授权。"
      toolbar={
        person ? (
          <PersonHead person={person} onBack={() => library.show(null)} />
        ) : (
          <PlatformFilters library={library} state={state} />
        )
      }
      view={person?.id ?? ''}
      cancelLabel="关闭"
      onClose={() => onOpenChange(false)}
    >
      {person ? (
        <Looks person={person} selectedId={selectedId} onChoose={choose} />
      ) : (
        <People library={library} state={state} selectedId={selectedId} onLook={look} scrolled={scrolled} />
      )}
    </ChoiceDialog>
  )
}

type PeopleProps = {
  library: PlatformLibrary
  state: PlatformLibraryState
  selectedId?: string
  scrolled: { current: number }
  onLook(person: PlatformPortrait, card: Element): void
}

/**
 * Leaves out what is empty before joining, so no stray separator remains: 中国, an empty gender and
 * 26-35 give "中国 · 26-35岁".
 */
const aboutPerson = ({ country, gender, age }: PlatformPortrait) =>
  [country, gender, age && `${age}岁`].filter(Boolean).join(' · ')

function People({ library, state, selectedId, scrolled, onLook }: PeopleProps) {
  const { people, total, hasMore, loading, error } = state
  const goOn = (grid: HTMLElement | null) => {
    const list = grid?.closest('.dialog-body')
    if (list) list.scrollTop = scrolled.current
    scrolled.current = 0
  }
  // The order of these checks matters. A failed first page leaves `total` at null, so testing for
  // loading first would hide the error and its retry button for good. The null test also covers
  // the first render, when the effect that starts loading has not run yet. Only a finished answer
  // without people gets to the empty face.
  if (people.length === 0) {
    if (error) return <FailedFace title="形象库未能加载" text={error} retryLabel="重新加载" onRetry={library.reload} />
    if (loading || total === null) return <LoadingFace label="正在加载形象…" />
    return <EmptyFace drawing={<ModeDrawing name="avatar" />} title="暂未找到匹配人物，试试其他描述或筛选。" />
  }
  // A later page that fails leaves the loaded people in place and puts the error below them. The
  // button for more is hidden meanwhile, because `more` raises the page first: if page 2 failed,
  // it would ask for page 3 and leave a gap, while `reload` asks for page 2 again.
  return (
    <div className="stack" ref={goOn}>
      <MediaGrid label="平台人物">
        {people.map(person => {
          const { id, name, images } = person
          // The selection is the id of a look, not of a person, so a person is marked when any of
          // their looks has it.
          const isChosen = images.some(look => look.id === selectedId)
          return (
            <MediaCard
              key={id}
              aria-label={`查看${name}的${images.length}套造型`}
              picture={<LazyPicture src={images[0]?.url} alt="" referrerPolicy="no-referrer" />}
              badge={`${images.length} 套造型`}
              title={name}
              text={aboutPerson(person)}
              chosen={isChosen || undefined}
              onClick={event => onLook(person, event.currentTarget)}
            />
          )
        })}
      </MediaGrid>
      {error && (
        <Failure
          title={error}
          action={
            <Button variant="outline" size="sm" onClick={library.reload}>
              重新加载
            </Button>
          }
        />
      )}
      {!error && (hasMore || loading) && (
        <Button variant="outline" className="more" busy={loading} onClick={library.more}>
          {loading ? '正在加载形象…' : '加载更多人物'}
        </Button>
      )}
    </div>
  )
}

const PersonHead = ({ person: { name, images }, onBack }: { person: PlatformPortrait; onBack(): void }) => (
  <div className="beside">
    <Button variant="outline" size="sm" onClick={onBack}>
      <ArrowLeft className="icon" />
      返回人物列表
    </Button>
    <b className="cut">{name}</b>
    <span className="small quiet">{`${images.length} 套造型`}</span>
  </div>
)

type LooksProps = { person: PlatformPortrait; selectedId?: string; onChoose(look: PlatformPortraitLook): void }

/**
 * Every look can be clicked, including the one already selected, which reports it again and closes
 * the dialog. The description is left out when empty.
 */
const Looks = ({ person: { name, description, images }, selectedId, onChoose }: LooksProps) => (
  <div className="stack">
    {description && <p className="quiet">{description}</p>}
    <MediaGrid label={`${name}的造型`} least={168}>
      {images.map(look => (
        <MediaCard
          key={look.id}
          aria-label={`使用${look.name}造型${look.look}`}
          picture={<LazyPicture src={look.url} alt="" referrerPolicy="no-referrer" />}
          title={`造型 ${look.look}`}
          text={look.id === selectedId ? <Check className="icon" aria-label="已选择" /> : '选择形象'}
          chosen={look.id === selectedId}
          onClick={() => onChoose(look)}
        />
      ))}
    </MediaGrid>
  </div>
)
