// Puts together the prompt for a meeting's summary: the protocol, which is the same for all meetings, the instructions
// for this meeting, and the meeting itself.

import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { vocabularyPromptBlock } from '../../knowledge/personal-vocabulary.ts'
import { folderForId, readSession } from '../../meetings/meeting-folders.ts'
import { storedMeetingType } from '../../meetings/meeting-type.ts'
import { summaryStyleBlock } from '../../memory/learning/summary-lessons.ts'
import { lengthBudget, transcriptMinutes } from '../summary-length.ts'
import { groupBlock } from './group-meeting.ts'
import { meetingTypeBlock } from './meeting-types.ts'
import { nameUser } from './model-transcript.ts'
import { SUMMARY_PROTOCOL } from './protocol.ts'
import { languageDecision, spokenLanguagesLine } from './summary-language.ts'
import { userContent } from './user-content.ts'
import { ownNames, userNameFor } from './user-name.ts'

export interface SummaryPrompt {
  /** The id of the meeting. */
  id: string
  system: {
    /** The same text for every meeting, so that the gateway can cache it. */
    protocol: string
    /** The instructions for this meeting; begins with an empty line. */
    tail: string
  }
  user: string
  /** Like `user`, but with notes in place of the transcript and with less background. */
  userWithNotes: (notes: string) => string
  /** The transcript that the model gets, in which the user's lines have the user's name. */
  transcript: string
}

/** `heard` is the transcript from `transcriptForModel`, and `language` the one that the recording was set to. */
export async function summaryPrompt(
  id: string,
  heard: string,
  language: string | undefined,
  participants: string[],
): Promise<SummaryPrompt> {
  const folder = folderForId(id)
  const session = readSession(folder)
  const type = storedMeetingType(folder)
  const own = await ownNames(id)
  // In a voice note only the user speaks, so no name is needed.
  const userName = type === 'memo' ? '' : userNameFor(id, own)
  const transcript = nameUser(heard, own, userName || 'You')

  const tail = [
    meetingTypeBlock(type),
    userName && userBlock(userName),
    groupBlock(transcript, participants),
    languageDecision(heard, session?.summary_language, language),
    spokenLanguagesLine(language ?? null, session?.also_spoken),
    await summaryStyleBlock().catch(() => ''),
    await vocabularyPromptBlock().catch(() => ''),
    lengthBudget(transcriptMinutes(transcript)),
  ].join('')

  const prompt = {
    id,
    system: { protocol: SUMMARY_PROTOCOL, tail },
    user: userContent(id, transcript, participants),
    userWithNotes: (notes: string) => userContent(id, notes, participants, { isBrief: true }),
    transcript,
  }
  await dump(folder, prompt)
  return prompt
}

function userBlock(name: string): string {
  return `\n\nTHE USER: ${name}. The transcript blocks headed "${name}" are theirs, and the minutes are for them. Write about them in the third person, spelled exactly "${name}" in every language; this spelling wins over any other one of the same person in ATTENDEES or on screen. Never call them "you", "你", "the user" or "用户": the minutes must read the same when they are forwarded to a colleague. Under "## By person" their bullet is headed "${name}".`
}

/** Writes the prompt into the meeting's folder, for developers who work on the prompts. */
async function dump(folder: string, { system, user }: SummaryPrompt): Promise<void> {
  if (!process.env.OMBREL_FINALIZE_DUMP) return
  const text = `${system.protocol}\n${system.tail}\n\n=====\n\n${user}`
  await writeFile(join(folder, 'finalize-prompt.txt'), text).catch(() => {})
}
