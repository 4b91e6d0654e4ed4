// The card that shows what a coding agent is doing, and afterwards what it has changed. The core keeps it up to date.

import { Square } from 'lucide-react'
import { useState } from 'react'
import { AGENT_PROFILES } from '../../../src/shared/agent-profiles.ts'
import type { AgentRun } from '../../../src/shared/contract/bot-chat.ts'
import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import { taskLine } from '../../../src/shared/tasks/task-line.ts'
import { AgentAvatar } from '../../agents/agent-avatar.tsx'
import { useReadyAgents } from '../../agents/known-agents.ts'
import { Markdown } from '../../markdown/markdown.tsx'
import { ombrel } from '../../ombrel.ts'
import { runSchedule } from '../../schedules/known-schedules.ts'
import { useNow } from '../../ui/behaviour/use-now.ts'
import { Button } from '../../ui/button.tsx'
import { Chip } from '../../ui/chip.tsx'
import { classes } from '../../ui/classes.ts'
import { cancelTurn } from '../chat-state.ts'
import { canAskAgentAgain } from '../messages.ts'
import { workedFor } from '../worked-time.ts'
import { askAgain } from './run-actions.ts'
import { RunChanges } from './run-changes.tsx'
import { RUN_TEXTS } from './run-texts.ts'

/**
 * Only the last steps are listed at first, since the newest ones tell what the agent is doing now.
 */
const SHOWN_STEPS = 4
/**
 * How often the time of a running agent is redrawn.
 */
const SECOND_MS = 1000

interface RunProps {
  run: AgentRun
  language: InterfaceLanguage
}

/**
 * Which parts appear follows from the fields of the run alone, apart from whether the result is
 * open. An empty list of changes and a missing one differ: "No files changed" needs the empty
 * list, a workspace and the state `done`, while a missing list says nothing.
 */
export function RunCard({ run, language }: RunProps) {
  const { agent, state, steps, changes, workspace, output, error } = run
  // Kept only in this component, so a card that is mounted anew starts with its result closed.
  const [isResultShown, setResultShown] = useState(false)
  const texts = RUN_TEXTS[language]
  // Output that comes in during the run is held back until the end, and output of nothing but
  // whitespace doesn't count. The `output!` below relies on this check.
  const hasResult = state !== 'running' && Boolean(output?.trim())
  const { name, color } = AGENT_PROFILES[agent]
  return (
    <section
      aria-label={name}
      lang={language}
      // The ink keeps a dark colour visible on a dark background.
      style={{ borderLeftColor: `color-mix(in srgb, ${color} 70%, rgb(var(--c-ink)))` }}
      className="mt-3 flex flex-col gap-2.5 rounded-lg border border-l-3 border-line bg-card px-3.5 py-3 text-base"
    >
      <header className="flex flex-wrap items-center gap-x-2 gap-y-1.5">
        <Heading run={run} language={language} />
        <span className="ml-auto flex flex-wrap gap-1.5">
          {hasResult && (
            <Button
              size="sm"
              variant="quiet"
              aria-expanded={isResultShown}
              onClick={() => setResultShown(!isResultShown)}
            >
              {isResultShown ? texts.hideResult : texts.showResult}
            </Button>
          )}
          {state === 'running' && (
            <Button size="sm" icon={<Square size={9} fill="currentColor" aria-hidden />} onClick={cancelTurn}>
              {texts.stop}
            </Button>
          )}
        </span>
      </header>
      {steps.length > 0 && <Steps steps={steps} language={language} />}
      {hasResult && isResultShown && (
        <div className="border-t border-line pt-2.5">
          <Markdown content={output!} />
          {run.outputTruncated && <p className="mt-2 text-sm text-muted">{texts.cut}</p>}
          {/* A result may be so long that the first button is far away. */}
          <Button size="sm" variant="quiet" className="mt-2 -ml-2" onClick={() => setResultShown(false)}>
            {texts.hideResult}
          </Button>
        </div>
      )}
      {changes && changes.length > 0 && <RunChanges run={run} language={language} />}
      {workspace && state === 'done' && changes?.length === 0 && (
        <p className="text-muted">{texts.noChanges}</p>
      )}
      {/* Without a snapshot, nobody knows what has changed either. */}
      {run.noUndo && !run.snapshotId && <p className="text-muted">{texts.noUndo}</p>}
      {state === 'failed' && <Failure error={error} logPath={run.logPath} language={language} />}
      <OtherWays run={run} language={language} />
    </section>
  )
}

/**
 * Puts the state first and then whatever else is known, each part with its own dot in front, so
 * that any of them can be absent. A role with an empty text, such as `step`, gets no chip.
 */
