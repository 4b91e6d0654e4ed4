// Prints the text on the screen while a sample conversation is recorded. It accepts the arguments of the real helper.

import { listConversations } from './conversations.ts'
import { inStandIn, readJson } from './local-service/data-folder.ts'
import type { Playing } from './local-service/recorder.ts'
import { screenAt } from './slides.ts'

const given = process.argv.slice(2)
const playing = readJson<Playing>(inStandIn('playing.json'))
const conversation = listConversations().find(({ id }) => id === playing?.conversation)
const shown =
  playing &&
  conversation &&
  screenAt(conversation, (Date.now() - playing.since) * playing.pace, given.includes('--front'))
const isSame = shown && given.includes('--prev') && given[given.indexOf('--prev') + 1] === shown.hash
if (!shown) console.log('{"error":"no_window"}')
else console.log(JSON.stringify(isSame ? { ...shown, lines: undefined, unchanged: true } : shown))
