import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import type { DesktopShell, Display, Menu, Rect, Window, WindowOptions } from '#platform/shell/index.ts'
import { createMainWindow, type MainWindowOptions } from './main-window.ts'

const wide: Display = {
  id: 'wide',
  bounds: { x: 0, y: 0, width: 1920, height: 1080 },
  workArea: { x: 0, y: 0, width: 1920, height: 1040 },
}
const small: Display = {
  id: 'small',
  bounds: { x: 1920, y: 0, width: 1280, height: 720 },
  workArea: { x: 1920, y: 0, width: 1280, height: 680 },
}

/** The main window with a fake shell that records its calls. */
function setUp(changes: Partial<MainWindowOptions> = {}) {
  const done: string[] = []
  const listeners = new Map<string, () => void>()
  const told = (event: string) => listeners.get(event)?.()
  const machine = {
    displays: [wide, small],
    state: 'normal' as Window['state'],
    closed: false,
    bounds: wide.workArea as Rect,
    answer: 0,
    options: {} as WindowOptions,
    menus: [] as Menu[],
    boxes: [] as unknown[],
    mayNavigate: (_: string): boolean => true,
    newWindow: (_: string) => {},
    mayClose: (_: boolean): boolean | Promise<boolean> => true,
  }
  const listen = (event: string, listener: () => void) => {
    const before = listeners.get(event)
    listeners.set(event, () => {
      before?.()
      listener()
    })
    return () => listeners.delete(event)
  }
  const note = (what: string) => () => void done.push(what)
  const window = {
    page: {
      url: 'file:///ui.html#/voice',
      on: listen,
      load: async (url: string) => void done.push(`load ${url}`),
      send: (event: string) => void done.push(event),
      mayNavigate: (rule: typeof machine.mayNavigate) => Object.assign(machine, { mayNavigate: rule }),
      onNewWindow: (newWindow: typeof machine.newWindow) => Object.assign(machine, { newWindow }),
      onDownload() {},
    },
    get state() {
      return machine.state
    },
    get closed() {
      return machine.closed
    },
    bounds: () => machine.bounds,
    place: (bounds: Rect) => Object.assign(machine, { bounds }),
    limit: (limits: object) => done.push(`limit ${Object.values(limits)}`),
    mayClose: (rule: typeof machine.mayClose) => Object.assign(machine, { mayClose: rule }),
    on: listen,
    show: note('show'),
    focus: note('focus'),
    close: note('close'),
    destroy: note('destroy'),
  } as unknown as Window
  const shell = {
    displays: () => machine.displays,
    cursor: () => ({ x: 100, y: 100 }),
    onDisplays: (listener: () => void) => listen('displays', listener),
    createWindow: async (options: WindowOptions) => {
      Object.assign(machine, { options, bounds: options.bounds })
      return window
    },
    message: async (_: Window, box: unknown) => {
      machine.boxes.push(box)
      return machine.answer
    },
    openDialog: async () => ['/a.json'],
    openAddress: async (address: string) => void done.push(`open ${address}`),
    setMenu: (menus: Menu[]) => Object.assign(machine, { menus }),
  } as unknown as DesktopShell
  const main = createMainWindow({
    shell,
    platform: 'linux',
    productName: 'Morvia AI',
    version: '2.4.0',
    icon: '/icon.png',
    page: { bridge: '/bridge.js' },
    loader: () => null,
    isTrustedAddress: address => address === 'file:///ui.html',
    rendererURL: 'file:///ui.html',
    downloads: { place: async () => null, saved: async () => {} },
    savePage: () => Promise.reject(new Error('有尚未保存的修改')),
    saveHelper: async () => void done.push('save helper'),
    checkForUpdate: async () => {},
    onClosed: note('closed'),
    ...changes,
  })
  const click = async (label: string) => {
    const items = machine.menus.flatMap(menu => menu.items)
    const item = items.find(item => item !== 'separator' && item.label === label)
    await (typeof item === 'object' ? item.click?.() : undefined)
    return item
  }
  return { main, machine, done, told, click }
}

