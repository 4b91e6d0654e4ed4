// The list of the macOS permissions that Ombrel needs, with the purpose of each and a button to grant it.

import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { ombrel } from '../ombrel.ts'
import { useLanguage } from '../ui/language.ts'
import { PermissionLine } from './permission-line.tsx'
import { type PermissionRow, permissionRows, type RequestKind } from './permission-rows.ts'
import { type PermissionSummary, type Permissions, summarizePermissions } from './permission-summary.ts'
import { TEXTS } from './permission-texts.ts'
import { watchPermissions } from './permission-watch.ts'

interface PermissionsPanelProps {
  /** Called after every answer of the core. `isFirst` is true once: when the recording permissions are first known. */
  onState?: (summary: PermissionSummary, isFirst: boolean) => void
  /** For the onboarding: shows only what a meeting needs, with short texts. */
  compact?: boolean
}

/**
 * The keys are those of the rows, not of `Permissions`: `ax` stands for `accessibility` and
 * `input` for `inputMonitoring`. Each request resolves to the states it learned, which the watcher
 * merges into the ones it knows. The `Record` type makes a new kind without a request a type
 * error.
 */
const REQUESTS: Record<RequestKind, () => Promise<Permissions>> = {
  mic: ombrel.permissions.requestMic,
  audio: ombrel.permissions.requestSystemAudio,
  screen: ombrel.permissions.requestScreen,
  ax: ombrel.permissions.requestAccessibility,
  input: ombrel.permissions.requestInputMonitoring,
  automation: ombrel.permissions.requestAutomation,
}

export function PermissionsPanel({ onState, compact = false }: PermissionsPanelProps) {
  const language = useLanguage()
  const [perm, setPerm] = useState<Permissions | null>(null)
  const [running, setRunning] = useState<RequestKind | null>(null)
  const [requested, setRequested] = useState<ReadonlySet<RequestKind>>(new Set())
  const [screenSkipped, setScreenSkipped] = useState(false)
  const watch = useRef<ReturnType<typeof watchPermissions>>(null)

  // The watcher is started once and keeps this function. As an effect event it still reads the
  // current `onState` and `screenSkipped`; a plain closure would go on reporting the screen as not
  // skipped.
  const report = useEffectEvent((status: Permissions, isFirst: boolean) =>
    onState?.(summarizePermissions(status, screenSkipped), isFirst),
  )
  useEffect(() => {
    const started = watchPermissions({ onChange: setPerm, onStatus: report })
    watch.current = started
    return started.stop
  }, [])

  // Nothing is drawn until the first answer, or until the watcher gives up waiting for it. Hooks
  // have to stay above this line.
  if (!perm) return null

  // A row with a `pane` only opens the settings, and the regular checks notice what the user
  // changes there. For the others, `running` disables all rows until the request ends; `request`
  // catches a failed one, so the rows are enabled again.
  async function press({ kind, pane }: PermissionRow) {
    if (pane) return ombrel.permissions.openPane(pane)
    setRunning(kind)
    setRequested((before) => new Set(before).add(kind))
    await watch.current?.request(REQUESTS[kind])
    setRunning(null)
  }

  // The new `screenSkipped` is visible only in the next render, so `true` is passed directly. This
  // tells the parent at once instead of at the next check.
  function skipScreen(known: Permissions) {
    setScreenSkipped(true)
    onState?.(summarizePermissions(known, true), false)
  }

  return (
    <>
      {perm.listedAs && <p className="mb-4 text-sm text-ink">{TEXTS[language].listedAs(perm.listedAs)}</p>}
      <ul className={compact ? 'space-y-4' : 'divide-y divide-line *:py-3.5'}>
        {permissionRows(perm, { compact, requested, screenSkipped, language }).map((row) => (
          <PermissionLine
            key={row.id}
            {...row}
            isRunning={running === row.kind}
            isDisabled={running !== null}
            isSkipped={row.optional && screenSkipped}
            onPress={() => press(row)}
            onSkip={compact && row.optional && !screenSkipped ? () => skipScreen(perm) : undefined}
          />
        ))}
      </ul>
    </>
  )
}
