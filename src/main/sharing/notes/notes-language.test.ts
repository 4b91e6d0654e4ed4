import { expect, test } from 'vitest'
import { notesLanguage, notesWhen } from './notes-language.ts'

test.each([
  [{ language: 'zh' }, 'zh'],
  [{ language: 'yue' }, 'zh'],
  [{ language: 'zh', summaryLanguage: 'en+zh' }, 'en'],
  [{ language: 'en', summaryLanguage: 'zh-Hans' }, 'zh'],
  [{ language: 'multi', title: '澜海物流', summary: '客户希望月底上线' }, 'zh'],
  [{ language: 'multi', summary: 'We ship on Monday.\n> 我们周一上线，其他仓库两周后再定。' }, 'en'],
  [{ language: 'ja', summary: '来週の月曜日に、新しい倉庫の契約を更新することに決めました。' }, 'ja'],
  [{ language: 'de-DE', summary: 'Wir liefern am Montag.' }, 'de'],
  [{ language: 'de', summaryLanguage: 'fr+de' }, 'fr'],
  // The recording was set to a language that was not spoken.
  [{ language: 'en', summary: '客户希望月底上线，其他仓库两周后再定。'.repeat(8) }, 'zh'],
  [
    {
      language: 'en',
      summary:
        '## Key Discussion Points\n\n- **Greenfield**：Ann Keller 和 Sara de Vries 确认辣椒温室没有网络。\n\n## Decisions\n\n- Tom Okafor 带 gateway 和 router。',
    },
    'zh',
  ],
  [
    { language: 'zh', summary: 'The customer wants to start in May, and we agreed to that. '.repeat(5) },
    'en',
  ],
  [{ language: 'en', summaryLanguage: 'de', summary: 'We ship the first of it. '.repeat(20) }, 'de'],
  [{}, 'en'],
])('the notes of the meeting %o are in the language %s', (meeting, expected) => {
  expect(notesLanguage({ title: 'Sync', ...meeting })).toBe(expected)
})

test.each([
  [
    '2026-10-08T10:00:00Z',
    '2026-10-08T10:42:00Z',
    'Thu, Oct 8 · 10:00 – 10:42',
    '10月8日 周四 · 10:00 – 10:42',
  ],
  ['2026-10-08T10:00:00Z', undefined, 'Thu, Oct 8 · 10:00', '10月8日 周四 · 10:00'],
  ['2026-10-08T10:00:00Z', '2026-10-08T09:00:00Z', 'Thu, Oct 8 · 10:00', '10月8日 周四 · 10:00'],
  ['', undefined, '', ''],
])('the notes of a meeting from %s to %s say “%s”', (start, end, english, chinese) => {
  expect([notesWhen(start, end, 'en'), notesWhen(start, end, 'zh')]).toEqual([english, chinese])
})