describe('opening', () => {
  test('the built-in interface is shown at once, on the display under the cursor, and stays where it is', async () => {
    const { main, machine, done } = setUp()
    await main.createWindow()
    expect(machine.options).toMatchObject({ show: true, bounds: { x: 120, y: 31, width: 1680, height: 978 } })
    expect(done).toEqual(['load file:///ui.html'])
    expect(machine.mayNavigate('https://example.com/')).toBe(false)
    expect(machine.mayNavigate('file:///ui.html')).toBe(true)
  })

  test('only a web page without a sign-in in its address is opened in the browser', async () => {
    const { main, machine, done } = setUp()
    await main.createWindow()
    for (const address of ['http://a.test/', 'file:///etc/passwd', 'https://me:word@a.test/', 'https://a.test/b'])
      machine.newWindow(address)
    expect(done.slice(1)).toEqual(['open https://a.test/b'])
  })

  test('with the loader the window appears once its page runs', async () => {
    const order: string[] = []
    const load = async () => void order.push('confirmed')
    const { main, machine, done } = setUp({ loader: () => ({ load, queueRestore: async () => {} }) })
    await main.createWindow()
    expect(machine.options.show).toBe(false)
    expect(order).toEqual(['confirmed'])
    expect(done).toEqual(['show'])
  })

  test('an interface that does not start fails the opening, and nothing is shown', async () => {
    const load = async () => {
      throw new Error('RESOURCE_START_TIMEOUT')
    }
    const { main, machine, done } = setUp({ loader: () => ({ load, queueRestore: async () => {} }) })
    await expect(main.createWindow()).rejects.toThrow('RESOURCE_START_TIMEOUT')
    expect(done).toEqual([])
    expect(machine.menus).toEqual([])
  })

  test('a page with unsaved work is left only when the user says so', async () => {
    const { main, machine, done } = setUp()
    await main.createWindow()
    expect([await machine.mayClose(false), machine.boxes, done.at(-1)]).toEqual([true, [], 'save helper'])
    expect(await machine.mayClose(true)).toBe(true)
    expect(done).not.toContain('dovrel:stay')
    machine.answer = 1
    expect(await machine.mayClose(true)).toBe(false)
    expect(done).toContain('dovrel:stay')
    expect(machine.boxes[0]).toMatchObject({ message: '当前页面有未保存的内容', buttons: ['离开', '留在此页'] })
  })

  test('a page that saves its work by itself closes without a question, which a hanging one brings after 2 seconds', async () => {
    vi.useFakeTimers()
    onTestFinished(() => void vi.useRealTimers())
    const savePage = vi.fn(async () => {})
    const { main, machine } = setUp({ savePage })
    await main.createWindow()
    expect([await machine.mayClose(true), machine.boxes]).toEqual([true, []])
    savePage.mockReturnValue(new Promise(() => {}))
    void machine.mayClose(true)
    await vi.advanceTimersByTimeAsync(1900)
    expect(machine.boxes).toEqual([])
    await vi.advanceTimersByTimeAsync(100)
    expect(machine.boxes).toHaveLength(1)
    void machine.mayClose(true)
    machine.closed = true
    await vi.advanceTimersByTimeAsync(2000)
    expect(machine.boxes).toHaveLength(1)
  })

  test('a page that keeps crashing is loaded again only on the user’s word, and on its first screen', async () => {
    const { main, machine, done, told } = setUp()
    await main.createWindow()
    for (let crash = 0; crash < 4; crash++) told('crashed')
    machine.answer = 1
    told('crashed')
    const again = 'load file:///ui.html#/voice'
    await vi.waitFor(() => expect(done.slice(1)).toEqual([again, again, again, 'load file:///ui.html', 'destroy']))
    expect(machine.boxes).toHaveLength(2)
  })

  test('a second launch brings the window forward, and does nothing once it has closed', async () => {
    const { main, done, told } = setUp()
    main.bringForward()
    await main.createWindow()
    main.bringForward()
    told('closed')
    main.bringForward()
    expect(done.slice(1)).toEqual(['show', 'focus', 'closed'])
    expect(main.current()).toBeNull()
  })
})

