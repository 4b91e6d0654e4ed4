// One agent does a task, another one reviews it, and the first one mends what the review says must be mended.

import { type AgentId, agentDisplayName } from '../../../../shared/agent-profiles.ts'
import type { AgentRun } from '../../../../shared/contract/bot-chat.ts'
import type { Workspace } from '../../../../shared/contract/workspaces.ts'
import { errMsg, excerpt, quoteOthers } from '../../../../shared/text.ts'
import { cardOf, updateRun } from '../../../chat/run-cards.ts'
import { writeArtifact } from '../../../workspaces/hand-off-file.ts'
import { diffsAsText, runDiffs } from '../../../workspaces/snapshots.ts'
import { readOnly } from '../../../workspaces/workspaces.ts'
import type { AgentTurn } from '../../agent-turn.ts'
import type { PlanStep } from '../../routing/plan/plan-shape.ts'
import { stepLegText } from '../../routing/plan/step-text.ts'
import { postCard } from '../run-card.ts'
import { writeUp } from '../write-up.ts'
import { countBlocking } from './must-fix.ts'
import { type LegResult, legResult, postedLeg, report } from './team-report.ts'

/**
 * Limits the writer's report within the reviewer's prompt. HANDOFF.md gets the report uncut.
 */
const MOST_REPORT = 6000
/**
 * Limits the review within the prompt for the fix round. REVIEW.md gets it uncut.
 */
const MOST_REVIEW = 8000

/**
 * Who takes part in the round, and the task as the plan words it, without what the user has
 * pasted.
 */
interface Round {
  writer: AgentId
  reviewer: AgentId
  task: string
}

/**
 * What the writer learns of the review when it mends its work.
 */
interface Found {
  review: string
  /** False if the file couldn't be written: one of that name may come from whoever has made the project. */
  isInFile: boolean
}

/** The workspace of the turn must allow changes. `note` stands above the first card. */
export async function runReview(turn: AgentTurn, steps: readonly PlanStep[], note = ''): Promise<string> {
  const workspace = turn.workspace!
  const { say } = turn
  // The first step gives the writer and the task, and the second one only the reviewer. The task
  // of the second step isn't used.
  const { agent: writer, task } = steps[0]!
  const { agent: reviewer } = steps[1]!
  const [wrote, reviewed] = [writer, reviewer].map(agentDisplayName)
  const words = say({
    en: `${wrote} writes, ${reviewed} reviews.`,
    zh: `交给 ${wrote} 写，${reviewed} 审。`,
  })

  // The task alone lacks what the user has pasted.
  const told = turn.typed ? stepLegText({ mode: 'together', steps }, steps[0]!, turn.asked) : task
  // The leg names no workspace, so the writer works in that of the turn and may change it. The
  // card shows the plain task, while the agent gets the fuller text.
  const written = await postedLeg(
    turn,
    { agent: writer, task: told },
    { task, role: 'writer', words: [words, note].filter(Boolean).join(' ') },
  )
  // Without the writer's work there is nothing to review, so its error ends the whole round. A
  // failed review, in contrast, is only reported.
  if (!written.ok) throw written.error
  // This has to be read before the fix round, so that the reviewer sees the writer's first work.
  const diff = await diffOf(written.run, workspace)
  const handOff = writeArtifact(
    workspace,
    'HANDOFF.md',
    `# Handoff\n\nTask: ${task}\n\n## ${wrote} reported\n${written.text}\n\n## Changes\n${diff || '(no file changes)'}`,
  )

  // The files that came with the message were for the writer.
  const alone = { ...turn, files: [] }
  // The reviewer gets the same folder for reading only, so it can't alter what it judges.
  const review = await postedLeg(
    alone,
    {
      agent: reviewer,
      task: reviewTask(wrote!, task, written.text, { diff, isInFile: handOff !== null }),
      workspace: readOnly(workspace),
    },
    { task, role: 'reviewer' },
  )
  // A failed review counts as 0 and so leads to no fix round. `isReviewed` below keeps this apart
  // from a review that found nothing to fix.
  const mustFix = review.ok ? countBlocking(review.text) : 0
  let reviewFile: string | null = null
  if (review.ok) {
    const note =
      mustFix > 0
        ? { en: `${mustFix} must-fix`, zh: `${mustFix} 处必须改` }
        : { en: 'nothing blocking', zh: '没有必须改的' }
    await updateRun(review.run.id, { note: say(note) })
    reviewFile = writeArtifact(workspace, 'REVIEW.md', `# Review by ${reviewed}\n\n${review.text}`)
  }

  const found = { review: review.text, isInFile: reviewFile !== null }
  const fix = mustFix > 0 ? await mend(alone, written.run, { writer, reviewer, task }, found) : null
  const reports = [
    report(writer, ' (writer)', written),
    report(reviewer, ' (reviewer)', review),
    ...(fix ? [report(writer, ' (fix round)', fix)] : []),
  ]
  // `isFixed` is false both when no fix round was needed and when it failed. Only `mustFix` tells
  // these apart: 0 means that none was needed, and 2 with `isFixed` false means that two items are
  // still open.
  return writeUp(turn, reports, {
    status: { en: 'Writing up the round…', zh: '正在整理这一轮…' },
    teamwork: { mode: 'review', writer, reviewer, isReviewed: review.ok, mustFix, isFixed: fix?.ok === true },
  })
}

