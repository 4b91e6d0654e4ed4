import { expect, test } from 'vitest'
import { judgeNote, judgeWish, judgeYes } from './wishes.ts'

test.each<[newest: string, action: string, about: string[], asks: boolean]>([
  ['Mail Ben that I am late', 'Send an email', ['ben'], true],
  ['Could you mail Ben the offer?', 'Send an email', ['ben', 'offer'], true],
  ['给 Ben 写封邮件感谢他', 'Send an email', [], true],
  ['Schreib Ben, dass ich später komme', 'Send an email', [], true],
  ['Dile a Ben que llego tarde', 'Send an email', [], true],
  ['Dis à Ben que je suis en retard', 'Send an email', [], true],
  ['Ich habe die Milch gekauft', 'Tick off this to-do', [], true],
  ['Antworte mir ab jetzt immer kurz', 'Remember this', [], true],
  ['Cancel the report', 'Delete a scheduled task', ['report'], true],
  ['Stop recording', 'Stop the recording', [], true],
  ['Yes, please', 'Send an email', [], true],
  ['Start a recording', 'Start a recording', [], true],
  ["Don't record this", 'Start a recording', [], false],
  ['Mail Ben that I am late', 'Remember this for all later answers', ['ben', 'late'], false],
  ['Every morning, sum up my mail', 'Delete a scheduled task', [], false],
  ['Write Ben an email and show me', 'Send an email', ['ben'], false],
  ["Don't cancel the report", 'Delete a scheduled task', ['report'], false],
  ['先别发给 Ben', 'Send an email', ['ben'], false],
  ['Noch nicht an Ben schicken', 'Send an email', ['ben'], false],
  ['What did Ben say?', 'Send an email', ['ben'], false],
  ['Thanks', 'Delete a scheduled task', [], false],
])('%j asks for %j (with the words %j): %s', (newest, action, about, asks) => {
  expect(judgeWish(JSON.stringify({ earlier: [], newest, action, about }))).toEqual({ asks })
})

test('a plain yes is recognised in five languages', () => {
  const isYes = (reply: string) => judgeYes(JSON.stringify({ reply })).yes
  const plain = ['Yes, thanks', 'Ja bitte', 'oui', 'Sí, por favor', '好的，谢谢']
  expect(plain.filter((reply) => !isYes(reply))).toEqual([])
  expect(['yes, but change the subject', 'Nein', 'Oui, mais demain', ''].filter(isYes)).toEqual([])
})

test.each([
  ['Remember that I take my coffee black', 'I take my coffee black'],
  ['Can you remember that I eat no nuts?', 'I eat no nuts'],
  ['记住我不吃辣', '我不吃辣'],
  ['My locker is 42', 'My locker is 42'],
  ['Remember what Ann said', ''],
  ['Remember this.', ''],
  ['记住这个', ''],
  ['Who is Ann?', ''],
  ['Prepare me for the call', ''],
])('%j is kept as %j', (words, note) => {
  expect(judgeNote(JSON.stringify({ words }))).toEqual({ note })
})
