/*
 * Turns sample texts into bytes and checks that the decoders give the same texts back. `plainText`
 * gets UTF-8 and UTF-16, `readingsOf` gets older encodings with a region, and `decodeWebPage` gets
 * pages that name an encoding. The older bytes come from `stored`, which reverses a `TextDecoder`,
 * since `Buffer` can't write most of these encodings.
 */
import { expect, test } from 'vitest'
import { decodeWebPage, readingsOf } from './foreign-text.ts'
import { plainText } from './plain-text.ts'

const wide = (text: string) => Buffer.from(text, 'utf16le')
test.each([
  ['UTF-8', Buffer.from('\ufeffCafé\r\n中文\rend'), 'Café\n中文\nend'],
  ['UTF-8 that was cut in the middle of a letter', Buffer.from('x中').subarray(0, 3), 'x'],
  ['UTF-8 with one damaged letter', Buffer.from('e4b8ade69687ff21', 'hex'), '中文\ufffd!'],
  ['UTF-8 with a zero in it', Buffer.from('Ann: 40\0 seats, 中文'), 'Ann: 40\0 seats, 中文'],
  ['UTF-16 with a mark', wide('\ufeff姓名,金额'), '姓名,金额'],
  ['UTF-16 without one', wide('Name\r\n40'), 'Name\n40'],
  ['UTF-16 of the other side', wide('姓名,金额\n李明,40').swap16(), '姓名,金额\n李明,40'],
])('reads %s', (_, bytes, text) => expect(plainText(bytes)).toBe(text))

/** As an older program on Windows stores a text. */
function stored(text: string, encoding: string): Buffer {
  const decoder = new TextDecoder(encoding)
  const known = new Map<string, number[]>()
  // Counts down, so that the lowest first byte wins if several pairs decode to the same letter.
  for (let first = 255; first >= 0; first--) {
    for (let second = 0x40; first > 0x80 && second < 0xff; second++) {
      known.set(decoder.decode(Uint8Array.of(first, second)), [first, second])
    }
    known.set(decoder.decode(Uint8Array.of(first)), [first])
  }
  return Buffer.from([...text].flatMap((letter) => known.get(letter)!))
}

const LONG = {
  shift_jis: '会議は明日の午後三時からです。資料を確認してください。',
  'euc-kr': '회의는 내일 오후 세 시에 시작합니다. 자료를 확인해 주세요.',
  'windows-1251': 'Встреча начинается завтра в три часа, проверьте документы.',
  'windows-874': 'การประชุมจะเริ่มพรุ่งนี้บ่ายสามโมง กรุณาตรวจสอบเอกสาร',
  'windows-1256': 'الاجتماع غدا في الساعة الثالثة. يرجى مراجعة الوثائق.',
  'windows-1253': 'Η συνάντηση ξεκινά αύριο στις τρεις. Παρακαλώ ελέγξτε τα έγγραφα.',
  'windows-1255': 'הפגישה מתחילה מחר בשלוש. נא לבדוק את כל המסמכים המצורפים.',
  gb18030: '会议明天下午三点开始，请大家提前查看附件里的文件。',
  big5: '會議明天下午三點開始，請大家提前查看附件裡的文件，謝謝。',
}

test.each(Object.entries(LONG))('a text in %s is told by its letters', (encoding, text) => {
  // The gb18030 sample has 25 characters of two bytes, all above 0x7f. These 50 bytes reach
  // `TELLING_LETTERS`, so a single reading comes back and the region isn't used.
  expect(readingsOf(stored(text, encoding), 'us')).toEqual([text])
})

test.each([
  ['windows-1250', 'pl', 'Imię,Miasto\nPaweł,Łódź'],
  ['windows-1250', 'cz', 'Jméno,Město\nJiří,Plzeň'],
  ['windows-1254', 'tr', 'Ad,Şehir\nAyşe,İstanbul'],
  ['macintosh', 'de', 'Name;Straße\nJürgen;Kölner Straße 5'],
  ['windows-1252', 'br', 'REUNIÃO: AÇÕES E DECISÕES'],
  ['gb18030', 'cn', '姓名,金额\n李明,40'],
])('of a short text in %s the machine in %s knows the letters', (encoding, region, text) => {
  expect(readingsOf(stored(text, encoding), region)[0]).toBe(text)
  // From elsewhere it may be something else, and the user is asked.
  const possible = readingsOf(stored(text, encoding), 'us')
  // "us" is in `ENGLISH`, so the region gives no second guess and the other encodings are tried
  // too.
  expect(possible.length).toBeGreaterThan(1)
  expect(possible.slice(0, 6)).toContain(text)
})

test('a web page is read as it asks for, unless it is UTF-8 all the same', () => {
  const page = (encoding: string, hex: string) =>
    decodeWebPage(Buffer.concat([Buffer.from(`<meta charset="${encoding}">`), Buffer.from(hex, 'hex')]))
  expect(page('shift_jis', '93fa967b')).toMatch(/日本$/)
  expect(page('gb2312', 'e4b8ad')).toMatch(/中$/)
  // `TextDecoder` throws for this name, so the encoding is guessed from the bytes.
  expect(page('nonsense', stored(LONG.gb18030, 'gb18030').toString('hex'))).toContain(LONG.gb18030)
})
