// The script of the desk's page, a small desktop that shows each window of the core in a frame.

import type { Point } from '../../desktop.ts'
import { displayOf, freePlace } from '../geometry.ts'
import type { DeskMessage, DeskState, Report } from '../wire.ts'
import css from './desk.css?inline'
import { createDialogs } from './dialogs.ts'
import { element } from './element.ts'
import { runErrand } from './errands.ts'
import { createFramePages, isOnDragRegion } from './frame-host.ts'
import { watchGestures } from './gesture.ts'
import { keepKey } from './key.ts'
import { createKeyWatch } from './keys.ts'
import { tabIcon } from './logo.ts'
import { showLoss } from './lost-connection.ts'
import { createMenuBar } from './menu-bar.ts'
import { createNotifications } from './notifications.ts'
import { createShelf } from './shelf.ts'
import { findShortcut } from './shortcuts.ts'
import { connect } from './socket.ts'
import { keepAwake } from './wake-lock.ts'
import { wallpaper } from './wallpaper.ts'
import { createWindows } from './windows.ts'
import { speak } from './words.ts'

const INPUT_REPORT_MS = 100

let state: DeskState = JSON.parse(document.getElementById('state')!.textContent!)
speak(state.language)
let focusedWindow = focusInState()
let windowLeft = 0
/** How often the user has moved the focus on this page. */
let focusChanges = 0
let isActive = true
/** True while the Tab key moves the focus. */
let isTabbing = false
/** The window that the user has entered with Tab although it can't have the desk's focus, such as a card in the corner. */
let visitedWindow = 0
let lastInput: Point = { x: 0, y: 0 }
let inputReportedAt = 0
let isInputDue = false

const report = (news: Report) => socket.report(news)
const watchKeys = createKeyWatch(report)
const layer = element('main', { className: 'windows' })
const windows = createWindows(layer, report)
const frames = createFramePages({
  report,
  viewOf: windows.viewOf,
  moved,
  keyPressed,
  watchKeys,
  pressed(view, event, at) {
    menuBar.closeMenu()
    moved(at)
    if (view.options.focusable !== false) focus(view.id)
    if (event.button === 0 && isOnDragRegion(event)) windows.startMove(view, event, at)
  },
  zoomed({ id, options }) {
    if (options.maximizable !== false && !options.panel)
      report({ kind: 'window-button', window: id, button: 'zoom' })
  },
  hasFocus: (frame) => isInFrames() && windows.viewOf(frame)?.id === focusedWindow,
  focusChanged() {
    setTimeout(followFocus)
  },
  entered({ id, options }) {
    if (!isTabbing) return
    if (options.focusable === false) visitedWindow = id
    else focus(id)
  },
})
Object.assign(window, { frameHost: frames })

// The windows come first, so that their pages load while the rest of the desk is drawn.
document.body.append(layer)
showFirstWindow()
drawWindows()
// This comes after the windows because the browser's storage is slow.
keepKey()
document.head.append(element('style', { textContent: css }), tabIcon())
const socket = connect(receive, showLoss)

const menuBar = createMenuBar(report)
const notices = createNotifications(report)
const shelf = createShelf(report)
const dialogs = createDialogs(report)
layer.before(wallpaper())
layer.after(shelf.element, menuBar.element, notices.element)
draw()
tellSurroundings()
addEventListener('resize', tellSurroundings)
addEventListener('online', tellSurroundings)
addEventListener('offline', tellSurroundings)
matchMedia('(prefers-color-scheme: dark)').addEventListener('change', tellSurroundings)
addEventListener('focus', () => setTimeout(followFocus))
addEventListener('blur', () => setTimeout(followFocus))
addEventListener('pointermove', ({ clientX, clientY }) => moved({ x: clientX, y: clientY }))
addEventListener('keydown', keyPressed)
watchKeys(window)
watchGestures(window)
layer.addEventListener('pointerdown', ({ target }) => target === layer && focus(0))

/** Each message begins with the number of the page that it is for; 0 is this page. */
function receive(text: string): void {
  const end = text.indexOf(' ')
  const page = Number(text.slice(0, end))
  const body = text.slice(end + 1)
  if (page === 0) obey(JSON.parse(body))
  else frames.deliver(page, body)
}