function Heading({ run, language }: RunProps) {
  const { agent, role, state, note, copy, workspace, scheduleId, task } = run
  const texts = RUN_TEXTS[language]
  // The order matters: a copy that was adopted says so even if it has been cleaned up since.
  // Without a copy this is undefined and the part is left out. The hint about how long copies are
  // kept is found by comparing the text, so `inCopy` has to differ from the other two.
  const place = copy && (copy.adopted ? texts.adopted : copy.missing ? texts.copyGone : texts.inCopy)
  return (
    <>
      <AgentAvatar id={agent} size={20} className={classes(state === 'running' && 'animate-breathe')} />
      <span className="font-medium text-ink">{AGENT_PROFILES[agent].name}</span>
      {role && texts.roles[role] && <Chip>{texts.roles[role]}</Chip>}
      <span className="min-w-0 wrap-anywhere text-muted">
        <span className={classes(state === 'failed' && 'text-danger')}>{texts.states[state]}</span>
        {note && ` · ${note}`}
        {/* A task's own folder has the name of the task. */}
        {scheduleId && !workspace?.folder && ` · ${taskLine(task)}`}
        {place && <span title={place === texts.inCopy ? texts.copyKept : undefined}> · {place}</span>}
        {workspace && ` · ${texts.inFolder(workspace.name)}`}
      </span>
      <Elapsed {...{ run, language }} />
    </>
  )
}

/**
 * A running agent gets a clock that ticks, an ended one a fixed span: started at 1000 and ended at
 * 66000 gives 65000 ms. Without an end nothing is drawn.
 */
function Elapsed({ run: { startedAt, endedAt, state }, language }: RunProps) {
  if (state === 'running') return <RunningTime {...{ startedAt, language }} />
  // Nobody knows when an interrupted run has ended.
  return endedAt !== undefined && <Time ms={endedAt - startedAt} language={language} />
}

/**
 * A component of its own, because a hook can't be called conditionally. Cards of ended runs thus
 * need no timer, and a tick redraws the time and not the whole card.
 */
function RunningTime({ startedAt, language }: { startedAt: number; language: InterfaceLanguage }) {
  return <Time ms={useNow(SECOND_MS).getTime() - startedAt} language={language} />
}

// The conversation is read out as it grows. Without `aria-live`, that would include each second.
const Time = ({ ms, language }: { ms: number; language: InterfaceLanguage }) => (
  <span aria-live="off" className="text-sm text-faint tabular-nums">
    {workedFor(ms, language)}
  </span>
)

/**
 * Shows the end of the list, with a button for what comes before it.
 */
function Steps({ steps, language }: { steps: string[]; language: InterfaceLanguage }) {
  // There is no way back to the short list: once opened, it also shows each step that is added
  // later.
  const [isWhole, setWhole] = useState(false)
  // With 10 steps, 6 are hidden and the last 4 shown. With 3 steps the difference is −1, and
  // without the lower bound of 0 `slice(-1)` would show just the last step.
  const hidden = isWhole ? 0 : Math.max(0, steps.length - SHOWN_STEPS)
  return (
    <div className="text-muted">
      {hidden > 0 && (
        // With each new step the number changes, which nobody wants to hear.
        <Button aria-live="off" size="sm" variant="quiet" className="-ml-2" onClick={() => setWhole(true)}>
          {RUN_TEXTS[language].earlierSteps(hidden)}
        </Button>
      )}
      <ul className="flex flex-col gap-0.5">
        {steps.slice(hidden).map((step, at) => (
          <li
            // biome-ignore lint/suspicious/noArrayIndexKey: an agent may do the same step twice
            key={hidden + at}
            title={step}
            className="truncate before:mr-1.5 before:text-faint before:content-['•']"
          >
            {step}
          </li>
        ))}
      </ul>
    </div>
  )
}

/**
 * The button for the log appears only if the run has one. If the log can't be shown, the press has
 * no effect and no error is reported.
 */
function Failure({
  error,
  logPath,
  language,
}: Pick<AgentRun, 'error' | 'logPath'> & { language: InterfaceLanguage }) {
  return (
    <p className="flex flex-wrap items-center gap-x-2 gap-y-1 wrap-anywhere text-ink">
      {error}
      {logPath && (
        <Button size="sm" variant="quiet" onClick={() => void ombrel.bot.revealLog(logPath).catch(() => {})}>
          {RUN_TEXTS[language].showLog}
        </Button>
      )}
    </p>
  )
}

/** Lets the user give a task that wasn't done to the same agent or to another one. A member of a team can't be asked alone. */
function OtherWays({ run, language }: RunProps) {
  // A run with a `scheduleId` came from a schedule, which decides below how it is repeated.
  const { agent, scheduleId } = run
  // The first ready agent that isn't the one of this run, or undefined if there is none. The hook
  // stands before the early return, since React needs the same hooks in the same order on each
  // render.
  const other = useReadyAgents().find((id) => id !== agent)
  if (!canAskAgentAgain({ run })) return null
  const texts = RUN_TEXTS[language]
  // A scheduled task is started through its schedule, other tasks are sent again as a message that
  // mentions the agent. Since the schedule is given no agent here, the button for handing the task
  // to another one is left out for it.
  const again = () => {
    if (scheduleId) void runSchedule({ id: scheduleId }, texts.startedAgain)
    else void askAgain(run, agent)
  }
  return (
    <div className="flex flex-wrap gap-1.5">
      <Button size="sm" onClick={again}>
        {texts.tryAgain}
      </Button>
      {other && !scheduleId && (
        <Button size="sm" onClick={() => void askAgain(run, other)}>
          {texts.handTo(AGENT_PROFILES[other].name)}
        </Button>
      )}
    </div>
  )
}
