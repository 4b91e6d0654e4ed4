// `npm run bench` measures how fast Ombrel is and how much memory and disk space it needs. To make the figures comparable,
// similar work without Ombrel is measured at the same time. `npm run bench -- search start` runs only these measurements, and
// `npm run bench -- years:rename` only one row of a table.

import { measureAgents } from './bench/agents.ts'
import { measureChat } from './bench/chat.ts'
import { measureConversation } from './bench/conversation.ts'
import { measureDictation } from './bench/dictation.ts'
import { type Figure, isWithinLimit, lineOf } from './bench/figure.ts'
import { measureGoogleSetup } from './bench/google-setup.ts'
import { measureLongTranscripts } from './bench/long-transcripts.ts'
import { measureMail } from './bench/mail.ts'
import { measureManyMeetings } from './bench/many-meetings.ts'
import { measureManyMemories } from './bench/many-memories.ts'
import { measureManyPages } from './bench/many-pages.ts'
import { measureMemory } from './bench/memory-at-rest.ts'
import { measureNearestVectors } from './bench/nearest-vectors.ts'
import { measurePhone } from './bench/phone.ts'
import { nextStep } from './bench/progress.ts'
import { measurePrompt } from './bench/prompt.ts'
import { measureQuietMinute } from './bench/quiet-minute.ts'
import { measureRecordingCost } from './bench/recording-cost.ts'
import { measureRoundTrip } from './bench/round-trip.ts'
import { measureSearch } from './bench/search.ts'
import { measureStart } from './bench/start.ts'
import { startSubject } from './bench/subject.ts'
import { measureToolCalls } from './bench/tool-calls.ts'
import { measureToolList } from './bench/tool-list.ts'
import { measureWindowSizes } from './bench/window-sizes.ts'
import { measureWorkspaces } from './bench/workspaces.ts'
import { measureYears } from './bench/years-of-use.ts'
import { build } from './build.ts'

const MEASUREMENTS = {
  start: measureStart,
  memory: measureMemory,
  bridge: measureRoundTrip,
  windows: measureWindowSizes,
  recording: measureRecordingCost,
  dictation: measureDictation,
  phone: measurePhone,
  mail: measureMail,
  transcripts: measureLongTranscripts,
  meetings: measureManyMeetings,
  memories: measureManyMemories,
  search: measureSearch,
  vectors: measureNearestVectors,
  pages: measureManyPages,
  conversation: measureConversation,
  chat: measureChat,
  prompt: measurePrompt,
  tools: measureToolList,
  calls: measureToolCalls,
  workspaces: measureWorkspaces,
  agents: measureAgents,
  google: measureGoogleSetup,
  // These start applications of their own.
  years: measureYears,
  quiet: measureQuietMinute,
}

const named = process.argv.slice(2).map((argument) => argument.split(':'))
const unknown = named.flatMap(([name = '']) => (name in MEASUREMENTS ? [] : name))
if (unknown.length > 0) {
  console.error(`Nothing is called ${unknown.join(', ')}; there are ${Object.keys(MEASUREMENTS).join(', ')}.`)
  process.exit(1)
}

// Ctrl+C ends it like the end of its work, so that its folders are deleted.
process.once('SIGINT', () => process.exit(130))
nextStep('Starting Ombrel')
await build()
const subject = await startSubject()
const figures: Figure[] = []
for (const [name, measure] of Object.entries(MEASUREMENTS)) {
  const wanted = named.filter(([chosen]) => chosen === name)
  if (named.length > 0 && wanted.length === 0) continue
  const rows = wanted.flatMap(([, row]) => row ?? [])
  nextStep(name)
  for await (const figure of await measure(subject, rows)) {
    figures.push(figure)
    console.log(lineOf(figure))
  }
}
await subject.close()

const limited = figures.filter((figure) => isWithinLimit(figure) !== null)
console.log(`${limited.filter(isWithinLimit).length} of ${limited.length} figures are within their limits.`)
process.exit()