/** Has the writer mend its work. An undo of its first run then takes back both. */
async function mend(
  turn: AgentTurn,
  first: AgentRun,
  { writer, reviewer, task }: Round,
  found: Found,
): Promise<LegResult> {
  const { say } = turn
  const name = agentDisplayName(writer)
  // The card is posted here, and not by `postedLeg`, because its id has to be on the first card
  // before the agent starts.
  const run = await postCard(turn, {
    agent: writer,
    task,
    role: 'fixer',
    words: say({
      en: `${name} fixes the must-fix items.`,
      zh: `${name} 按审查意见改一轮。`,
    }),
  })
  // The two runs belong together even if this one is cancelled or interrupted.
  await updateRun(first.id, {
    roundRuns: [run.id],
    note: say({ en: 'undo here = the whole round (write + fix)', zh: '这里撤销 = 整轮（写 + 改）' }),
  })
  const told = fixTask(agentDisplayName(reviewer), task, found)
  // `mends` ties the leg to the first run, so that an undo there covers this work too.
  return legResult(turn, { agent: writer, task: told, run, mends: first })
}

async function diffOf({ id }: AgentRun, workspace: Workspace): Promise<string> {
  const { snapshotId, changes = [] } = (await cardOf(id)) ?? {}
  if (!snapshotId || changes.length === 0) return ''
  try {
    return diffsAsText(await runDiffs(workspace, workspace.path, snapshotId, changes))
  } catch (error) {
    console.warn(`[bot] the reviewer has to read the files without a diff: ${errMsg(error)}`)
    // This text must not be empty, or `reviewTask` would say that no files were changed.
    return `Changed files: ${changes.map(({ path }) => path).join(', ')}`
  }
}

function reviewTask(
  writer: string,
  task: string,
  written: string,
  { diff, isInFile }: { diff: string; isInFile: boolean },
): string {
  const alsoIn = isInFile ? ' (also in .ombrel/HANDOFF.md)' : ''
  const changes = diff ? `The changes, as a diff${alsoIn}:\n${quoteOthers(diff)}` : 'No files were changed.'
  // `countBlocking` depends on this wording. It looks for the "必须改 / Must fix" heading, stops at
  // the one for suggestions or questions, and takes "无 / none" for an empty section. Whoever
  // changes the headings here has to change the patterns in must-fix.ts as well.
  return [
    `[Review] Another teammate (${writer}) has just done a task in this folder, and you review it. The user's task was: ${task}`,
    `${writer} reported:\n${quoteOthers(excerpt(written, 0, MOST_REPORT))}`,
    changes,
    'Write in the language of the task, in exactly three sections with the headings "必须改 / Must fix" (what must change before the work is acceptable: bugs, broken behaviour, security, wrong results), "建议 / Suggestions" and "疑问 / Questions". One line per item, with file and line where it applies, and "无 / none" for an empty section. Be concrete and short, do not restate the diff, and modify no file.',
  ].join('\n\n')
}

function fixTask(reviewer: string, task: string, { review, isInFile }: Found): string {
  const alsoIn = isInFile ? ' (also in .ombrel/REVIEW.md)' : ''
  // The quoted review also holds suggestions and questions, so the last paragraph names the one
  // section to work on, by the heading that `reviewTask` has asked for.
  return [
    `[Fix round] Earlier you did this task in this folder: ${task}\n${reviewer} has reviewed it${alsoIn} and found items that must be fixed:`,
    quoteOthers(excerpt(review, 0, MOST_REVIEW)),
    'Fix ONLY the "必须改 / Must fix" items, in this folder. Leave the suggestions unless they are trivial. End with a short list of what you changed.',
  ].join('\n\n')
}
