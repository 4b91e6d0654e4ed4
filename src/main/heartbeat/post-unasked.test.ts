import { expect, test } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { openMainWindow } from '../../testing/main-window.ts'
import { closeBanner, getBannerPayload } from '../windows/banner-window.ts'
import { focusMainWindow, getMainWindow, setChatShown } from '../windows/main-window.ts'
import { postUnasked } from './post-unasked.ts'

useFreshHome()

test('a message that comes unasked is also shown on the banner, unless the user has the chat before them', async () => {
  const { desk } = await openMainWindow()
  let count = 0
  const isOnBanner = async () => {
    const text = `Offer ${++count} is due today.`
    await postUnasked({ marker: '', text, chips: [], quotesOthers: false, quotesMail: false }, Date.now())
    const { kind } = getBannerPayload()
    closeBanner()
    return kind === 'reminder'
  }
  focusMainWindow()
  expect(await isOnBanner()).toBe(true)
  setChatShown(true)
  expect(await isOnBanner()).toBe(false)
  desk.seat.openPage(desk.windows.all().find(({ id }) => id === getMainWindow()!.id)!)
  expect(await isOnBanner()).toBe(true)
  setChatShown(true)
  getMainWindow()!.close()
  expect(await isOnBanner()).toBe(true)
})
