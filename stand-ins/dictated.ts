// The sentences that are heard when the user dictates to the stand-ins, including "um" and "uh". They fit into a message and
// are also questions for the assistant. The stand-in for the language model can translate only these.

import type { Texts } from '../src/shared/interface-language.ts'

export const DICTATED: Texts[] = [
  { en: 'Um, when does the pilot with Harborline start?', zh: '嗯，海港的试点什么时候开始？' },
  { en: 'And who looks after the, uh, depots on Saturdays?', zh: '还有，呃，星期六谁来负责仓库？' },
]
