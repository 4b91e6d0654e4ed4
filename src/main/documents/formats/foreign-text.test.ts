import { expect, test } from 'vitest'
import { decodeForeign, decodeWebPage } from './foreign-text.ts'

const wide = (text: string) => Buffer.from(text, 'utf16le')
/** As Chinese spreadsheets are mostly stored: 姓名,金额 and 李明,40. */
const GB18030 = 'd0d5c3fb2cbdf0b6ee0d0ac0eec3f72c3430'

test.each([
  ['UTF-8', Buffer.from('\ufeffCafé\r\n中文\rend'), 'Café\n中文\nend'],
  ['UTF-8 that was cut in the middle of a letter', Buffer.from('x中').subarray(0, 3), 'x'],
  ['UTF-8 with one damaged letter', Buffer.from('e4b8ade69687ff21', 'hex'), '中文\ufffd!'],
  ['UTF-8 with a zero in it', Buffer.from('Ann: 40\0 seats, 中文'), 'Ann: 40\0 seats, 中文'],
  ['UTF-16 with a mark', wide('\ufeff姓名,金额'), '姓名,金额'],
  ['UTF-16 without one', wide('Name\r\n40'), 'Name\n40'],
  ['UTF-16 of the other side', wide('姓名,金额\n李明,40').swap16(), '姓名,金额\n李明,40'],
  ['GB18030', Buffer.from(GB18030, 'hex'), '姓名,金额\n李明,40'],
  ['GB18030 that was cut', Buffer.from(GB18030, 'hex').subarray(0, 3), '姓'],
  ['Big5', Buffer.from('b77cc4b3b04fbffda147b169a5fda5cd', 'hex'), '會議記錄：張先生'],
  [
    'what Windows writes in Europe',
    Buffer.from('Müller: 40 \x80, \x93Café\x94', 'latin1'),
    'Müller: 40 €, “Café”',
  ],
  ['German on Windows', Buffer.from('Größe: süß, créée', 'latin1'), 'Größe: süß, créée'],
])('reads %s', (_, bytes, text) => expect(decodeForeign(bytes)).toBe(text))

test('a web page is read as it asks for, unless it is UTF-8 all the same', () => {
  const page = (encoding: string, hex: string) =>
    decodeWebPage(Buffer.concat([Buffer.from(`<meta charset="${encoding}">`), Buffer.from(hex, 'hex')]))
  expect(page('shift_jis', '93fa967b')).toMatch(/日本$/)
  expect(page('gb2312', 'e4b8ad')).toMatch(/中$/)
  expect(page('nonsense', 'c0eec3f7')).toMatch(/李明$/)
})
