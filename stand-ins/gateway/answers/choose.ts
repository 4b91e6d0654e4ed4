import { planAgents } from './agent-plan.ts'
import { confirmCommitment, findCommitment } from './commitments.ts'
import { reviewDay } from './day-review.ts'
import { answerDictated, cleanUp, translateDictated } from './dictations.ts'
import { describeClip, describeDocument } from './documents.ts'
import { answerFromEarlier } from './earlier-meetings.ts'
import { lessonsOfEdit } from './edits.ts'
import { readMeeting } from './meeting.ts'
import { arrangeMemories, fileMemory, labelFacts } from './memories.ts'
import { tidyMemories, updateEntityPage, writeProfile, writeStandingAnswers } from './memory-night.ts'
import { findOpenLoops } from './open-loops.ts'
import { chooseMood, writeDigest } from './own-words.ts'
import { answerQuestion } from './questions.ts'
import { isChinese } from './speech.ts'
import { titleOf, writeSummary } from './summary.ts'
import { keepNotes } from './translations.ts'
import { judgeNote, judgeWish, judgeYes } from './wishes.ts'

/** The parts of a request to the model on which the answer depends. */
export interface Asked {
  /** The system messages, joined. */
  instructions: string
  /** The user's messages, joined. */
  given: string
  /** The first of the user's messages. Earlier questions may follow it before the last one. */
  opening: string
  wantsJson: boolean
}

interface Rule {
  fits: (asked: Asked) => boolean
  answer: (asked: Asked) => unknown
}

