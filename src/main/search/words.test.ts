import { expect, test } from 'vitest'
import { asSearched } from '../../shared/words/searchable.ts'
import { tokenize, wordOf } from './words.ts'

test.each([
  ['Hello, World_2 hello', ['hello', 'world_2', 'hello']],
  ['Q4项目进展ok', ['q4', '项目', '目进', '进展', 'ok']],
  ['a中b 中', ['a', '中', 'b', '中']],
  ['v2회의 かな 회의록을 Straße', ['v2', '회의', 'かな', '회의', '의록', '록을', 'straße']],
  ['会議のメールを送った', ['会議', 'の', 'メール', 'を', '送', 'っ', 'た']],
  ['ประชุมพรุ่งนี้', ['ประชุม', 'พรุ่ง', 'นี้']],
  ['الميزانية وميزانية للميزانية ولد', ['ميزانية', 'ميزانية', 'ميزانية', 'ولد']],
  ['राम और रीमा', ['राम', 'और', 'रीमा']],
  ['Jose\u0301 café Łódź Søren', ['jose', 'cafe', 'lodz', 'soren']],
  ['㐀鿿 \uf900山﨑', ['㐀鿿', '\u8c48山', '﨑']],
  ['İstanbul ISI ısı', ['istanbul', 'isi', 'isi']],
  ['ΣΥΝΟΨΗ σύνοψη', ['συνοψη', 'συνοψη']],
  [
    'Wi-Fi, not state-of-the-art or 2-b',
    ['wifi', 'wi', 'fi', 'not', 'state', 'of', 'the', 'art', 'or', '2', 'b'],
  ],
  ['Ｑ３ ﾐｰﾃｨﾝｸﾞ oﬃce', ['q3', 'ミーティング', 'office']],
  ['… !', []],
])('the words of "%s"', (text, words) => {
  expect(tokenize(text).map(wordOf)).toEqual(words)
  expect(asSearched(text)).toHaveLength(text.length)
})

test('a long text without spaces has all its words', () => {
  expect(tokenize('ประชุม'.repeat(200_000))).toHaveLength(200_000)
})
