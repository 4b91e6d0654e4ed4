// Ombrel for people who use a screen reader, large text, the colours of their system, or an input method.

import { mkdirSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import type { AxeResults, RunOptions } from 'axe-core'
import type { FrameLocator } from 'playwright-core'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { makeMeetings } from '../scripts/bench/make-meetings.ts'
import { writeData } from '../src/testing/stored-meeting.ts'
import { tellAgent } from '../stand-ins/testing.ts'
import { main, ombrel, say, useOmbrel } from './journey.ts'

/**
 * The source text of axe-core, which examine puts into the windows. An ES module has no require of
 * its own, so one is made to find the file where the package is installed.
 */
const AXE = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

/**
 * Has many kinds of content in one page: properties, a ticked and an open task, a link, a
 * quotation, code and a table. The Knowledge test waits for "owner" and "Two of" and searches for
 * "beta", so these words must stay.
 */
const PAGE = `---
tags: [work]
owner: Lena
---
# Tasks

- [x] Call Ann
- [ ] Write to [Ben](https://ben.example)

> Two of \`four\` are open.

| When | What |
| --- | --- |
| May | Beta |
`
/**
 * Runs as text inside the page, where ombrel is the bridge. The ids are known only from the
 * answers, hence the chained calls. The date in 2020 is long past, which gives the to-dos the word
 * "overdue" that a test waits for. Promise.all makes the caller wait until everything is stored.
 */
const DATA = `Promise.all([
  ombrel.todos.add('Pay the rent').then(({ id }) => ombrel.todos.setDue(id, '2020-12-01')),
  ombrel.todos.add('Call home').then(({ id }) => ombrel.todos.setDone(id, true)),
  ombrel.todos.add('Book the flight tomorrow at 9am'),
  ombrel.bot.scheduleCreate({ title: 'Stretch', spec: { kind: 'monthly', hh: 9, mm: 0, day: 1 } }),
])`

// The tests share this one running application and its data. What a test changes in the emulated
// media, the size of the page or open dialogs stays for the next one unless it is put back.
useOmbrel({ conversation: '7-first-call-brightwater' })
beforeAll(async () => {
  // Without animations, so that nothing is examined while it is still fading in.
  await ombrel.page.emulateMedia({ reducedMotion: 'reduce' })
  // The data must be complete before the reload below, which makes the page start again with it.
  makeMeetings(ombrel.home, 6)
  writeData('wiki/default/wiki/tasks.md', PAGE)
  await main().locator('body').evaluate(DATA)
  await ombrel.page.reload()
})

/**
 * A text must be the whole name of the button, while a pattern may match a part. Taking the first
 * match avoids the error that Playwright raises when several elements fit.
 */
const button = (name: string | RegExp, window = main()) =>
  window.getByRole('button', { name, exact: true }).first()
/**
 * The key goes to whatever has the focus, in whichever window that is, so the step before has to
 * leave the focus in the right place.
 */
const press = (key: string) => ombrel.page.keyboard.press(key)

/** The problems found so far in the current test, each with the place where it was found. */
let faults: string[]
// Problems are collected and compared with an empty list at the end of a test, so that one run
// reports them for all the places it went through.
beforeEach(() => {
  faults = []
})

/**
 * Puts axe-core into the window, runs it in light and then in dark colours, and adds what it finds
 * to the faults instead of throwing. The page stays dark afterwards, until the next call begins
 * with light again.
 */
async function examine(place: string, window: FrameLocator): Promise<void> {
  const page = window.locator('html')
  // A document keeps its axe between calls, but a reload loses it, so it is set only where it is
  // missing. The function around the script keeps its variables out of the page and returns axe.
  await page.evaluate(`window.axe ??= (() => { ${AXE}; return axe })()`)
  // The light pass applies the default rules. The dark one repeats just the check of contrast,
  // since the colours are what changes between the two.
  const passes: [colorScheme: 'light' | 'dark', RunOptions][] = [
    ['light', {}],
    ['dark', { runOnly: ['color-contrast'] }],
  ]
  for (const [colorScheme, options] of passes) {
    await ombrel.page.emulateMedia({ colorScheme })
    // The first callback runs before the frame with the new colours is drawn, the second one in
    // the frame after it. With a single one, axe could still measure the old colours.
    await page.evaluate(`new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)))`)
    // The options become part of a script, so they have to be plain JSON. With preload off, axe
    // does not fetch style sheets or media before it starts.
    const found: AxeResults = await page.evaluate(
      `axe.run(${JSON.stringify({ resultTypes: ['violations'], preload: false, ...options })})`,
    )
    for (const { id, impact, nodes } of found.violations) {
      if (impact !== 'serious' && impact !== 'critical') continue
      // One entry for each element, such as "Home, dark: color-contrast in" and then its HTML.
      // Findings of lower impact have been skipped above.
      faults.push(...nodes.map(({ html }) => `${place}, ${colorScheme}: ${id} in ${html}`))
    }
  }
}

/** Opens a place, and examines it as soon as the text `sign` is there. */
async function visit(place: string, open: () => Promise<unknown>, sign: string | RegExp, window = main()) {
  // The sign should be a text that is not visible before. Otherwise the wait ends at once and the
  // previous state is examined.
  await open()
  await window.getByText(sign).first().waitFor()
  await examine(place, window)
}

/** Examines something that opens over a screen, such as a menu or a dialog, and closes it with Escape. */
async function peek(...place: Parameters<typeof visit>) {
  await visit(...place)
  await press('Escape')
}

test('axe-core finds no serious problem in Home, the chat, the to-dos and the meetings', async () => {
  await visit('Home', () => ombrel.goTo('Home'), 'Book the flight')
  await peek('the account', () => button(/Account menu/).click(), 'Log out')
  // The peek has closed this menu with Escape, so it is opened again to reach the tools.
  await button(/Account menu/).click()
  await visit('the tools', () => main().getByText('Tools & agents').click(), 'Airtable')
  await peek('a key', () => button('Connect Obsidian').click(), 'Show advanced')
  await peek('the AI applications', () => main().getByRole('radio', { name: 'Agents' }).click(), 'Cursor')
  await visit('Chat', () => ombrel.goTo('Chat'), 'Ask Ombrel anything')
  await visit(
    'an answer',
    async () => {
      // The answer is prepared before the question that contains "are there?" is sent. Its bold
      // text and code are there to be examined too.
      await ombrel.gateway.say('Four of them, **all** by `Friday`.', 'are there?')
      await say('How many are there?')
    },
    'Four of them',
  )
  await visit(
    "Google's set-up",
    async () => {
      await say('/setup google')
      await main()
        .getByRole('radio', { name: /Advanced/ })
        .click()
    },
    'Create a Cloud project',
  )
  await button('Stop for now').click()
  await peek('Memory', () => button('Memory').click(), 'Tell Ombrel')
  await button('Scheduled').click()
  // The click above has already opened the dialog, so there is nothing left to open. It is a visit
  // and not a peek because the next step needs the dialog.
  await visit('Scheduled', async () => {}, 'Stretch')
  await peek('a scheduled task', () => main().getByRole('dialog').getByText('Stretch').click(), 'Name')
  // The peek has closed the task; this second Escape closes the dialog that was behind it.
  await press('Escape')
  await visit('To-dos', () => ombrel.goTo('To-dos'), 'overdue')

  await visit('Meetings', () => ombrel.goTo('Meetings'), 'Warehouse weekly')
  await peek('the setup', () => button('Start meeting notes').click(), 'Summary style')
  await peek('the calendars', () => button('Link calendar').click(), 'Apple Calendar')
  await visit('a meeting', () => button('Design sync 0').click(), 'Decisions')
  await peek('the hand-off', () => button(/Hand off/).click(), 'Hand this meeting')
  await peek('a question', () => button('Regenerate').click(), 'is replaced')
  await peek('the recap', () => button('Share').click(), 'Send to')
  await peek('questions', () => press('Control+j'), 'Summarize so far')
  await visit('Dictation', () => ombrel.goTo('Dictation'), 'History')
  expect(faults).toEqual([])
})

test('axe-core finds no serious problem in what the chat shows of coding agents', async () => {
  const path = join(ombrel.home, 'harbour')
  mkdirSync(path)
  // JSON also serves as a literal in the script below, so quotes or backslashes in the path cannot
  // break it.
  const workspace = JSON.stringify({ path, level: 'edit' })
  await main().locator('body').evaluate(`ombrel.workspaces.create(${workspace})`)
  // The script leaves one new file with the word "Boats", which gives the signs "Changed 1 file"
  // and "+Boats" below. The other agent crashes, so that the chat shows a failure as well.
  tellAgent('codex', { script: 'echo Boats > index.html' })
  tellAgent('claude', { fault: 'crashes' })
  await ombrel.goTo('Chat')
  await visit("an agent's work", () => say('@codex write a start page'), 'Changed 1 file')
  await peek('its changes', () => button('View changes').click(), '+Boats')
  await visit('a failed agent', () => say('@claude write another one'), "here's my own take")
  await peek('the team', () => button(/Team$/).click(), 'Check again')
  await peek('a mention', () => main().getByRole('textbox').fill('@'), 'Code tasks')
  expect(faults).toEqual([])
})

/** Returns the texts that a screen reader reads out by itself within two seconds. */
const READ_OUT = `new Promise((done) => {
  const texts = []
  const isRead = (node) => node.parentElement?.closest('[aria-live], [role=log]')?.ariaLive !== 'off'
  const watcher = new MutationObserver((changes) => {
    const changed = changes.flatMap(({ type, target, addedNodes }) => (type === 'characterData' ? target : [...addedNodes]))
    texts.push(...changed.filter(isRead).map((node) => node.textContent))
  })
  watcher.observe(document.querySelector('[role=log]'), { subtree: true, childList: true, characterData: true })
  setTimeout(() => done(texts), 2000)
})`

test('the seconds that an agent has worked are not read out', async () => {
  // Sleeps far longer than the two seconds of listening, so that the agent is still at work while
  // the texts are collected.
  tellAgent('codex', { script: 'sleep 60' })
  await ombrel.goTo('Chat')
  await say('@codex wait')
  const card = main()
    .getByRole('listitem')
    .filter({ has: button('Stop') })
  await card.getByText('Ran cat index.html').waitFor()
  // The pattern accepts 1s to 9s but not 0s, so listening begins once the counter is running. The
  // texts that appeared at the start are not collected.
  await card.getByText(/^[1-9]s$/).waitFor()
  // Collects the new and changed texts in the log, except those whose nearest live region is
  // switched off. The counter may thus change, as long as it stands in such a region.
  expect(await main().locator('html').evaluate(READ_OUT)).toEqual([])
  // Ends the agent, which would otherwise go on working during the next test.
  await button('Stop').click()
  await main().getByText('Cancelled.').waitFor()
})

test('axe-core finds no serious problem in Knowledge and the settings', async () => {
  await visit('Knowledge', () => ombrel.goTo('Knowledge'), 'Tasks')
  await visit('a page', () => button(/^Tasks/).click(), 'Two of')
  await visit('its properties', () => button(/^Properties/).click(), 'owner')
  await peek('its menu', () => button(/^Tasks/).click({ button: 'right' }), 'Rename')
  await peek('sharing', () => button('Share').click(), 'Send to')
  await peek('adding', () => button('Add').click(), 'Add to Knowledge')
  await peek('jumping', () => press('Control+o'), 'esc')
  await peek('a search', () => main().getByLabel('Search Knowledge').fill('beta'), /^\d+ match/)
  await visit('the graph', () => main().getByRole('radio', { name: 'Graph' }).click(), 'The graph appears')

  await visit('Settings', () => ombrel.goTo('Settings'), 'Delete my account')
  await peek('a choice', () => main().getByRole('combobox', { name: 'Voice' }).click(), 'Polished')
  await peek('the avatars', () => button('Choose…').click(), 'Animals')
  await visit('a tool server', () => button('Add a server').click(), 'or a local command')
  await peek('a last question', () => button('Delete my account…').click(), 'Keep it')
  await button('Create a team').click()
  // Types into whatever has the focus, so this also relies on the form putting the focus in its
  // field when it opens.
  await ombrel.page.keyboard.type('Northpine')
  await press('Enter')
  // The team has to exist before Admin is opened, where its name is the sign.
  await main().getByRole('heading', { name: 'Northpine' }).waitFor()
  await visit('Admin', () => ombrel.goTo('Admin'), 'Northpine')
  expect(faults).toEqual([])
})

test('axe-core finds no serious problem in the small windows', async () => {
  // Locators search only when they are used, so they can be made before these windows show
  // anything.
  const [palette, popover, banner] = [
    ombrel.window('palette'),
    ombrel.window('popover'),
    ombrel.window('banner'),
  ]
  const [pill, consent, live] = [ombrel.window('dictation'), ombrel.window('consent'), ombrel.window('live')]
  await peek('the palette', () => press('ControlOrMeta+Shift+Space'), 'Save clipboard', palette)
  await peek('the popover', () => ombrel.page.locator('#menu-bar-icon').click(), 'Open main window', popover)
  // The time is worked out in the page when the script runs, so the reminder is due half a second
  // after that and not after this line.
  const plants = `{ title: 'Water the plants', spec: { kind: 'once', at: Date.now() + 500 } }`
  const remind = () => main().locator('body').evaluate(`ombrel.bot.scheduleCreate(${plants})`)
  await visit('a reminder', remind, 'Water the plants', banner)
  expect(await banner.getByRole('alert').innerText()).toContain('Water the plants')
  await button('Dismiss', banner).click()
  await ombrel.goTo('Chat')
  await press('Control')
  await visit('dictation', () => ombrel.localService().dictate('on its way'), 'on its way', pill)
  // The first press of Control began the dictation and this one ends it, after which the text is
  // inserted.
  await press('Control')
  await pill.getByText('Inserted').waitFor()
  // Waits until the notice has gone, so that the small window is done before the next shortcut.
  await pill.getByText('Inserted').waitFor({ state: 'detached' })

  await visit('the warning', () => press('Control+m'), 'tell everyone', consent)
  // The log of the live window is awaited only after this answer to the warning.
  await button(/told them/, consent).click()
  await live.getByRole('log').waitFor()
  // Enough for a summary, however few lines of the conversation are heard before the end.
  await ombrel.localService().say('The second floor is free from March on. '.repeat(5))
  await ombrel.localService().say("I'll send Helen the floor plan tomorrow.", 'mic')
  await visit('a meeting that runs', () => live.getByLabel(/^Ask Ombrel/).click(), 'Send Helen', live)
  // A screen reader waits for whole sentences.
  expect(await live.getByRole('log').getAttribute('aria-live')).toBe('polite')
  // Prepared before Enter asks for it. Tab first moves the focus on from the field that the click
  // above has reached.
  await ombrel.gateway.say('About the floor plan.', 'QUESTION: ')
  await press('Tab')
  await visit('an answer in it', () => press('Enter'), 'About the floor plan.', live)
  await visit('Home meanwhile', () => ombrel.goTo('Home'), 'Recording now')
  await button('End', live).click()
  await visit('its summary', async () => {}, 'The summary is ready.', live)
  expect(faults).toEqual([])
})

test('without animations, the focus returns to the button that has opened a form', async () => {
  await ombrel.goTo('Chat')
  // Pressing a key on a locator focuses the element first. A click would not test the way of
  // someone who uses the keyboard.
  await button('Scheduled').press('Enter')
  // Screen readers must not find the buttons of the messages behind it.
  await main().locator('[aria-live=off][inert]').first().waitFor({ state: 'attached' })
  const add = main().getByRole('button', { name: 'New', exact: true })
  await add.press('Enter')
  await main().getByRole('textbox', { name: 'What to do' }).press('Escape')
  // The focus may return a moment after the form closes, so the check is repeated until it holds.
  // The locator merely chooses the document in which the script looks for the focused element.
  await vi.waitFor(async () => expect(await add.evaluate('document.activeElement.innerText')).toBe('New'))
  await press('Escape')
})

/** Finds buttons, links and fields of which a part is cut off. */
const CUT_OFF = `[...document.querySelectorAll('button, a, input, select, textarea')].filter((control) => {
  const { left, right, width } = control.getBoundingClientRect()
  if (width < 2 || !control.checkVisibility()) return false
  for (let holder = control.parentElement; holder; holder = holder.parentElement) {
    const edges = holder.getBoundingClientRect()
    const { overflowX } = getComputedStyle(holder)
    if (overflowX === 'auto' && holder.scrollWidth > holder.clientWidth) return false
    if (overflowX !== 'visible' && (right > edges.right + 1 || left < edges.left - 1)) return true
  }
}).map((control) => control.ariaLabel || control.textContent)`

test('no button or field is cut off when the page is shown at twice the size', async () => {
  // Half of 1440 by 900, the size that is set again below. Showing a page at twice the size leaves
  // it just this much room.
  await ombrel.page.setViewportSize({ width: 720, height: 450 })
  const cutOff: Record<string, unknown> = {}
  for (const view of [
    'Home',
    'Chat',
    'To-dos',
    'Dictation',
    'Knowledge',
    'Settings',
    'Meetings',
    'Design sync 0',
  ]) {
    // The order of the list matters: "Design sync 0" is a meeting, and its button is reached from
    // the view before it.
    await button(view).click()
    await ombrel.page.waitForTimeout(300)
    // One pixel of overlap is tolerated. If a clipping holder ends at 700, a button that ends at
    // 701 passes and one that ends at 702 is reported. A control inside a holder that can be
    // scrolled sideways to reach it is not counted.
    cutOff[view] = await main().locator('html').evaluate(CUT_OFF)
  }
  await ombrel.page.setViewportSize({ width: 1440, height: 900 })
  // Joins the lists of the views, so that views without a finding add nothing: [] and ['Send']
  // become ['Send'].
  expect(Object.values(cutOff).flat()).toEqual([])
})

test('with the colours of the system, one still sees what is chosen and which switches are on', async () => {
  // The browser now replaces the colours of the page with those of the system, so a difference
  // that rests on the page's own colours can vanish.
  await ombrel.page.emulateMedia({ forcedColors: 'active' })
  await ombrel.goTo('Settings')
  // Looks at the first element that matches. Without a match the script throws, so a missing
  // switch fails the test. The selector stands between single quotes and must not contain any.
  const colorOf = (selector: string) =>
    main().locator('html').evaluate(`getComputedStyle(document.querySelector('${selector}')).backgroundColor`)
  // Counts the different colours: two selectors with the same background give 1, and 2 means that
  // they can be told apart.
  const looks = async (selectors: string[]) => new Set(await Promise.all(selectors.map(colorOf))).size
  const [on, off] = ['[role=switch][aria-checked=true]', '[role=switch][aria-checked=false]']
  expect(await looks(['[aria-current]', 'nav button:not([aria-current])'])).toBe(2)
  // Compares a switch with the part inside it, which would be invisible in the same colour.
  expect(await looks([on, `${on} > *`])).toBe(2)
  expect(await looks([off, `${off} > *`])).toBe(2)

  await ombrel.goTo('Chat')
  await main().getByRole('textbox').fill('@')
  await main().getByRole('option', { selected: true }).waitFor()
  const inkOf = (selector: string) =>
    main().locator('html').evaluate(`getComputedStyle(document.querySelector('${selector}')).color`)
  const chosen = '[role=option][aria-selected=true]'
  // The muted text in the chosen option has to take the colour of the option itself, or it could
  // be unreadable on the background of the system.
  expect(await inkOf(`${chosen} .text-muted`)).toBe(await inkOf(chosen))
  await main().getByRole('textbox').fill('')
  // Later tests use the same page, so the colours are put back, after the field has been emptied.
  await ombrel.page.emulateMedia({ forcedColors: 'none' })
})

test('while an input method is composing, Escape and Enter belong to it and not to the page', async () => {
  await ombrel.goTo('To-dos')
  await main().getByTitle('Add a sticky note').click()
  const note = main().getByRole('textbox', { name: 'What needs doing?' })
  // Playwright's keyboard cannot compose text, so the composition is made through the DevTools
  // protocol, which needs a browser based on Chromium.
  const devtools = await ombrel.page.context().newCDPSession(ombrel.page)
  // Places the cursor behind the composed text: for "ni hao" both ends of the selection are 6.
  const compose = (text: string) =>
    devtools.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  await compose('ni hao')
  await press('Escape')
  // This Enter confirms the composition. It must not save the note.
  await devtools.send('Input.dispatchKeyEvent', {
    type: 'rawKeyDown',
    key: 'Enter',
    code: 'Enter',
    windowsVirtualKeyCode: 229,
  })
  // The field is still open with its text, so neither Escape nor the first Enter has reached the
  // page as a command.
  expect(await note.inputValue()).toBe('ni hao')
  // Puts the final characters in place of the composition and so ends it. The next Enter is an
  // ordinary one again and saves the note.
  await devtools.send('Input.insertText', { text: '你好' })
  await press('Enter')
  await main().getByRole('article').filter({ hasText: '你好' }).waitFor()
})
