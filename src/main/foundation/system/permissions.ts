// What macOS lets Ombrel do. Two small programs answer for the grants that the application can't read by itself; it
// counts whatever they printed, even when they failed or ran out of time afterwards.

import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { desktop } from '../../../platform/desktop.ts'
import type {
  AuxiliaryPermissions,
  CaptureGrants,
  PermissionsStatus,
} from '../../../shared/contract/system.ts'
import { dataPath } from '../data-folder.ts'
import { findHelperProgram } from '../helper-program.ts'

const PROBE_TIMEOUT_MS = 10_000
/** The system may ask, and the user takes the time to answer. */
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
  return { ...grants, ...getAccessibilityStatus(), inputMonitoring, automation }
}

export function openPrivacyPane(pane: PrivacyPane): void {
  const url = `x-apple.systempreferences:com.apple.preference.security?Privacy_${pane}`
  // Where there is no such pane, there is nothing to grant either.
  desktop.open.link(url).catch(() => {})
}

// Microphone, screen and system audio

/** Null while nobody can tell. */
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

/** Runs the assist helper; null when there is none, or when it failed without a word. */
async function probeAssist(argument: string): Promise<CaptureGrants | null> {
  const helper = assistBin()
  if (!helper) return null
  const timeout = argument === '--probe-status' ? PROBE_TIMEOUT_MS : REQUEST_TIMEOUT_MS
  const { output, hasFailed } = await run(helper, [argument], timeout)
  const lines = [...output.matchAll(/^(mic|screen|audio): *(\S+)/gm)]
  if (hasFailed && lines.length === 0) return null
  return Object.fromEntries(lines.map(([, grant, word]) => [grant, word]))
}

/** Where the helper lies in the folders of programs. */
export const ASSIST_EXECUTABLE = 'Ombrel-Assist.app/Contents/MacOS/Ombrel-Assist'

export function hasAssistHelper(): boolean {
  return assistBin() !== undefined
}

/** The installed helper comes first: it is the one that the user has granted. */
export function assistBin(): string | undefined {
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

/** One refusing browser outweighs the grants of the others. */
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

/** The first line that the input-monitor helper prints; null when there is no helper or no answer. */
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
