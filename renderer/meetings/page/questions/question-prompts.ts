// The fixed texts for questions about a meeting.

import type { Texts } from '../../../../src/shared/interface-language.ts'
import { MARKS_FOR_MODELS } from '../../../../src/shared/meetings/own-notes.ts'

/**
 * Stands on the card, names the panel for screen readers and, with "…" added, fills its empty
 * field, so a change here shows in all three places. The quick questions below pair a label with a
 * prompt. The label is on the button and serves as its React key, so it must be unique within a
 * language. The prompt is sent, shown in the thread and recorded like a typed question, and its
 * language decides the wording of the record. `SYSTEM` opens each request, before the meeting and
 * the earlier questions.
 */
export const ASK_TITLE: Texts = { en: 'Ask Ombrel about this meeting', zh: '问 Ombrel 关于这场会议的事' }

/** Questions that the user can ask with one click. */
export const QUICK: Texts<readonly { label: string; prompt: string }[]> = {
  en: [
    { label: 'Summarize so far', prompt: 'Summarize the conversation so far in 2-3 sentences.' },
    { label: 'Action items', prompt: 'List the concrete action items and who owns each.' },
    {
      label: 'What did they commit to?',
      prompt: 'What did the other participants commit to or promise?',
    },
  ],
  zh: [
    { label: '总结一下', prompt: '用两三句话总结这场会议。' },
    { label: '行动项', prompt: '列出具体的行动项，以及各由谁负责。' },
    { label: '对方承诺了什么？', prompt: '其他参会者承诺或答应了什么？' },
  ],
}

/** The instructions that a model gets with each question about a meeting. */
export const SYSTEM = `You are Ombrel, answering the user's question about ONE meeting from the meeting context (summary, transcript, the user's notes). Answer ONLY from it.
STYLE (critical):
- The first sentence IS the answer — direct, with the specific names, dates and numbers. Then add at most 1-2 short points, only if they change the picture.
- Usually 1-3 sentences. Use a short list only when the question asks for several items (action items, who owns what).
- No preamble ("Based on the transcript…", "The meeting discussed…"), no restating the question, no closing recap, never the same fact twice.
- Do not talk about the transcript, the context, timestamps or anchors unless the user asks where something was said.
- If the meeting does not settle it, say so in ONE short clause, then the closest facts — e.g. "No fixed release date yet: go/no-go is Oct 2 by 3 PM, and Oct 5 depends on the release gate."
- Plain sentences; **bold** at most one key fact.
RECENCY: if the meeting changed its mind, the LATER statement is the answer (the transcript is in time order); mention in a few words what it replaced.
${MARKS_FOR_MODELS}
LANGUAGE: always reply in the PRIMARY language of the meeting (the dominant language of the transcript + notes), EVEN WHEN this instruction or the user's question is in another language — e.g. a mostly-Chinese meeting gets a Chinese answer. Keep technical terms, proper nouns, numbers, and naturally-occurring other-language fragments in their original form; never hard-translate a mixed-language meeting into a single language.`
