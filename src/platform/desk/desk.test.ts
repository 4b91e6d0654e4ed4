import { expect, test } from 'vitest'
import type { WindowOptions } from '../desktop.ts'
import { createDesk } from './desk.ts'
import { displayOf } from './geometry.ts'

const MAIN: WindowOptions = { route: '', width: 1180, height: 875, minWidth: 920, minHeight: 600, show: true }
const PANEL: WindowOptions = { route: 'popover', width: 360, height: 262, panel: true, level: 'pop-up-menu' }

test('a higher level stays above, and the focus goes back to the window behind a hidden panel', () => {
  const desk = createDesk()
  const panel = desk.windows.create(PANEL)
  const main = desk.windows.create(MAIN)
  const seen: string[] = []
  panel.on('blur', () => seen.push('panel blurred'))
  main.on('focus', () => seen.push('main focused'))
  panel.show()
  main.moveToTop()
  expect(desk.windows.all()).toEqual([main, panel])

  panel.hide()
  expect(seen).toEqual(['panel blurred', 'main focused'])
  expect(main.isFocused()).toBe(true)
})

test('a window that refuses to close keeps the application running', () => {
  const desk = createDesk()
  const main = desk.windows.create(MAIN)
  const release = main.on('close', (event) => event.prevent())
  let endings = 0
  desk.on('all-windows-closed', desk.application.quit)
  desk.on('will-quit', () => endings++)
  desk.application.quit()
  expect(main.isDestroyed()).toBe(false)
  expect(desk.seat.ending()).toBeNull()

  release()
  desk.application.relaunch()
  desk.application.quit()
  expect(main.isDestroyed()).toBe(true)
  expect(desk.seat.ending()).toEqual({ exitCode: 0, startsAgain: true })
  expect(endings).toBe(1)
})

test('a page makes requests and hears events until it is loaded again', async () => {
  const desk = createDesk()
  const main = desk.windows.create(MAIN)
  desk.requests.handle('greet', (page, [name]) => {
    page.send('greeted')
    return `${page.url} ${name}`
  })
  const first = desk.seat.openPage(main)
  expect(await first.ask('greet', 'Ada')).toBe(`${desk.requests.pagesAddress}index.html Ada`)
  expect(first.received).toEqual([['greeted']])

  const second = desk.seat.openPage(main)
  main.send('open-chat')
  await first.ask('greet', 'Ada')
  expect(first.received).toEqual([['greeted']])
  expect(second.received).toEqual([['open-chat']])
})

test('a window shrinks to fit a small display, and a panel stays where the core puts it if it can', () => {
  const desk = createDesk()
  const main = desk.windows.create(MAIN)
  const panel = desk.windows.create({ ...PANEL, x: 1072, y: 36 })
  expect(panel.bounds()).toEqual({ x: 1072, y: 36, width: 360, height: 262 })

  const workArea = { x: 0, y: 28, width: 480, height: 772 }
  desk.seat.arrange([{ id: 1, bounds: { x: 0, y: 0, width: 480, height: 800 }, workArea, scaleFactor: 1 }])
  expect(main.bounds()).toEqual(workArea)
  expect(panel.bounds()).toEqual({ x: 120, y: 36, width: 360, height: 262 })
  const wide = desk.windows.create({ ...PANEL, width: 500, x: -10, y: 36 })
  expect(wide.bounds()).toEqual({ x: 0, y: 36, width: 480, height: 262 })
})

test('a window without a place is centred, and a window that a smaller display would hide is moved back into view', () => {
  const desk = createDesk()
  const main = desk.windows.create({ route: '', width: 900, height: 600 })
  expect(main.bounds()).toMatchObject({ x: 270, y: 164 })
  main.setBounds({ x: 1200 })
  expect(main.bounds()).toMatchObject({ x: 1200, y: 164, width: 900 })
  const workArea = { x: 0, y: 28, width: 1000, height: 700 }
  desk.seat.arrange([{ id: 1, bounds: workArea, workArea, scaleFactor: 1 }])
  expect(main.bounds()).toMatchObject({ x: 100, y: 128, width: 900 })
})

test.each([
  [1920, 1080, { x: 294, width: 1180 }],
  [1440, 900, { x: 0, width: 994 }],
  [1280, 800, { x: 0, width: 834 }],
  [1024, 700, { x: 0, width: 578 }],
  // Side by side, both windows would be too narrow to use.
  [900, 700, { x: 0, width: 900 }],
])(
  'on a display of %d × %d, a window without a place makes room for one that the core has placed',
  (width, height, beside) => {
    const desk = createDesk()
    const main = desk.windows.create(MAIN)
    const live = desk.windows.create({ route: 'live', width: 430, height: 644, x: 1002, y: 36 })
    desk.seat.arrange([displayOf(width, height)])
    const alone = main.bounds()
    live.setBounds({ x: width - 438, y: 36 })
    live.show()
    expect(main.bounds()).toMatchObject(beside)

    // Moving one window doesn't move the others.
    live.setBounds({ x: 100 })
    expect(main.bounds()).toMatchObject(beside)
    live.hide()
    expect(main.bounds()).toEqual(alone)
  },
)

test('a link that was to be opened while the page was reloaded is offered to the user afterwards', async () => {
  const desk = createDesk()
  const { host, search } = new URL(await desk.listen())
  const browser = new WebSocket(`ws://${host}/socket${search}`)
  await new Promise((open) => browser.addEventListener('open', open))
  const opening = desk.open.link('https://example.com/')
  browser.close()
  await opening
  expect(desk.seat.notices()).toMatchObject([{ link: 'https://example.com/' }])
  desk.close()
})