describe('following the displays', () => {
  beforeEach(() => void vi.useFakeTimers())
  afterEach(() => void vi.useRealTimers())
  const dropped = { x: 2000, y: 31, width: 1680, height: 978 }

  test('a window dropped on another display fits itself 250 ms after the last move', async () => {
    const { main, machine, done, told } = setUp()
    await main.createWindow()
    machine.bounds = dropped
    told('moved')
    vi.advanceTimersByTime(200)
    told('moved')
    vi.advanceTimersByTime(249)
    expect(machine.bounds).toEqual(dropped)
    vi.advanceTimersByTime(1)
    expect(machine.bounds).toEqual({ x: 1932, y: 12, width: 1256, height: 656 })
    expect(done.at(-1)).toBe('limit 500,360,1256,656')
  })

  test('within its display it stays as the user put it', async () => {
    const { main, machine, told } = setUp()
    await main.createWindow()
    const halfOutside = { x: -700, y: 500, width: 1600, height: 1000 }
    machine.bounds = halfOutside
    told('moved')
    told('resized')
    vi.advanceTimersByTime(1000)
    expect(machine.bounds).toEqual(halfOutside)
  })

  test.each([
    ['normal', true, { x: 12, y: 12, width: 1256, height: 656 }],
    ['maximised', false, undefined],
    ['minimised', false, undefined],
  ] as const)('after a change of resolution a %s window fits: %s', async (state, _, fitted) => {
    const { main, machine, told } = setUp()
    await main.createWindow()
    const before = machine.bounds
    machine.state = state
    machine.displays = [{ ...wide, workArea: { x: 0, y: 0, width: 1280, height: 680 } }]
    told('displays')
    told('moved')
    vi.advanceTimersByTime(250)
    expect(machine.bounds).toEqual(fitted ?? before)
  })

  test('after closing nothing is fitted any more', async () => {
    const { main, machine, told } = setUp()
    await main.createWindow()
    machine.bounds = dropped
    told('moved')
    told('closed')
    told('displays')
    vi.advanceTimersByTime(1000)
    expect(machine.bounds).toEqual(dropped)
  })
})

describe('the menu', () => {
  test('tells the version and what it can not open', async () => {
    const { main, machine, click } = setUp()
    await main.createWindow()
    await click('关于')
    await click('打开项目')
    expect(machine.boxes).toEqual([
      { title: 'Morvia AI', message: 'Morvia AI', detail: 'Morvia AI 桌面客户端\n版本：V2.4', buttons: ['好'] },
      { message: '暂不支持导入此项目文件', detail: '请在工作台中编辑内容。' },
    ])
    expect(await click('恢复内置界面')).toBeUndefined()
  })

  test('restores the built-in interface, and says so when that fails', async () => {
    const queueRestore = vi.fn(async () => {
      throw new Error('disk full')
    })
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    const { main, machine, click } = setUp({ loader: () => ({ load: async () => {}, queueRestore }) })
    await main.createWindow()
    await click('恢复内置界面')
    expect(queueRestore).toHaveBeenCalledOnce()
    expect(machine.boxes).toEqual([{ message: '操作未完成，请稍后重试' }])
  })

  test('starts with the program itself on macOS', async () => {
    const { main, machine } = setUp({ platform: 'darwin' })
    await main.createWindow()
    expect(machine.menus.map(menu => menu.label)).toEqual(['Morvia AI', '文件', '编辑', '视图', '窗口', '帮助'])
    expect(machine.options.chrome).toEqual({ titleBar: 'hidden', buttons: { x: 14, y: 15 } })
  })
})
