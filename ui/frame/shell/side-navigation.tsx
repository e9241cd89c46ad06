/*
 * Draws the main sidebar, either in full or as a rail of icons, and marks the entry that fits the
 * path. Whether it is a rail is decided by the parent; the parts here only ask for a change
 * through `onExpand`. The scroll position goes to `navigationState` on every scroll and is read
 * back on mounting, so it outlives a remount. Groups such as the growth views unfold by path,
 * while the mentor group is opened by hand and keeps that in its own state.
 */
import {
  BadgeCheck,
  ChevronDown,
  Eraser,
  Files,
  Gauge,
  Headset,
  LayoutGrid,
  Newspaper,
  PanelLeftClose,
  PanelLeftOpen,
  Radio,
} from 'lucide-react'
import { useEffect, useId, useLayoutEffect, useRef, useState } from 'react'
import { useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { PersonaPortrait } from '#ui/kit/drawings/index.ts'
import { intoView } from '#ui/kit/parts/index.ts'
import { NavLink, NavTooltip } from './nav-link.tsx'
import {
  growthNavViews,
  isCurrentGrowthView,
  isGrowth,
  isMentor,
  mentorNavViews,
  navigationState,
} from './navigation.ts'
import { PosterWorkshops } from './poster-workshops.tsx'
import { VideoModes } from './video-modes.tsx'

type SideNavigationProps = {
  path: string
  rail: boolean
  /** Screen or window leave little room for the sidebar, so it has a button to expand and collapse it. */
  hasToggle: boolean
  onExpand(expanded: boolean): void
  /**
   * Disables the entries while work is running, but not the toggle.
   */
  shellBusy: boolean
}

export function SideNavigation({ path, rail, hasToggle, onExpand, shellBusy }: SideNavigationProps) {
  const loading = useWorkspaceValue('loading')
  const opening = useWorkspaceValue('opening')
  const nav = useRef<HTMLElement>(null)
  // Runs before the browser paints, so the restored position appears without a jump from the top.
  useLayoutEffect(() => {
    if (nav.current) nav.current.scrollTop = navigationState.navScrollTop
  }, [])
  // Starts with the path at mounting, so the effect below does nothing until the path really
  // changes.
  const lastPath = useRef(path)
  useEffect(() => {
    // After a remount the sidebar stays where the user scrolled it.
    if (lastPath.current === path) return
    lastPath.current = path
    // `location` is left out on purpose: it marks the parents of the current entry, and the first
    // match would be the parent instead of the page or step.
    const current = nav.current?.querySelector('[aria-current="page"], [aria-current="step"]')
    // Prefers the whole surrounding list, so that the neighbours come into view too. A poster step
    // sits in an `ol` inside the `ul` of workshops, so there the outer list is taken. A link
    // outside any list is shown by itself.
    intoView(current?.closest('ul') ?? current?.closest('ol') ?? current)
  }, [path])

  const entry = { collapsed: rail, disabled: shellBusy }
  // Passed to the entries whose screens have a navigation of their own: it withdraws an earlier
  // expansion, so that the sidebar can be a rail there.
  const collapse = () => onExpand(false)
  return (
    <nav
      ref={nav}
      className="scrolls"
      aria-label="主导航"
      inert={loading || opening !== null}
      // Ignores the second click of a double click, which may have begun on a button in the place of which the sidebar
      // has just appeared.
      onClickCapture={event => {
        // `detail` counts clicks in quick succession, so a single click has 1 and a key press 0,
        // and both pass. The capture phase puts this ahead of the links' own handlers.
        if (event.detail > 1) event.preventDefault()
      }}
      onScroll={event => {
        navigationState.navScrollTop = event.currentTarget.scrollTop
      }}
    >
      {hasToggle && <Toggle rail={rail} onExpand={onExpand} />}
      <NavLink
        {...entry}
        to="/"
        label="工作台"
        icon={<LayoutGrid className="icon" />}
        current={path === '/' && 'page'}
      />

      {!rail && <h2>社媒 IP 获客</h2>}
      <VideoModes path={path} collapsed={rail} shellBusy={shellBusy} />
      <NavLink
        {...entry}
        to="/live-acquisition"
        label="直播获客"
        icon={<Radio className="icon" />}
        current={path === '/live-acquisition' && 'page'}
      />
      <PosterWorkshops path={path} collapsed={rail} disabled={shellBusy} />
      <NavLink
        {...entry}
        to="/wechat-growth/$view"
        params={{ view: 'console' }}
        search={{}}
        label="公号获客"
        icon={<Newspaper className="icon" />}
        current={isGrowth(path) && 'location'}
      />
      {isGrowth(path) && <GrowthViews path={path} collapsed={rail} />}

      {!rail && <h2>私域转化</h2>}
      <NavLink
        {...entry}
        to="/private-conversion"
        label="AI客服"
        icon={<Headset className="icon" />}
        current={(path === '/private-conversion' || path === '/ai-customer') && 'page'}
        onClick={collapse}
      />
      <hr />
      <NavLink
        {...entry}
        to="/business-helper"
        label="生意帮手"
        icon={<PersonaPortrait persona="business-helper" size={24} />}
        current={path === '/business-helper' && 'page'}
        onClick={collapse}
      />
      <MentorGroup path={path} rail={rail} disabled={shellBusy} onExpand={onExpand} />
    </nav>
  )
}

/**
 * The current `rail` is also the wanted answer: a rail asks to be expanded with true, a full
 * sidebar to be collapsed with false.
 */
function Toggle({ rail, onExpand }: { rail: boolean; onExpand(expanded: boolean): void }) {
  const name = rail ? '展开主菜单' : '收起主菜单'
  const Icon = rail ? PanelLeftOpen : PanelLeftClose
  return (
    <NavTooltip label={name} enabled={rail}>
      <button type="button" className="row" aria-label={name} aria-expanded={!rail} onClick={() => onExpand(rail)}>
        <Icon className="icon" />
        {!rail && '收起菜单'}
      </button>
    </NavTooltip>
  )
}

/** Replace the labels in the collapsed sidebar. */
const growthIcons = {
  console: <Gauge className="icon" />,
  articles: <Files className="icon" />,
  deai: <Eraser className="icon" />,
  accounts: <BadgeCheck className="icon" />,
}

/**
 * Icons are given only in the rail, where they stand in for the labels. The page of a single
 * account marks the accounts view as current.
 */
const GrowthViews = ({ path, collapsed }: { path: string; collapsed: boolean }) => (
  <ul className="views" aria-label="公号获客">
    {growthNavViews.map(({ view, label }) => (
      <li key={view}>
        <NavLink
          to="/wechat-growth/$view"
          params={{ view }}
          search={{}}
          label={label}
          icon={collapsed && growthIcons[view]}
          collapsed={collapsed}
          current={isCurrentGrowthView(view, path) && 'page'}
        />
      </li>
    ))}
  </ul>
)

type MentorGroupProps = { path: string; rail: boolean; disabled: boolean; onExpand(expanded: boolean): void }

/**
 * A button that unfolds a list of links and has no screen of its own. On a mentor screen the
 * button is marked as the page while the list is closed, and as the location once the list can
 * show the page itself.
 */
function MentorGroup({ path, rail, disabled, onExpand }: MentorGroupProps) {
  const [opened, setOpened] = useState(false)
  const id = useId()
  const list = useRef<HTMLUListElement>(null)
  // A rail has no room for the list, but `opened` is kept, so the list is back when the sidebar is
  // expanded again.
  const open = opened && !rail
  useEffect(() => {
    // The list may open below the sidebar's visible part.
    if (open) intoView(list.current)
  }, [open])
  // In the rail a press always ends with the list open, even if `opened` is still true from
  // before; plain toggling would then expand the sidebar with the list closed.
  function press() {
    if (rail) onExpand(true)
    setOpened(rail || !opened)
  }
  // The list is hidden rather than left out, so the id in `aria-controls` refers to an element at
  // any time.
  return (
    <>
      <NavTooltip label="IP 导师" enabled={rail}>
        <button
          type="button"
          className="row"
          aria-label="IP 导师菜单组"
          aria-expanded={open}
          aria-controls={id}
          aria-current={isMentor(path) ? (open ? 'location' : 'page') : undefined}
          disabled={disabled}
          onClick={press}
        >
          <PersonaPortrait persona="mentor" size={24} />
          {!rail && 'IP 导师'}
          {!rail && <ChevronDown className="icon push" />}
        </button>
      </NavTooltip>
      <ul ref={list} id={id} className="views" hidden={!open}>
        {mentorNavViews.map(({ route, label }) => (
          <li key={route}>
            <NavLink
              to={route as string}
              label={label}
              collapsed={false}
              disabled={disabled}
              current={path === route && 'page'}
            />
          </li>
        ))}
      </ul>
    </>
  )
}
