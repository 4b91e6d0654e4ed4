/*
 * Checks that a message the user has to know moves to the banner when the system can't show it, in
 * three ways: the notification is refused, unsupported or throws.
 */
import { expect, test, vi } from 'vitest'
import { createDesk } from '../../platform/desk/desk.ts'
import { type Desktop, useDesktop } from '../../platform/desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { confirmInPassing, notify } from '../foundation/system/notify.ts'
import { getBannerPayload, openFromBanner } from '../windows/banner-window.ts'
import { connectRooms } from './connect-rooms.ts'

useFreshHome()
connectRooms()

const throwing = () => {
  throw new Error('no service for notifications')
}

test.each<[string, Partial<Desktop['notifications']>]>([
  ['refuses', { show: ({ onRefused }) => onRefused?.() }],
  ['does not know', { isSupported: () => false }],
  ['fails to show', { show: throwing }],
])('what the user has to know is on the banner if the system %s notifications', (_, notifications) => {
  const desk = createDesk()
  useDesktop({ ...desk, notifications: { ...desk.notifications, ...notifications } })
  // A passing confirmation is dropped instead: the banner still has its meeting content.
  confirmInPassing('Ombrel', 'Screenshot copied.')
  expect(getBannerPayload()).toMatchObject({ kind: 'meeting' })
  const openShare = vi.fn()
  notify('Not sent', 'The notes could not be sent.', openShare)
  expect(getBannerPayload()).toMatchObject({ title: 'Not sent', text: 'The notes could not be sent.' })
  // Opening the banner runs the callback given to `notify` and then uses the message up, so the
  // meeting content returns.
  openFromBanner()
  expect(openShare).toHaveBeenCalledOnce()
  expect(getBannerPayload()).toMatchObject({ kind: 'meeting' })
})