// Each rule recognises one kind of request by its words. The first rule that fits gives the answer. A record is sent as JSON.
const RULES: Rule[] = [
  {
    fits: ({ wantsJson, instructions }) => wantsJson && /action_items[\s\S]*waiting_on/.test(instructions),
    answer: ({ instructions, given }) => writeSummary(instructions, given),
  },
  // To tell what a card adds to the user's words takes a real model.
  {
    fits: ({ instructions }) => instructions.includes('{"further": true}'),
    answer: () => ({ further: false }),
  },
  {
    fits: ({ instructions }) => instructions.startsWith('You read what a user has typed to an assistant'),
    answer: ({ given }) => judgeWish(given),
  },
  {
    fits: ({ instructions }) =>
      instructions.startsWith('An assistant has shown a user what it is about to do'),
    answer: ({ given }) => judgeYes(given),
  },
  {
    fits: ({ instructions }) => instructions.startsWith('A user has typed the "words" to an assistant'),
    answer: ({ given }) => judgeNote(given),
  },
  {
    fits: ({ instructions }) => instructions.startsWith('You route one chat message in Ombrel'),
    answer: ({ given }) => planAgents(given),
  },
  {
    fits: ({ instructions }) => instructions.startsWith('Name this meeting.'),
    answer: ({ given }) => titleOf(readMeeting(given)),
  },
  {
    fits: ({ instructions }) => instructions.startsWith('You extract ONE actionable commitment'),
    answer: ({ instructions, given }) => findCommitment(instructions, given),
  },
  { fits: ({ given }) => given.includes('DRAFT: {'), answer: ({ given }) => confirmCommitment(given) },
  {
    fits: ({ given, opening }) => opening.includes('TRANSCRIPT:\n') && /QUESTION[A-Z ]*: /.test(given),
    answer: answerAboutMeeting,
  },
  {
    fits: ({ instructions }) => instructions.startsWith('You distill documents into knowledge-base entries'),
    answer: ({ given }) => describeDocument(given),
  },
  {
    fits: ({ instructions }) => instructions.startsWith('The user shared this piece from their phone'),
    answer: ({ given }) => describeClip(given),
  },
  {
    fits: ({ instructions }) => instructions.startsWith('You keep the list of OPEN LOOPS'),
    answer: ({ given }) => findOpenLoops(given),
  },
  {
    fits: ({ instructions }) => instructions.startsWith("You are Ombrel's evening reviewer"),
    answer: ({ given }) => reviewDay(given),
  },
  {
    fits: ({ instructions }) => instructions.startsWith('You file one sentence the user typed'),
    answer: ({ given }) => fileMemory(given),
  },
  {
    fits: ({ instructions }) => instructions.startsWith('You file facts from a meeting'),
    answer: ({ given }) => labelFacts(given),
  },
  {
    fits: ({ instructions }) => instructions.startsWith('A user edited an AI-written meeting summary'),
    answer: ({ given }) => lessonsOfEdit(given),
  },
  {
    fits: ({ instructions }) => instructions.startsWith('You arrange what a personal assistant has learned'),
    answer: ({ given }) => arrangeMemories(given),
  },
  {
    fits: ({ instructions }) => instructions.startsWith('You are a memory curator'),
    answer: ({ given }) => tidyMemories(given),
  },
  {
    fits: ({ instructions }) => instructions.startsWith('Write a compact profile of ONE user'),
    answer: ({ given }) => writeProfile(given),
  },
  {
    fits: ({ instructions }) => instructions.startsWith("From ONE user's stored memories"),
    answer: ({ given }) => writeStandingAnswers(given),
  },
  {
    fits: ({ instructions }) => instructions.startsWith('You maintain the "Current" section'),
    answer: ({ given }) => updateEntityPage(given),
  },
  {
    fits: ({ instructions }) => instructions.startsWith("You choose today's mood"),
    answer: ({ instructions, given }) => chooseMood(instructions, given),
  },
  {
    fits: ({ instructions }) => instructions.startsWith('You write the weekly message'),
    answer: ({ instructions, given }) => writeDigest(instructions, given),
  },
  {
    fits: ({ instructions }) => instructions.startsWith('Translate the meeting notes'),
    answer: ({ instructions, given }) => keepNotes(instructions, given),
  },
  {
    fits: ({ instructions }) => instructions.startsWith('You are a conservative dictation cleanup engine.'),
    answer: ({ given }) => cleanUp(given),
  },
  {
    fits: ({ instructions }) => instructions.startsWith('The user message is speech transcribed'),
    answer: ({ instructions, given }) => translateDictated(instructions, given),
  },
  {
    fits: ({ instructions }) => instructions.startsWith('The user message is a spoken question'),
    answer: ({ instructions, given }) => answerDictated(instructions, given),
  },
  // The stand-in can't put an agent's findings into words of its own, so it returns them as they are.
  {
    fits: ({ instructions }) => instructions.startsWith('INTERNALS: '),
    answer: ({ given }) => given.replace(/^My request:[\s\S]*?\n\n\[[^\]\n]*\]\n/, ''),
  },
  // The stand-in can't shorten texts, so it returns the transcript as it is.
  {
    fits: ({ instructions }) => instructions.startsWith("You shorten one part of a meeting's transcript"),
    answer: ({ given }) => ({ notes: given.slice(given.indexOf('\n') + 1) }),
  },
  // The stand-in can't translate, so it returns the text as it is.
  { fits: ({ instructions }) => instructions.startsWith('Translate '), answer: ({ given }) => given },
  { fits: ({ wantsJson }) => wantsJson, answer: () => ({}) },
  { fits: () => true, answer: admit },
]

export function answerOf(asked: Asked): string {
  const answer = RULES.find((rule) => rule.fits(asked))!.answer(asked)
  return typeof answer === 'string' ? answer : JSON.stringify(answer)
}

function answerAboutMeeting({ instructions, given, opening }: Asked): string {
  const [, question = ''] = /: (.*)/.exec(given.slice(given.lastIndexOf('QUESTION'))) ?? []
  const [context = ''] = opening.split(/^QUESTION[A-Z ]*: /m)
  const { text, sources } = answerFromEarlier(question, context) ?? answerQuestion(question, context)
  if (!instructions.includes('SOURCES: ')) return text
  return `${text}\nSOURCES: ${sources.filter(Boolean).join(', ') || 'none'}`
}

/** Says that there is no real language model here. */
function admit({ given }: Asked): string {
  return isChinese(given)
    ? '这里没有语言模型，我只会写会议纪要和回答关于会议的问题。把 OMBREL_MODEL_URL 设为一个模型服务的地址，就可以聊别的。'
    : 'There is no language model here: I only write minutes and answer questions about meetings. Set OMBREL_MODEL_URL to the address of a model server to talk about anything else.'
}
