/*
 * Answers a page's requests about the application's windows: showing the main one, sending it to a
 * meeting or a handoff, and hiding or resizing the popover.
 */
import type { HandoffContext, WinRequests } from '../../../shared/contract/win.ts'
import { flag, record, text } from '../../../shared/untrusted.ts'
import { focusMainWindow, sendToMainWindow, setChatShown } from '../../windows/main-window.ts'
import { hidePopover, setPopoverHeight } from '../../windows/popover.ts'
import type { HandlersOf } from './handlers.ts'

export const winHandlers: HandlersOf<WinRequests> = {
  'win:focusMain': focusMainWindow,
  'win:setChatShown': (isShown) => setChatShown(flag(isShown)),
  'win:openMeeting': (id) => sendToMainWindow('open-meeting', text(id)),
  'win:openHandoff': (context) => {
    const { meetingId, meetingTitle, prompt } = record(context)
    // Picks just these three fields, so whatever else the popover sent stays behind.
    const handoff = { meetingId: text(meetingId), meetingTitle: text(meetingTitle), prompt: text(prompt) }
    sendToMainWindow('open-handoff', handoff satisfies HandoffContext)
    // The popover has done its part once the handoff is on its way to the main window.
    hidePopover()
  },
  'win:hidePopover': hidePopover,
  'win:setPopoverHeight': (height) => setPopoverHeight(Number(height)),
}
