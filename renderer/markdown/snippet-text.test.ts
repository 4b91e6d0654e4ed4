/*
 * Pins down which marks a search snippet loses and which characters stay. Most cases go through
 * `snippetText`, where no word is matched; the table with three parts goes through `readSnippet`,
 * which must not hide any of the matched word. The last test switches the interface language,
 * because the list of marks depends on it.
 */
import { expect, test } from 'vitest'
import { changeLanguage } from '../ui/language.ts'
import { readSnippet, snippetText } from './snippet-text.ts'

test.each([
  ['# Fees  ## Why a **flat** _fee_  - See `code` - and ~~this~~', 'Fees Why a flat fee See code - and this'],
  [
    'See [[Kestrel plan|the plan]], [[Offer]] and [a page](https://a.example/b).',
    'See the plan, Offer and a page.',
  ],
  ['- Ask for a raise [@notes] - Go', 'Ask for a raise - Go'],
  ['…r) for it, [[Kes…', '…for it, Kes…'],
  ['pers/M%C3%BCller%202021.md) - [[Sleep]]', '- Sleep'],
  ['100%) of it, [[Sleep]]', '100%) of it, Sleep'],
  ['…strel|the plan]] and [a page](https://a.exa…', '…the plan and a page…'],
  ['| item | cost | | --- | :-: | | gates | 40,000 |', 'item cost gates 40,000'],
  ['| 月份 | 目标 | |---|:-:| | 1月 | beta |', '月份 目标 1月 beta'],
  ['- [ ] ask Ann - [x] 我们把**预算**提高', 'ask Ann - 我们把预算提高'],
  ['summary:start -->  ## Summary Ann said <!-- hm --> yes. <!-- omb', 'Summary Ann said yes.'],
  ['…七成。  ## Key points  - 司机说好用  ## Full text  [反馈.pdf](a.pdf)', '…七成。 司机说好用 反馈.pdf'],
  ['## Transcript  **陈默** [00:01] 周会开始', '陈默 [00:01] 周会开始'],
  ['Meetings with 陈默: - 2027-01-01 — 周会', '- 2027-01-01 — 周会'],
  ['…仓库。  ## mic  _(02:09 – 02:10)_  顺便问问', '…仓库。 顺便问问'],
  ['Yes.  ## system  _(00:31 – 00:38)_  The system works.', 'Yes. The system works.'],
  [
    '## On screen  _Text Ombrel read off the shared screen. Times are…_  [00:00] Gates',
    'On screen [00:00] Gates',
  ],
  ['…ice OCR). Times are the meeting clock._  [00:00] Gates', '… [00:00] Gates'],
  [
    'Gates: ```chart {"labels":["May"],"series":[{"name":"a"}]} ``` They open. ```chart {"la…',
    'Gates: They open.',
  ],
  [
    '5\\*3\\*2 = 30, 1\\) `__init__` \\# \\- \\[x\\] 5*3*2 *so* 2**3 **5**',
    '5*3*2 = 30, 1) __init__ # - [x] 5*3*2 so 2**3 5',
  ],
  ['2 * 3 > 5 - snake_case, issue #5, [sic] (so)', '2 * 3 > 5 - snake_case, issue #5, [sic] (so)'],
])('shows "%s" without its marks', (snippet, text) => {
  // With a match of length 0 nothing is protected, so each mark that is found is hidden.
  expect(snippetText(snippet)).toBe(text)
})

test.each([
  ['…about the *budget* of [it](x)', 'budget', ['…about the ', 'budget', ' of it']],
  ['Meetings with 陈默: - 2027-01-01 — 周会', '陈默', ['', '陈默', ': - 2027-01-01 — 周会']],
  ['## **Budget** [[plan|sheet]]', 'sheet', [' Budget ', 'sheet', '']],
  // An address is hidden unless the word was found in it.
  ['**The** [sheet](https://a.example/budget)', 'budget', ['The [sheet](https://a.example/', 'budget', ')']],
])('splits "%s" at the word that matched', (snippet, word, parts) => {
  // The position is counted in the raw snippet, marks included: in the first case "budget" starts
  // at 12, after the asterisk at 11, and has length 6.
  const found = { snippet, matchStart: snippet.indexOf(word), matchLen: word.length }
  expect(readSnippet(found)).toEqual(parts)
})

test('a Chinese window shows none of the English lines that Ombrel writes above the text of a page', () => {
  const snippets = [
    'Meetings with Ana Ruiz:  - 2027-01-01 — Sync',
    'with 陈默: - 2027-01-01 — 周会',
    '…Go.  ## Transcript  **Ana** [00:01] Hello',
    '…Go.  ## Log  - 2027-01-07 — Sync',
  ]
  // In an English window the heading words and "Meetings with Ana Ruiz:" stay, since no Chinese
  // text follows them. The hyphen after two spaces is a list mark and goes; the one after "陈默: "
  // has a single space before it and stays.
  expect(snippets.map(snippetText)).toEqual([
    'Meetings with Ana Ruiz: 2027-01-01 — Sync',
    'with 陈默: - 2027-01-01 — 周会',
    '…Go. Transcript Ana [00:01] Hello',
    '…Go. Log 2027-01-07 — Sync',
  ])
  // The language is read anew at each call, so the same snippets now give other texts.
  changeLanguage('zh')
  expect(snippets.map(snippetText)).toEqual([
    '2027-01-01 — Sync',
    '- 2027-01-01 — 周会',
    '…Go. Ana [00:01] Hello',
    '…Go. 2027-01-07 — Sync',
  ])
  // The language is state outside this test, so it is set back.
  changeLanguage('en')
})
