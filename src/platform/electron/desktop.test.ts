// Tests how the desktop uses Electron, with a stand-in for Electron's module that refuses whatever its documentation doesn't
// allow.

import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { startMac } from '../../../stand-ins/electron/mac.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { keyFileKeychain } from '../desk/keychain.ts'
import type { AskingPage, Desktop, DesktopWindow, WindowOptions } from '../desktop.ts'

// The calls from here to `vi.mock` run while this module loads, before any hook or test.
useFreshHome()

const mac = await startMac()
// The variables are set before `beforeAll` imports `desktop.ts`, so anything read from the
// environment during that import already finds them.
Object.assign(process.env, mac.environment, { OMBREL_UPDATE_FEED: 'https://updates.test/releases.json' })
// Vitest lifts this call above the imports, but the factory runs only when something first imports
// `electron`. The properties of `module.exports` then serve as the named exports that `desktop.ts`
// imports.
vi.mock('electron', async () => (await import('../../../stand-ins/electron/module.ts'))['module.exports'])

/** All functions of the desktop and its windows, and whether a test has called them. */
const calls = new Map<string, boolean>()
/**
 * One desktop serves all tests, so what a test leaves behind, such as a window or a listener, is
 * still there for the next one. The tests depend on their order.
 */
let desktop: Desktop

beforeAll(async () => {
  const { electronDesktop } = await import('./desktop.ts')
  desktop = watched(electronDesktop, '')
  await desktop.application.whenReady()
})
// A recorded fault fails the test in which it happened, even if each expectation of that test
// held. Nothing here empties the list, so the tests after it fail as well.
afterEach(() => expect(mac.faults).toEqual([]))
afterAll(() => mac.close())

/** The same object, but each call of its functions is recorded in `calls`. */
function watched<Part extends object>(part: Part, path: string): Part {
  // Nested objects are wrapped recursively and extend the path, so `quit` inside `application` is
  // recorded as `application.quit`. Plain values are copied once, at the time of wrapping.
  const members = Object.entries(part).map(([name, member]) => {
    if (typeof member === 'object' && member) return [name, watched(member, `${path}${name}.`)]
    if (typeof member !== 'function') return [name, member]
    // All windows from `open` share the prefix `window.`, so a name may already be recorded as
    // called. `?? false` keeps that `true` when a second window is wrapped.
    calls.set(path + name, calls.get(path + name) ?? false)
    // The member is called without its object, so a function of the desktop that relied on `this`
    // would fail here.
    const call = (...args: unknown[]) => {
      calls.set(path + name, true)
      return member(...args)
    }
    return [name, call]
  })
  return Object.fromEntries(members)
}

const ICON = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAQAAAC1HAwCAAAAC0lEQVR42mNk+A8AAQUBAScY42YAAAAASUVORK5CYII=',
  'base64',
)

