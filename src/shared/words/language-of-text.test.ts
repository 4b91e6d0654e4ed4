import { expect, test } from 'vitest'
import { languageOfText } from './language-of-text.ts'

test.each([
  ['Mei wanted to confirm the costs, and 王伟 to send the ten samples.', 'en'],
  [
    'Die Firma von 王伟 liefert zehn Gehäuse, zwei davon haben leider deutliche Kratzer auf der Oberseite.',
    'en',
  ],
  ['和 Ann Keller 讨论 Greenfield pilot', 'zh'],
  ['王伟：10 月 30 日寄出样品', 'zh'],
  ['これは会議のメモです。', 'en'],
  ['', 'en'],
])('%j is answered in %s', (text, language) => expect(languageOfText(text)).toBe(language))
