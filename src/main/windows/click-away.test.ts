import { execFileSync } from 'node:child_process'
import { rmSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { createDesk } from '../../platform/desk/desk.ts'
import { useDesktop } from '../../platform/desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { useMac, writeProgram } from '../../testing/mac.ts'
import { isPopoverVisible, togglePopover } from './popover.ts'

useFreshHome()
useMac()

const ICON = { x: 1000, y: 0, width: 22, height: 24 }

test('a press elsewhere hides the popover; when no program watches the mouse, transparent windows notice the press', async () => {
  const resourcesFolder = join(homedir(), 'resources')
  const pipe = join(homedir(), 'presses')
  const makePipe = () => {
    rmSync(pipe, { force: true })
    execFileSync('mkfifo', [pipe])
  }
  // The program that watches the mouse prints what the test writes into the pipe, and ends when the test closes the
  // pipe.
  writeProgram(join(resourcesFolder, 'OmbrelClickAwayMonitor'), `exec cat '${pipe}'`)
  const desk = createDesk({ resourcesFolder })
  useDesktop(desk)

  makePipe()
  togglePopover(ICON)
  let watcher = await open(pipe, 'w')
  const popover = desk.windows.all()[0]!.bounds()
  for (const point of [popover, { x: ICON.x - 4, y: 10 }]) {
    desk.seat.pointAt(point)
    await watcher.write('mouseDown\n')
    await wait(50)
    expect(isPopoverVisible()).toBe(true)
  }
  desk.seat.pointAt({ x: ICON.x - 5, y: 10 })
  await watcher.write('mouseUp\nmouse')
  await wait(50)
  expect(isPopoverVisible()).toBe(true)
  await watcher.write('Down\n')
  await vi.waitFor(() => expect(isPopoverVisible()).toBe(false))
  await watcher.close()

  makePipe()
  togglePopover()
  watcher = await open(pipe, 'w')
  expect(desk.windows.all()).toHaveLength(1)
  await watcher.close()
  await vi.waitFor(() => expect(desk.windows.all()).toHaveLength(2))
  togglePopover()
  expect(desk.windows.all()).toHaveLength(1)
})