function obey(message: DeskMessage): void {
  if (message.kind === 'go') frames.go(message.page, message.url)
  if (message.kind === 'errand') void runErrand(message.task, message.errand, report)
  if (message.kind === 'state') {
    state = message.state
    speak(state.language)
    // The first state arrives after the core was told the size of the desk. By then, all windows have their final places.
    document.body.classList.add('is-arranged')
    draw()
    // If the user has moved the focus since the core sent this state, the state is outdated and must not move the focus back.
    if (message.heardFocusChanges === focusChanges) focusedWindow = focusInState()
    followFocus()
  }
}

/**
 * Shows the desk at once if it has only one window and that has no place of its own. The core doesn't know this page's size and
 * colour scheme yet, and while it is starting, it is too busy to answer soon.
 */
function showFirstWindow(): void {
  const [window, ...others] = state.windows
  if (!window?.isUnplaced || others.length > 0) return
  window.bounds = freePlace(displayOf(innerWidth, innerHeight).workArea, window.options)
  // A light window would flash up on a dark desk. "Canvas" is the browser's own dark background.
  if (matchMedia('(prefers-color-scheme: dark)').matches) window.background = 'Canvas'
  document.body.classList.add('is-arranged')
}

function drawWindows(): void {
  windows.draw(state.windows, displayOf(innerWidth, innerHeight).workArea)
}

function draw(): void {
  drawWindows()
  shelf.draw(state.windows)
  menuBar.draw(state.shortcuts)
  notices.draw(state.notices)
  dialogs.draw(state.dialogs)
  keepAwake(state.keepsAwake)
}

function focusInState(): number {
  return state.windows.find((window) => window.isFocused)?.id ?? 0
}

function tellSurroundings(): void {
  report({
    kind: 'surroundings',
    width: innerWidth,
    height: innerHeight,
    scaleFactor: devicePixelRatio,
    isDark: matchMedia('(prefers-color-scheme: dark)').matches,
    isOnline: navigator.onLine,
  })
}

function focus(window: number): void {
  visitedWindow = 0
  if (focusedWindow === window) return
  focusedWindow = window
  focusChanges += 1
  report({ kind: 'focus', window, focusChanges })
}

/** Keeps the browser's focus in the window that has the desk's focus, and tells the core when the user leaves the page. */
function followFocus(): void {
  const isHere = document.hasFocus()
  if (isActive && !isHere) {
    windowLeft = focusedWindow
    focus(0)
  }
  if (!isActive && isHere && focusedWindow === 0) focus(windowLeft)
  isActive = isHere
  if (isActive && isInFrames() && !isVisiting()) windows.giveFocus(focusedWindow)
}

function isVisiting(): boolean {
  const { activeElement } = document
  return activeElement instanceof HTMLIFrameElement && windows.viewOf(activeElement)?.id === visitedWindow
}

/** False if the menu bar, a notice or a dialog has the focus, which they keep. */
function isInFrames(): boolean {
  return document.activeElement === document.body || document.activeElement instanceof HTMLIFrameElement
}

/** Takes the focus off the desk's own buttons, so that the window which a shortcut opens can get it. */
function leaveButtons(): void {
  const { activeElement } = document
  if (activeElement instanceof HTMLElement && !isInFrames() && !activeElement.closest('dialog'))
    activeElement.blur()
}

function moved(at: Point): void {
  windows.pointerMoved(at)
  lastInput = at
  tellInput()
}

function keyPressed(event: KeyboardEvent): void {
  tellInput()
  if (event.key === 'Tab') {
    isTabbing = true
    setTimeout(() => {
      isTabbing = false
    })
  }
  const keys = findShortcut(event, state.shortcuts)
  if (!keys) return
  event.preventDefault()
  event.stopPropagation()
  leaveButtons()
  report({ kind: 'shortcut', keys })
}

/**
 * Tells the core where the pointer is and that the user is active. It needs that for the place of windows and for the idle time,
 * so a few reports a second are enough.
 */
function tellInput(): void {
  if (isInputDue) return
  isInputDue = true
  const wait = Math.max(0, inputReportedAt + INPUT_REPORT_MS - performance.now())
  setTimeout(() => {
    isInputDue = false
    inputReportedAt = performance.now()
    report({ kind: 'input', ...lastInput })
  }, wait)
}
