import { createBridge } from '../../bridge/ombrel.ts'
import { registerRequests } from '../main/app/requests/register.ts'
import { createDesk } from '../platform/desk/desk.ts'
import { useDesktop } from '../platform/desktop.ts'

/** Opens a page on a new desk and lets the core answer its requests. `ombrel` is the bridge that pages use. */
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
