/*
 * Checks `languageOfText` near its limits: 72 letters outweigh two Chinese characters, which count
 * as 12, but the 52 letters of the Greenfield line stay below 60, so it remains Chinese.
 */
import { expect, test } from 'vitest'
import { languageOfText } from './language-of-text.ts'

test.each([
  ['Mei wanted to confirm the shipping costs by Friday, and 王伟 to send the ten samples on Monday.', 'en'],
  ['Die Firma von 王伟 liefert zehn Gehäuse, zwei davon haben leider Kratzer auf der Oberseite.', 'en'],
  ['和 Ann Keller 讨论 Greenfield pilot', 'zh'],
  ['准备 A/B testing dashboard', 'zh'],
  [
    '- **Greenfield**：Ann Keller 和 Sara de Vries 确认辣椒温室没有网络，Tom Okafor 带 gateway 和 router。',
    'zh',
  ],
  ['これは会議のメモです。', 'en'],
  ['', 'en'],
])('%j is answered in %s', (text, language) => expect(languageOfText(text)).toBe(language))
