/*
 * Checks that bytes in many encodings come back as the text they were made from. Unicode samples
 * go through `plainText`. Samples in older encodings are built by `stored` and go to
 * `possibleTexts`, which must give one answer for long texts and a ranked list for short ones.
 * Whole pages go to `decodeWebPage`, which tries Unicode first, then the declared encoding, then a
 * guess.
 */
import { expect, test } from 'vitest'
import { decodeWebPage, possibleTexts } from './legacy-encodings.ts'
import { plainText } from './plain-text.ts'

/**
 * `Buffer` adds no byte order mark, so the row that needs one has it in its text.
 */
const wide = (text: string) => Buffer.from(text, 'utf16le')
test.each([
  ['UTF-8', Buffer.from('\ufeffCafé\r\n中文\rend'), 'Café\n中文\nend'],
  ['UTF-8 that was cut in the middle of a letter', Buffer.from('x中').subarray(0, 3), 'x'],
  ['UTF-8 with one damaged letter', Buffer.from('e4b8ade69687ff21', 'hex'), '中文\ufffd!'],
  ['UTF-8 with a zero in it', Buffer.from('Ann: 40\0 seats, 中文'), 'Ann: 40\0 seats, 中文'],
  ['UTF-16 with a byte order mark', wide('\ufeff姓名,金额'), '姓名,金额'],
  ['UTF-16 without a byte order mark', wide('Name\r\n40'), 'Name\n40'],
  ['big-endian UTF-16 without a byte order mark', wide('姓名,金额\n李明,40').swap16(), '姓名,金额\n李明,40'],
])('plain text is read from %s', (_, bytes, text) => expect(plainText(bytes)).toBe(text))

/** Returns the bytes of a text in an encoding of older programs. */
function stored(text: string, encoding: string): Buffer {
  const decoder = new TextDecoder(encoding)
  const known = new Map<string, number[]>()
  for (let first = 255; first >= 0; first--) {
    for (let second = 0x40; first > 0x80 && second < 0xff; second++) {
      known.set(decoder.decode(Uint8Array.of(first, second)), [first, second])
    }
    // Set after the pairs, so a letter that a single byte can express is stored as that byte.
    known.set(decoder.decode(Uint8Array.of(first)), [first])
  }
  // The samples may only contain letters that the encoding has in one or two bytes, since others
  // aren't in `known`.
  return Buffer.from([...text].flatMap((letter) => known.get(letter)!))
}

/**
 * Each sample needs at least 40 bytes above 0x7f to count as long. Bytes are counted, not letters.
 */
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

test.each(Object.entries(LONG))('the encoding %s of a longer text is recognized', (encoding, text) => {
  expect(possibleTexts(stored(text, encoding), 'us')).toEqual([text])
})

// In the German row, "ü" is the byte 0x9f between "J" and "r". `MAC_LETTER` matches that, which
// turns a guess of windows-1252 into macintosh.
test.each([
  ['windows-1250', 'pl', 'Imię,Miasto\nPaweł,Łódź'],
  ['windows-1250', 'cz', 'Jméno,Město\nJiří,Plzeň'],
  ['windows-1254', 'tr', 'Ad,Şehir\nAyşe,İstanbul'],
  ['macintosh', 'de', 'Name;Straße\nJürgen;Kölner Straße 5'],
  ['windows-1252', 'br', 'REUNIÃO: AÇÕES E DECISÕES'],
  ['gb18030', 'cn', '姓名,金额\n李明,40'],
])('a short text in %s is recognized on a machine in the region "%s"', (encoding, region, text) => {
  expect(possibleTexts(stored(text, encoding), region)[0]).toBe(text)
  // On a machine in another region, several texts are possible. The user is asked, and the right one is among the
  // choices.
  const possible = possibleTexts(stored(text, encoding), 'us')
  expect(possible.length).toBeGreaterThan(1)
  expect(possible.slice(0, 6)).toContain(text)
})

test('a web page is read in the encoding that it names, unless it is really UTF-8', () => {
  const page = (encoding: string, hex: string) =>
    decodeWebPage(Buffer.concat([Buffer.from(`<meta charset="${encoding}">`), Buffer.from(hex, 'hex')]))
  // The markup isn't removed, so only the end of the result is compared.
  expect(page('shift_jis', '93fa967b')).toMatch(/日本$/)
  // These bytes are valid UTF-8, which wins over the declared gb2312.
  expect(page('gb2312', 'e4b8ad')).toMatch(/中$/)
  expect(page('nonsense', stored(LONG.gb18030, 'gb18030').toString('hex'))).toContain(LONG.gb18030)
})
