// The part of the phone's page with which a recorded meeting or an article can be sent to Ombrel.

import { escapeHtml } from '../../src/shared/escape-html.ts'
import { texts, trimmed } from '../../src/shared/untrusted.ts'
import { listConversations } from '../conversations.ts'
import { MACHINE_LANGUAGE, say } from '../machine-language.ts'
import { json, type Routes } from '../serving.ts'
import type { Account } from '../tokens.ts'
import { countMeeting, signedIn } from './account.ts'
import { ASK_AS } from './pages.ts'
import { clipOf, recordingOf } from './phone-items.ts'
import type { HostedMemory, PhoneItem } from './state.ts'

/**
 * The last three texts of each language are put between single quotes in SENDING_SCRIPT. An
 * apostrophe or a line break in them would end the string early and stop the whole script of the
 * page.
 */
const TEXTS = {
  en: {
    recording: 'A recorded meeting',
    meeting: 'Meeting',
    send: 'Send',
    clip: 'Share to Ombrel',
    address: 'Address',
    addressHint: 'Address, if it has one',
    text: 'Text',
    share: 'Share',
    onItsWay:
      'On its way. Your computer fetches it within three minutes, or as soon as you go back to Ombrel.',
    arrived: 'Your computer has it.',
    notSent: 'It was not sent: no connection.',
  },
  zh: {
    recording: '录好的会议',
    meeting: '会议',
    send: '发送',
    clip: '分享到 Ombrel',
    address: '网址',
    addressHint: '网址（可不填）',
    text: '正文',
    share: '分享',
    onItsWay: '正在路上。你的电脑会在三分钟内取走，回到 Ombrel 时马上就取。',
    arrived: '你的电脑已经收到。',
    notSent: '没有发出：没有连接。',
  },
}
const words = TEXTS[MACHINE_LANGUAGE]

/**
 * The blank lines between the parts make them separate paragraphs. The first line matters twice:
 * without its "# " it becomes the title of the clip and the writing on the drawn picture.
 */
const ENGLISH = [
  '# Why trucks wait at the gate',
  'Most yards have enough docks. What they lack is an even day: half of the trucks arrive between seven and nine.',
  'Yards that let drivers book a slot spread the same work over eleven hours. Three things decide whether they do it.',
  '- Booking takes less than a minute.\n- A missed slot moves and does not lapse.\n- The gate opens without a form.',
].join('\n\n')

const CHINESE = [
  '# 货车为什么在大门口排队',
  '大多数园区的月台是够的，缺的是均匀的一天：一半的货车都在七点到九点之间到。',
  '让司机预约时段的园区，把同样的活分到了十一个小时里。司机愿不愿意预约，看三件事。',
  '- 预约用不了一分钟。\n- 错过的时段会顺延，不会作废。\n- 进门不用填表。',
].join('\n\n')

/**
 * This is put into the textarea without escaping, so it has to stay free of HTML characters such
 * as "<" and "&".
 */
const ARTICLE = say({ en: ENGLISH, zh: CHINESE })

/**
 * Both forms start hidden, and the script shows them if somebody has signed in. The id of a form
 * is also the end of the path it is sent to, such as /phone/clip, and the names of its inputs are
 * the fields that the routes read. Renaming one means changing the other.
 */
export const sendingBody = () => `
<form id="recording" hidden>
  <h2>${words.recording}</h2>
  <select name="conversation" aria-label="${words.meeting}">
    ${meetings()}
  </select>
  <button>${words.send}</button>
</form>
<form id="clip" hidden>
  <h2>${words.clip}</h2>
  <input name="url" type="url" aria-label="${words.address}" placeholder="${words.addressHint}">
  <textarea name="text" aria-label="${words.text}" rows="6" required>${ARTICLE}</textarea>
  <button>${words.share}</button>
</form>
<p id="sent" role="status"></p>`

/**
 * The value is the id by which the route finds the conversation again. The visible title is used
 * by the script for the drawn picture.
 */
