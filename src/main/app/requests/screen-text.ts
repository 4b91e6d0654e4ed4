/*
 * Connects the requests about screen text to the recording modules. The arguments come from a
 * page, so ids pass through `text` and switches through `flag` before a function that changes
 * state or starts reading sees them.
 */
import type { ScreenTextRequests } from '../../../shared/contract/screen-text.ts'
import { flag, text } from '../../../shared/untrusted.ts'
import { allowScreenTextAndStart } from '../../recording/screen/screen-permission-watch.ts'
import { screenTextState, setScreenText, setScreenTextFront } from '../../recording/screen/screen-reader.ts'
import type { HandlersOf } from './handlers.ts'

export const screenTextHandlers: HandlersOf<ScreenTextRequests> = {
  'screenText:state': (id) => screenTextState(text(id)),
  'screenText:set': (id, on) => setScreenText(text(id), flag(on)),
  'screenText:allow': (id) => allowScreenTextAndStart(text(id)),
  'screenText:front': (id, allow) => setScreenTextFront(text(id), flag(allow)),
}
