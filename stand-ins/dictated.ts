// What people say who dictate to the stand-ins, with the noises that they make: words for a message as well as questions
// for an assistant. The model translates them, and nothing else.

import type { Texts } from '../src/shared/interface-language.ts'

export const DICTATED: Texts[] = [
  { en: 'Um, when does the pilot with Harborline start?', zh: '嗯，海港的试点什么时候开始？' },
  { en: 'And who looks after the, uh, depots on Saturdays?', zh: '还有，呃，星期六谁来负责仓库？' },
]