// Two windows go through their whole life here. Their events land in one list, so the order
// between the windows is checked too.
test('windows show, hide, come back from the Dock and close', async () => {
  const told: string[] = []
  function open(name: string, options: Omit<WindowOptions, 'route'>): DesktopWindow {
    const window = watched(desktop.windows.create({ route: name, ...options }), 'window.')
    for (const event of [
      'show',
      'hide',
      'focus',
      'blur',
      'load-end',
      'open-link',
      'gone',
      'closed',
    ] as const) {
      // An entry is the window, the event and its details, joined by spaces, as in `panel gone
      // crashed`.
      window.on(event, (...details: string[]) => told.push([name, event, ...details].join(' ')))
    }
    return window
  }
  // Retries until the list holds exactly these events in this order, so an unexpected event fails
  // as well. Only then is the list emptied, in place, because the listeners push to this same
  // array.
  const hear = (...events: string[]) =>
    vi.waitFor(() => {
      expect(told).toEqual(events)
      told.length = 0
    })

  // The guard attaches itself to pages as they are created, so it has to be set before the first
  // window opens.
  desktop.requests.guardNavigation((url) => url.startsWith(desktop.requests.pagesAddress))
  const main = open('main', {
    title: 'Ombrel',
    width: 900,
    height: 600,
    show: true,
    windowButtons: { x: 1, y: 2 },
  })
  expect(main.isLoading()).toBe(true)
  await hear('main focus', 'main load-end')
  expect([main.isLoading(), main.isVisible(), main.isFocused()]).toEqual([false, true, true])
  expect([main.title(), main.fillsScreen(), main.isDestroyed()]).toEqual(['Ombrel', false, false])

  const panel = open('panel', { width: 300, height: 200, x: 0, y: 30, panel: true, level: 'pop-up-menu' })
  await hear('panel load-end')
  // Only the given sides change: `y` stays 30 and `width` stays 300.
  panel.setBounds({ x: 20, height: 100 })
  expect(panel.bounds()).toEqual({ x: 20, y: 30, width: 300, height: 100 })
  panel.setBackground('#ffffff')
  panel.setClickThrough(true)
  panel.showInactive()
  panel.moveToTop()
  // `showInactive` leaves the focus with the main window. Its blur is heard only after `focus` is
  // called on the panel.
  await hear('panel show')
  panel.focus()
  await hear('main blur', 'panel focus')
  panel.hide()
  await hear('panel blur', 'panel hide')

  const { application } = mac
  // A minimised window counts as not visible, and `show` has to bring it back with the focus.
  await application('handleWindow', main.id, 'minimise')
  expect(main.isVisible()).toBe(false)
  main.show()
  expect(main.isVisible()).toBe(true)
  await hear('main focus')

  expect(await application('mayNavigate', main.id, 'https://elsewhere.test/')).toBe(false)
  expect(await application('mayNavigate', main.id, `${desktop.requests.pagesAddress}index.html`)).toBe(true)
  // A page that wants to open a window gets none. The address arrives as an `open-link` event
  // instead.
  await application('openWindow', main.id, 'https://elsewhere.test/')
  await application('crash', panel.id)
  await hear('main open-link https://elsewhere.test/', 'panel gone crashed')

  const handler = vi.fn()
  // The title proves that the request was matched to its window. The arguments of the page arrive
  // together as one array, here `[1, 2]`.
  desktop.requests.handle('sum', ({ window, url }, numbers) => handler(window?.title(), url, numbers))
  await application('invoke', main.id, 'file:///', '1', 'sum', [1, 2])
  expect(handler).toHaveBeenCalledWith('Ombrel', 'file:///', [1, 2])
  // Resolves with the page that sent the message, so the test can send something back to it.
  const asked = Promise.withResolvers<AskingPage>()
  desktop.requests.onMessage('ready', asked.resolve)
  await application('tell', main.id, 'file:///', 'ready', [])
  ;(await asked.promise).send('news')
  main.send('news')

  // `on` returns a function that removes the listener. Until `keep` is called, closing the window
  // has no effect, and both windows are still listed below.
  const keep = main.on('close', (attempt) => attempt.prevent())
  main.close()
  expect(main.isDestroyed()).toBe(false)
  keep()
  expect(desktop.windows.all()).toHaveLength(2)
  panel.destroy()
  // Sending to a destroyed window must do nothing rather than throw.
  panel.send('news')
  main.forgetCloseListeners()
  main.close()
  await hear('panel closed')
  // No window may be left, since a later test expects a question to find none and to open its own
  // parent.
  await vi.waitFor(() => expect(desktop.windows.all()).toEqual([]))
})

test('events of the system reach the core', async () => {
  const told: unknown[] = []
  // Each key is an event of the desktop. Its value names the Electron module, that module's event
  // and the arguments it passes. The order matters, because the expectations below rely on it.
  const events = {
    'open-url': ['app', 'open-url', 'ombrel://shared'],
    'second-instance': ['app', 'second-instance', ['ombrel'], '/'],
    activate: ['app', 'activate', false],
    suspend: ['powerMonitor', 'suspend'],
    resume: ['powerMonitor', 'resume'],
    'screen-locked': ['powerMonitor', 'lock-screen'],
    'screen-unlocked': ['powerMonitor', 'unlock-screen'],
    'appearance-changed': ['nativeTheme', 'updated'],
  } as const
  for (const [event, [source, name, ...details]] of Object.entries(events)) {
    // Every argument is recorded. The first two events add two entries each, the other six only
    // their name, so the `false` of `activate` would show up if it were passed on.
    desktop.on(event as keyof typeof events, (...heard: unknown[]) => void told.push(event, ...heard))
    await mac.application('happens', source, name, ...details)
  }
  const [first, link, second, commandLine, ...others] = told
  expect([first, link, second, commandLine]).toEqual([
    'open-url',
    'ombrel://shared',
    'second-instance',
    ['ombrel'],
  ])
  expect(others).toEqual(Object.keys(events).slice(2))
})

