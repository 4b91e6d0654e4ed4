import { createBridge } from '../../bridge/ombrel.ts'
import { registerRequests } from '../main/app/requests/register.ts'
import { createDesk } from '../platform/desk/desk.ts'
import { useDesktop } from '../platform/desktop.ts'

/** A page on a new desk whose requests the core answers. `ombrel` is the object that pages see. */
export function openAskingPage() {
  const desk = createDesk()
  useDesktop(desk)
  registerRequests()
  const page = desk.seat.openPage(
    desk.windows.create({ route: 'popover', width: 360, height: 262, show: true }),
  )
  const ombrel = createBridge({
    ask: (channel, args) => page.ask(channel, ...args),
    listen: () => () => {},
    tell: () => {},
    pathForFile: () => '',
  })
  return { desk, page, ombrel }
}
