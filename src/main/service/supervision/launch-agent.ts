import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { dataPath } from '../../foundation/data-folder.ts'
import { runCommand } from './system-command.ts'

/** A program that launchd keeps running for the user. */
interface LaunchAgent {
  label: string
  /** The path of its property list. */
  file: string
  /** What the property list should say. */
  text: string
}

interface AgentOptions {
  label: string
  programArguments: string[]
  throttleSeconds: number
  logName: string
}

/** Returns the user's numeric id, which names their launchd domain; null on systems without one. */
export function userId(): string | null {
  return process.getuid ? String(process.getuid()) : null
}

export function launchAgentFile(label: string): string {
  return join(homedir(), 'Library', 'LaunchAgents', `${label}.plist`)
}

export function describeAgent(options: AgentOptions): LaunchAgent {
  return { label: options.label, file: launchAgentFile(options.label), text: propertyList(options) }
}

/** Returns the property list on the disk; empty when there is none. Also makes the folders that the agent needs. */
export function installedText(agent: LaunchAgent): string {
  mkdirSync(join(homedir(), 'Library', 'LaunchAgents'), { recursive: true })
  mkdirSync(dataPath('logs'), { recursive: true })
  try {
    return readFileSync(agent.file, 'utf8')
  } catch {
    return ''
  }
}

/** Makes launchd run the agent with its new description, instead of an older one. */
export function replaceAgent({ label, file, text }: LaunchAgent, uid: string) {
  runCommand('launchctl', 'bootout', `gui/${uid}/${label}`)
  runCommand('launchctl', 'bootout', `user/${uid}/${label}`)
  writeFileSync(file, text)
  return runCommand('launchctl', 'bootstrap', `gui/${uid}`, file)
}

/** Returns the same text for the same options, since any difference from the file on the disk counts as a change. */
function propertyList({ label, programArguments, throttleSeconds, logName }: AgentOptions): string {
  const log = dataPath('logs', logName)
  const array = (items: string[]) => `<array>${items.map(string).join('')}</array>`
  const entries = [
    ['Label', string(label)],
    ['ProgramArguments', array(programArguments)],
    ['RunAtLoad', '<true/>'],
    ['KeepAlive', '<true/>'],
    ['ThrottleInterval', `<integer>${throttleSeconds}</integer>`],
    ['StandardOutPath', string(log)],
    ['StandardErrorPath', string(log)],
    ['AssociatedBundleIdentifiers', array(['app.ombrel.desktop'])],
    [
      'EnvironmentVariables',
      `<dict>
            <key>HOME</key>${string(homedir())}
            <key>PATH</key>${string(`/usr/local/bin:/usr/bin:/bin:${dataPath('bin')}`)}
            <key>TMPDIR</key>${string(dataPath('cache', 'tmp'))}
        </dict>`,
    ],
  ]
  return `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
    <dict>
${entries.map(([key, value]) => `        <key>${key}</key>\n        ${value}\n`).join('')}    </dict>
</plist>
`
}

function string(value: string): string {
  const escaped = value.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
  return `<string>${escaped}</string>`
}