test('the core can use the machine: dialogs, clipboard, pictures, keychain and more', async () => {
  const {
    application,
    screen,
    shortcuts,
    open,
    dialogs,
    notifications,
    clipboard,
    pictures,
    keychain,
    power,
  } = desktop
  expect([application.isReady(), application.locale(), application.isInApplicationsFolder()]).toEqual([
    true,
    'en-US',
    false,
  ])
  expect(application.downloadsFolder()).toBe(join(homedir(), 'Downloads'))
  application.registerLinkScheme('ombrel')
  application.setDockIcon('/icon.png')
  application.showDockIcon()
  expect(application.isDockIconVisible()).toBe(true)
  expect(application.takeSingleInstanceLock()).toBe(true)
  application.releaseSingleInstanceLock()

  expect(screen.all()).toEqual([screen.primary()])
  expect(screen.nearest(screen.pointer())).toEqual(screen.primary())
  expect(screen.isDark()).toBe(false)

  const pressed = vi.fn()
  // The elements are evaluated from left to right, so the keys are registered before the second
  // one asks about them.
  expect([shortcuts.register('Control+M', pressed), shortcuts.isRegistered('Control+M')]).toEqual([
    true,
    true,
  ])
  await mac.application('press', 'Control+M')
  shortcuts.unregister('Control+M')
  shortcuts.unregisterAll()
  // No test has called `showMenuBar` yet, so this must also work before the menu bar is set up.
  shortcuts.labelsChanged()
  expect(await mac.application('press', 'Control+M')).toBe(false)
  expect(pressed).toHaveBeenCalledOnce()

  await open.link('mailto:dana@harborline.example')
  await open.path('/a')
  open.reveal('/b')
  application.relaunch()
  await vi.waitFor(() =>
    expect(mac.deeds).toEqual([
      'shell.openExternal mailto:dana@harborline.example',
      'shell.openPath /a',
      'shell.showItemInFolder /b',
      'app.relaunch',
    ]),
  )

  // The user has closed all windows.
  const parent = vi.fn(() => desktop.windows.create({ route: '', width: 900, height: 600 }))
  dialogs.openParentWith(parent)
  const answer = dialogs.ask({
    message: 'Quit?',
    buttons: ['Wait', 'Quit'],
    defaultButton: 0,
    cancelButton: 0,
  })
  ;(await vi.waitUntil(() => mac.questions[0])).press('Quit')
  // The answer is the index of the pressed button: `Quit` is the second one, so 1.
  expect(await answer).toBe(1)
  expect(parent).toHaveBeenCalledOnce()
  // The same choice answers both file dialogs: opening returns the whole list, saving a single
  // path.
  mac.chosen = ['/a.pdf']
  expect(await dialogs.openFiles({ title: 'Add', multiple: true })).toEqual(['/a.pdf'])
  expect(await dialogs.saveFile({ name: 'notes.md' })).toBe('/a.pdf')

  const clicked = vi.fn()
  expect(notifications.isSupported()).toBe(true)
  notifications.show({ title: 'Tea', body: 'It is time', onClick: clicked })
  await mac.application('clickNotification', 'Tea')
  expect(clicked).toHaveBeenCalledOnce()
  await mac.application('refuseNotifications')
  // Only `onRefused` resolves this promise, so the test times out if the refusal isn't reported.
  await new Promise<void>((refused) =>
    notifications.show({ title: 'Tea', body: 'It is cold', onRefused: refused }),
  )

  await clipboard.writeImage(ICON)
  // Lending replaces the picture with the text. `giveBack` must restore the picture and leave no
  // text behind.
  const giveBack = await clipboard.lendText('dictated')
  expect(await clipboard.readText()).toBe('dictated')
  await giveBack()
  expect(await clipboard.read()).toEqual({ text: '', image: new Uint8Array(ICON) })
  await clipboard.writeText('')

  expect(await pictures.mayTake(true)).toBe(true)
  expect(await pictures.take()).toEqual(ICON)
  expect(await pictures.scale(ICON, 320, 'image/png')).toBe(
    `data:image/png;base64,${ICON.toString('base64')}`,
  )
  // Bytes that aren't a picture give null, not an error.
  expect(await pictures.scale(Buffer.from('none'), 320, 'image/jpeg')).toBeNull()

  expect(keychain.isAvailable()).toBe(true)
  // The sealed bytes are copied into a plain `Uint8Array`, so `unseal` can't depend on getting a
  // `Buffer`.
  expect(keychain.unseal(new Uint8Array(keychain.seal('secret')))).toBe('secret')
  // What `npm start` has sealed on this machine can be opened, too.
  expect(keychain.unseal(keyFileKeychain.seal('other'))).toBe('other')
  expect([power.idleSeconds(), power.isOnline(), desktop.isTrustedForAccessibility(false)]).toEqual([
    3,
    true,
    true,
  ])
  // The first call starts the blocker, the second one ends it at once.
  power.keepAwake()()
  // The empty string stands for the proxy of the system. A `data:` address needs no network, so
  // nothing has to listen on port 9.
  for (const proxy of ['', 'socks5h://127.0.0.1:9']) {
    expect(await (await desktop.fetchThrough(proxy, 'data:,hello')).text()).toBe('hello')
  }
})

