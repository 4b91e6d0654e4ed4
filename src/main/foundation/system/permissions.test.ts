/*
 * Checks how permission answers are put together from what two helper programs print, from the
 * desktop and from the environment. Shell scripts written into a temporary home stand in for the
 * helpers, so the real path runs: find the program, start it, parse its output. A simulated
 * desktop records the settings links that were opened, and a test that needs another language,
 * packaging or accessibility answer installs its own desktop.
 */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { createDesk, type Desk } from '../../../platform/desk/desk.ts'
import { useDesktop } from '../../../platform/desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { useMac, writeProgram } from '../../../testing/mac.ts'
import {
  automationStatus,
  getPermissionsStatus,
  inputMonitoringStatus,
  isMicGranted,
  requestAccessibility,
  requestMic,
  requestScreen,
  requestSystemAudio,
} from './permissions.ts'

const PANE = 'x-apple.systempreferences:com.apple.preference.security?Privacy_'

useFreshHome()
let desk: Desk
beforeEach(() => {
  desk = createDesk({ resourcesFolder: join(homedir(), 'resources') })
  useDesktop(desk)
})

/**
 * Writes to the installed place in the data folder, which is looked at before any helper that
 * comes with the application.
 */
function writeAssistHelper(script: string): void {
  writeProgram(join(homedir(), '.ombrel/bin/Ombrel-Assist.app/Contents/MacOS/Ombrel-Assist'), script)
}

function writeInputMonitor(script: string): void {
  writeProgram(join(homedir(), 'resources/OmbrelInputMonitor'), script)
}

test('without the helper programs, only the permissions that the application can check by itself are known', async () => {
  // No helper means null inside, which becomes "undetermined" for input monitoring and
  // "not_running" for automation. `toEqual` ignores keys that are undefined, so `listedAs` may be
  // absent here.
  expect(await getPermissionsStatus()).toEqual({
    accessibility: 'granted',
    inputMonitoring: 'undetermined',
    automation: 'not_running',
  })
  expect(await requestMic()).toEqual({})
  expect(await isMicGranted()).toBeNull()
})

test('what the assist helper has printed counts, even when it fails afterwards', async () => {
  // Of two lines for one grant the later wins, so the microphone ends as granted. "screen:" has no
  // word after it and is dropped. Any other argument exits without output, which is why
  // `requestMic` below gets an empty answer.
  writeAssistHelper(`
    [ "$1" = --probe-status ] || exit 1
    echo "starting"; echo "mic: undetermined"; echo "screen:"; echo "mic:  granted"; exit 3`)
  expect(await getPermissionsStatus()).toMatchObject({ mic: 'granted' })
  expect(await getPermissionsStatus()).not.toHaveProperty('screen')
  expect(await isMicGranted()).toBe(true)
  expect(await requestMic()).toEqual({})
})

describe('asking for a permission that only the system settings can give opens them', () => {
  test.each([
    { grants: 'screen: granted', answer: { screen: 'granted' }, opened: [] },
    {
      grants: 'screen: denied',
      answer: { screen: 'system_settings_opened' },
      opened: [`${PANE}ScreenCapture`],
    },
  ])('when the helper reports "$grants"', async ({ grants, answer, opened }) => {
    writeAssistHelper(`echo "${grants}"`)
    expect(await requestScreen()).toEqual(answer)
    expect(desk.seat.opened).toEqual(opened)
  })

  // Screen opens the settings for every answer but "granted", while audio does so for "denied"
  // alone. Both lead to the same pane.
  test('for system audio only once it was refused', async () => {
    writeAssistHelper('echo "audio: unknown"')
    expect(await requestSystemAudio()).toEqual({ audio: 'unknown' })
    expect(desk.seat.opened).toEqual([])
    writeAssistHelper('echo "audio: denied"')
    expect(await requestSystemAudio()).toEqual({ audio: 'denied' })
    expect(desk.seat.opened).toEqual([`${PANE}ScreenCapture`])
  })
})

// Browsers that aren't running are left out first. Among the rest one "denied" decides, then one
// "granted"; so granted with undetermined is granted, and "not_running" needs all of them closed.
test.each([
  { chrome: 'granted', safari: 'denied', together: 'denied' },
  { chrome: 'granted', safari: 'undetermined', together: 'granted' },
  { chrome: 'not_running', safari: 'undetermined', together: 'undetermined' },
  { chrome: 'not_running', safari: 'not_running', together: 'not_running' },
])(
  'automation of Chrome $chrome and of Safari $safari is $together',
  async ({ chrome, safari, together }) => {
    // Safari's branch exits with 1 to show that a printed word counts despite the failure. The
    // last branch answers for the other browsers that are asked about.
    writeInputMonitor(`case "$1 $2" in
    "--probe-automation com.google.Chrome") echo ${chrome} ;;
    "--probe-automation com.apple.Safari") echo ${safari}; exit 1 ;;
    *) echo not_running ;;
  esac`)
    expect(await automationStatus()).toBe(together)
  },
)

// Only the first line is read, and a word other than "granted" or "denied" becomes "undetermined".
test.each([
  ['denied', 'denied'],
  ['restricted', 'undetermined'],
])('an input monitor that prints "%s" means "%s"', async (printed, word) => {
  writeInputMonitor(`echo ${printed}; echo more`)
  expect(await inputMonitoringStatus()).toBe(word)
})

describe('on macOS', () => {
  useMac()

  // The bundle identifier is looked up before `TERM_PROGRAM`. "vscode" is not a known name, so the
  // last row falls back to the general wording.
  test.each([
    ['com.apple.Terminal', 'Apple_Terminal', 'en', '“Terminal”'],
    ['', 'Apple_Terminal', 'zh', '「终端」'],
    // Other editors give this name too.
    ['com.microsoft.VSCode', 'vscode', 'en', '“Visual Studio Code”'],
    ['org.example.Editor', 'vscode', 'en', 'the terminal from which you started Ombrel'],
  ])('started in %s (%s), Ombrel is listed as its terminal', async (bundle, program, locale, shown) => {
    vi.stubEnv('__CFBundleIdentifier', bundle)
    vi.stubEnv('TERM_PROGRAM', program)
    const listedAs = async (isPackaged: boolean) => {
      useDesktop(createDesk({ locale, isPackaged }))
      return (await getPermissionsStatus()).listedAs
    }
    // A packaged application has its own entry in the system's list, so the same environment then
    // yields undefined.
    expect([await listedAs(false), await listedAs(true)]).toEqual([shown, undefined])
  })

  test('accessibility is asked for once, and the settings open', () => {
    const prompts: boolean[] = []
    useDesktop({
      ...desk,
      isTrustedForAccessibility(prompt) {
        prompts.push(prompt)
        return false
      },
    })
    expect(requestAccessibility()).toEqual({ accessibility: 'system_settings_opened' })
    // The first call only looks, and the second lets the system ask. An answer of true to the
    // first would end the request there, without opening the settings.
    expect(prompts).toEqual([false, true])
    expect(desk.seat.opened).toEqual([`${PANE}Accessibility`])
  })
})
