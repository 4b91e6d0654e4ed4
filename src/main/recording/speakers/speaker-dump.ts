// Writes a file for support with what the windows of the meeting applications hold and what Ombrel makes of it. The
// file stays on the user's machine unless they send it.

import { desktop } from '../../../platform/desktop.ts'
import { writeFileAtomicSync } from '../../foundation/atomic-write.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { meetingApps, seenPeople } from './meeting-apps.ts'
import { redactDumpLine } from './redact-dump.ts'
import { monitorPath } from './speaker-monitor.ts'
import { speakerMarks, withoutPrivateTitles } from './speaker-verdict.ts'

const OWNER_ONLY = 0o600

/** Writes the file, replacing the last one, and returns its path. */
export function writeSpeakerDump(dump: string[], verdict: string, names: string[]): string {
  const marks = speakerMarks(dump).length
  const { running, windows } = meetingApps()
  // Long names first, since a long name may contain a shorter one.
  const people = seenPeople().sort((one, other) => other.length - one.length)
  const path = dataPath('logs', 'speaker-dump.txt')
  const lines = [
    `# Ombrel speaker diagnostic — ${new Date().toISOString()}`,
    `# app ${desktop.application.version} · helper ${monitorPath() ?? '(missing)'}`,
    `# running: ${JSON.stringify(running)}`,
    `# windows: ${JSON.stringify(withoutPrivateTitles(windows))}`,
    `# names: ${JSON.stringify(names)}`,
    `# verdict: ${verdict}`,
    `# marker-like lines: ${marks} / ${dump.length}`,
    '',
    ...dump.map((line) => redactDumpLine(line, people, marks === 0)),
  ]
  writeFileAtomicSync(path, lines.join('\n'), OWNER_ONLY)
  return path
}