test('the menu bar and the menu of a text are in the language of the application', async () => {
  const { showMenuBar } = await import('./menus.ts')
  let language: 'en' | 'zh' = 'en'
  const openHelp = vi.fn()
  await showMenuBar({ language: () => language, openHelp })
  // The list mixes the names of the menus with arrays of their items, and the filter keeps the
  // names.
  expect((await mac.application('menus')).filter((menu) => !Array.isArray(menu))).toEqual([
    'Ombrel',
    'Edit',
    'View',
    'Window',
    'Help',
  ])
  await mac.application('choose', 'Get help')
  expect(openHelp).toHaveBeenCalledOnce()

  const { id } = desktop.windows.create({ route: 'menus', width: 900, height: 600, show: true })
  const rightClick = (clicked: object) => mac.application('rightClick', id, clicked)
  expect(await rightClick({})).toEqual([])
  expect(await rightClick({ selectionText: 'pilot', editFlags: { canCopy: true } })).toEqual(['Copy'])
  const field = { isEditable: true, dictionarySuggestions: ['their'], editFlags: { canPaste: true } }
  expect(await rightClick(field)).toEqual(['their', 'Cut', 'Copy', 'Paste', 'Select All'])
  // An earlier test has left its deeds in this list, and the expectation below compares all of it.
  mac.deeds.length = 0
  expect(await mac.application('choose', 'their')).toBe(true)
  await vi.waitFor(() => expect(mac.deeds).toEqual(['webContents.replaceMisspelling their']))

  // The language is asked for again whenever labels are drawn, so changing the variable and
  // redrawing is enough.
  language = 'zh'
  desktop.shortcuts.labelsChanged()
  const labels = [...(await mac.application('menus')), ...(await rightClick(field))].flat().join()
  // After the name of the application is removed, no word in Latin letters may remain except the
  // suggestion `their`. A label left as `Copy` would fail.
  expect(labels.replaceAll('Ombrel', '')).not.toMatch(/(?!their)\b[a-z]+/i)
  desktop.windows.all()[0]!.destroy()
})

test('an update is downloaded, and the core can prevent the application from quitting for it', async () => {
  const told: string[] = []
  desktop.updates.on('staged', () => told.push('staged'))
  desktop.updates.on('quit-for-update', () => told.push('quit-for-update'))
  // Without this listener, the quit for the update would go ahead. It also shows that
  // `quit-for-update` comes before `before-quit`.
  const stay = desktop.on('before-quit', (attempt) => {
    told.push('before-quit')
    attempt.prevent()
  })
  await desktop.updates.check()
  await mac.application('happens', 'autoUpdater', 'update-downloaded', {}, 'Notes', '1.1.0')
  desktop.updates.quitAndInstall()
  await vi.waitFor(() => expect(told).toEqual(['staged', 'quit-for-update', 'before-quit']))
  desktop.application.quit()
  // An ordinary quit adds only a fourth entry, `before-quit`, and no second `quit-for-update`.
  expect(told).toHaveLength(4)
  // The next test has to be able to quit, so the listener must go.
  stay()
})

test('an open question is withdrawn when the application quits', async () => {
  const window = desktop.windows.create({ route: '', width: 900, height: 600, show: true })
  const closed = new Promise<void>((resolve) => window.on('closed', resolve))
  // This window stays open, since otherwise the process of this test would end.
  desktop.windows
    .create({ route: 'live', width: 300, height: 200 })
    .on('close', (attempt) => attempt.prevent())
  await mac.application('handleWindow', window.id, 'minimise')
  // No parent is given, so the question has to bring back the minimised window. Withdrawing it
  // answers with `cancelButton`, here 1.
  const answer = desktop.dialogs.ask({ message: 'Wait?', buttons: ['Quit', 'Wait'], cancelButton: 1 })
  await vi.waitUntil(() => mac.questions.length === 1)
  expect(window.isVisible()).toBe(true)
  desktop.application.quit()
  expect(await answer).toBe(1)
  await closed
  expect(mac.questions).toEqual([])
})

// This must stay last and needs the others to have run: the names of window functions enter
// `calls` only when a test opens a window.
test('the tests above call every function of the desktop', () => {
  const uncalled = [...calls].filter(([, wasCalled]) => !wasCalled).map(([name]) => name)
  // `exit` would end this process. The journey of the application in `e2e` tests it.
  expect(uncalled).toEqual(['application.exit'])
})
