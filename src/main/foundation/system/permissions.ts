// The permissions that macOS has given to Ombrel. Two helper programs report those that the application can't check by
// itself. Whatever they have printed counts, even when they fail or run out of time afterwards.

import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { desktop } from '../../../platform/desktop.ts'
import type {
  AuxiliaryPermissions,
  CaptureGrants,
  PermissionsStatus,
} from '../../../shared/contract/permissions.ts'
import { dataPath } from '../data-folder.ts'
import { findHelperProgram } from '../helper-program.ts'
import { resolveUiLanguage } from '../settings.ts'
import { listedAs } from './listed-as.ts'

const PROBE_TIMEOUT_MS = 10_000
/** Long enough for the system to ask the user, and for the user to answer. */
const REQUEST_TIMEOUT_MS = 120_000

const AUTOMATION_TARGETS = [
  'com.google.Chrome',
  'com.apple.Safari',
  'com.microsoft.edgemac',
  'company.thebrowser.Browser',
]

export type PrivacyPane = 'Microphone' | 'ScreenCapture' | 'ListenEvent' | 'Automation' | 'Accessibility'

export async function getPermissionsStatus(): Promise<PermissionsStatus> {
  const [grants, inputMonitoring, automation] = await Promise.all([
    probeAssist('--probe-status'),
    inputMonitoringStatus(),
    automationStatus(),
  ])
  return {
    ...grants,
    ...getAccessibilityStatus(),
    inputMonitoring,
    automation,
    listedAs: listedAs(resolveUiLanguage()),
  }
}

export function openPrivacyPane(pane: PrivacyPane): void {
  const url = `x-apple.systempreferences:com.apple.preference.security?Privacy_${pane}`
  // Systems without this pane need no such permission, so a failure is ignored.
  desktop.open.link(url).catch(() => {})
}

// Microphone, screen and system audio

/** Returns whether Ombrel may use the microphone; null when that isn't known. */
export async function isMicGranted(): Promise<boolean | null> {
  const grants = await probeAssist('--probe-status')
  return grants?.mic ? grants.mic === 'granted' : null
}

export async function isScreenGranted(): Promise<boolean> {
  return (await probeAssist('--probe-status'))?.screen === 'granted'
}

export async function requestMic(): Promise<CaptureGrants> {
  return (await probeAssist('--probe-mic')) ?? {}
}

export async function requestScreen(): Promise<CaptureGrants> {
  const grants = (await probeAssist('--probe-screen')) ?? {}
  if (grants.screen === 'granted') return grants
  // macOS grants the screen in its settings only.
  openPrivacyPane('ScreenCapture')
  return { ...grants, screen: 'system_settings_opened' }
}

export async function requestSystemAudio(): Promise<CaptureGrants> {
  const grants = (await probeAssist('--probe-audio')) ?? {}
  if (grants.audio === 'denied') openPrivacyPane('ScreenCapture')
  return grants
}

/**
 * Runs the assist helper and returns what it reports; null when there is no helper, or when it failed without reporting
 * anything.
 */
async function probeAssist(argument: string): Promise<CaptureGrants | null> {
  const helper = assistHelperPath()
  if (!helper) return null
  const timeout = argument === '--probe-status' ? PROBE_TIMEOUT_MS : REQUEST_TIMEOUT_MS
  const { output, hasFailed } = await run(helper, [argument], timeout)
  const lines = [...output.matchAll(/^(mic|screen|audio): *(\S+)/gm)]
  if (hasFailed && lines.length === 0) return null
  return Object.fromEntries(lines.map(([, grant, word]) => [grant, word]))
}

/** The path of the assist helper inside a folder of programs. */
export const ASSIST_EXECUTABLE = 'Ombrel-Assist.app/Contents/MacOS/Ombrel-Assist'

export function hasAssistHelper(): boolean {
  return assistHelperPath() !== undefined
}

/** Returns the path of the assist helper. The installed one comes first, since it has the user's permissions. */
export function assistHelperPath(): string | undefined {
  const installed = dataPath('bin', ASSIST_EXECUTABLE)
  return existsSync(installed) ? installed : findHelperProgram(join('bin', ASSIST_EXECUTABLE))
}

// Keys pressed in other applications, and driving browsers

export async function inputMonitoringStatus(): Promise<AuxiliaryPermissions['inputMonitoring']> {
  return inputMonitoringWord(await inputMonitorMode(['--probe-input'], PROBE_TIMEOUT_MS))
}

export async function requestInputMonitoring(): Promise<Pick<AuxiliaryPermissions, 'inputMonitoring'>> {
  const answer = await inputMonitorMode(['--request-input'], REQUEST_TIMEOUT_MS)
  return { inputMonitoring: inputMonitoringWord(answer) }
}

function inputMonitoringWord(answer: string | null): AuxiliaryPermissions['inputMonitoring'] {
  return answer === 'granted' || answer === 'denied' ? answer : 'undetermined'
}

/** Returns whether Ombrel may control the browsers that are running. One browser that refuses outweighs the others. */
export async function automationStatus(request = false): Promise<AuxiliaryPermissions['automation']> {
  const mode = request ? '--request-automation' : '--probe-automation'
  const timeout = request ? REQUEST_TIMEOUT_MS : PROBE_TIMEOUT_MS
  const answers = await Promise.all(AUTOMATION_TARGETS.map((app) => inputMonitorMode([mode, app], timeout)))
  const running = answers.filter((answer) => answer && answer !== 'not_running')
  if (running.length === 0) return 'not_running'
  if (running.includes('denied')) return 'denied'
  return running.includes('granted') ? 'granted' : 'undetermined'
}

export async function requestAutomation(): Promise<Pick<AuxiliaryPermissions, 'automation'>> {
  return { automation: await automationStatus(true) }
}

/** Returns the first line that the input monitor prints; null when there is no such helper or it prints nothing. */
async function inputMonitorMode(args: string[], timeout: number): Promise<string | null> {
  const helper = findHelperProgram('OmbrelInputMonitor')
  if (!helper) return null
  const { output } = await run(helper, args, timeout)
  return output.trim().split('\n')[0]?.trim() || null
}

// Accessibility

function accessibilityGranted(): boolean {
  return process.platform !== 'darwin' || desktop.isTrustedForAccessibility(false)
}

export function getAccessibilityStatus(): Pick<AuxiliaryPermissions, 'accessibility'> {
  return { accessibility: accessibilityGranted() ? 'granted' : 'denied' }
}

export function requestAccessibility(): { accessibility: 'granted' | 'system_settings_opened' } {
  if (accessibilityGranted()) return { accessibility: 'granted' }
  desktop.isTrustedForAccessibility(true)
  openPrivacyPane('Accessibility')
  return { accessibility: 'system_settings_opened' }
}

function run(
  program: string,
  args: string[],
  timeout: number,
): Promise<{ output: string; hasFailed: boolean }> {
  return new Promise((resolve) => {
    execFile(program, args, { timeout, killSignal: 'SIGKILL' }, (error, output) =>
      resolve({ output, hasFailed: error !== null }),
    )
  })
}