function meetings(): string {
  return listConversations()
    .map(({ id, title }) => `<option value="${id}">${escapeHtml(title)}</option>`)
    .join('')
}

/** The script of this part. It has to be put before the script of the whole page, which uses it. */
export const SENDING_SCRIPT = `${ASK_AS}
const sent = document.getElementById('sent')
let hasSent = false
function showSent(count) {
  if (count) hasSent = true
  if (hasSent) sent.textContent = count
    ? '${words.onItsWay}'
    : '${words.arrived}'
}

// Draws a picture of a whiteboard, as if the phone had taken a photo in the meeting room.
function photoOf(title) {
  const canvas = Object.assign(document.createElement('canvas'), { width: 1200, height: 800 })
  const pen = canvas.getContext('2d')
  pen.fillStyle = '#f4f3ef'
  pen.fillRect(0, 0, 1200, 800)
  pen.fillStyle = '#28416b'
  pen.font = '600 46px sans-serif'
  pen.fillText(title, 70, 120, 1060)
  pen.lineWidth = 6
  pen.strokeStyle = '#b4492f'
  for (const [index, word] of ['1', '2', '3'].entries()) {
    pen.strokeRect(90 + index * 360, 280, 280, 200)
    pen.fillText(word, 215 + index * 360, 395)
    if (index) pen.fillText('→', 20 + index * 360, 395)
  }
  return canvas.toDataURL('image/jpeg').split(',')[1]
}

for (const form of [document.getElementById('recording'), document.getElementById('clip')]) {
  form.hidden = !user
  form.onsubmit = async (event) => {
    event.preventDefault()
    const button = form.querySelector('button')
    button.disabled = true
    const fields = Object.fromEntries(new FormData(form))
    const title = form.conversation?.selectedOptions[0].text ?? fields.text.trim().split('\\n')[0].replace(/^#+ /, '')
    fields.photos = [photoOf(title)]
    try {
      showSent((await ask(user, 'POST', '/phone/' + form.id, fields)).sending)
    } catch {
      sent.textContent = '${words.notSent}'
    }
    button.disabled = false
  }
}`

/**
 * Both routes follow the same path: the request becomes an encrypted item, which is added to the
 * user's waiting items in the shared state. The page learns from the number of waiting items
 * whether the computer has fetched them.
 */
export function sendingRoutes(memory: HostedMemory): Routes {
  const { state, save } = memory

  // The answer has the number of items that now wait, including this one: with two waiting before,
  // `sending` is 3. The script shows "on its way" for any number above 0, and "arrived" once a
  // later look finds 0.
  function send({ userId }: Account, item: PhoneItem) {
    const items = [...(state.phoneItems[userId] ?? []), item]
    state.phoneItems[userId] = items
    save()
    return json({ id: item.id, sending: items.length })
  }

  return {
    'POST /phone/recording': signedIn((account, { fields }) => {
      // An unknown id ends here, before a meeting is counted or an item is made.
      const conversation = listConversations().find(({ id }) => id === fields.conversation)
      if (!conversation) return json({ error: 'There is no such meeting.' }, 400)
      // The form on the page sends no size, which gives 0, the smallest possible sound file. Text
      // that isn't a number gives 0 too.
      const more = { photos: texts(fields.photos), soundBytes: Number(fields.soundBytes) || 0 }
      // The length in seconds is the end of the last utterance, so a conversation needs at least
      // one. An end at 90,500 ms counts as 90.5 seconds here, while recordingOf rounds it up to
      // 91.
      countMeeting(memory, account, conversation.utterances.at(-1)!.endMs / 1000)
      return send(account, recordingOf(account, conversation, more))
    }),
    'POST /phone/clip': signedIn((account, { fields }) => {
      // Whether there is an address decides the source that clipOf notes: "Safari" with one,
      // "Notes" without.
      const { text, url, photos } = fields
      return send(account, clipOf(account, trimmed(text), trimmed(url), texts(photos)))
    }),
  }
}
