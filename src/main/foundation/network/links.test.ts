/*
 * Gives `openSitePage` paths and whole addresses and looks at what the desk was told to open;
 * undefined means nothing.
 */
import { expect, test } from 'vitest'
import { createDesk } from '../../../platform/desk/desk.ts'
import { useDesktop } from '../../../platform/desktop.ts'
import { openSitePage } from './links.ts'

// `//evil.example/` takes only the scheme from the site, so its host is a foreign one.
test.each([
  ['/help?from=app', 'https://ombrel.app/help?from=app'],
  ['https://docs.ombrel.app/start', 'https://docs.ombrel.app/start'],
  ['http://ombrel.app/help', undefined],
  ['//evil.example/', undefined],
  ['https://ombrel.app.evil.example/', undefined],
  ['https://evil-ombrel.app/', undefined],
  ['javascript:alert(1)', undefined],
])('asked to open %s on the web site, Ombrel opens %s', (asked, opened) => {
  const desk = createDesk()
  useDesktop(desk)
  openSitePage(asked)
  expect(desk.seat.opened[0]).toBe(opened)
})
