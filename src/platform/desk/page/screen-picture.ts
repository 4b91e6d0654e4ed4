// Takes a picture of the screen. The browser asks the user which screen or window to show, and then they drag over the part that
// they want.

import { clamp } from '../../../shared/clamp.ts'
import type { Point, Rectangle } from '../../desktop.ts'
import { element } from './element.ts'
import { inGesture } from './gesture.ts'
import { bytesOf, newCanvas } from './pictures.ts'
import { say } from './words.ts'

/** A shorter drag counts as a click. */
const LEAST_DRAG = 4

/** The picture as PNG bytes in base64; null if the user cancels. */
export async function takeScreenPicture(): Promise<string | null> {
  const screen = await captureScreen()
  // A null from either step, the browser's dialog or this page's own, ends up as the result.
  const part = screen && (await choosePart(screen))
  return part && bytesOf(cut(screen, part).toDataURL('image/png'))
}

async function captureScreen(): Promise<HTMLCanvasElement | null> {
  if (!navigator.mediaDevices?.getDisplayMedia) throw new Error('it can’t take pictures of the screen')
  const stream = await inGesture(() =>
    navigator.mediaDevices.getDisplayMedia(wanted()).catch((error) => {
      // This is the error for a refusal by the user, so it counts as cancelling. Other errors
      // reach the caller.
      if (error.name === 'NotAllowedError') return null
      throw error
    }),
  )
  if (!stream) return null
  const video = element('video', { muted: true, srcObject: stream })
  try {
    // The size of the video is known only once it has loaded, and the canvas below needs it.
    await video.play()
    const screen = newCanvas(video.videoWidth, video.videoHeight)
    screen.getContext('2d')!.drawImage(video, 0, 0)
    return screen
  } finally {
    // Runs even if playing fails, since the browser would otherwise go on sharing the screen.
    for (const track of stream.getTracks()) track.stop()
  }
}

/** In browsers that support it, the user can also choose Ombrel's own tab, and this page stays in front afterwards. */
function wanted(): DisplayMediaStreamOptions {
  const { CaptureController } = window as {
    CaptureController?: new () => { setFocusBehavior(how: string): void }
  }
  const controller = CaptureController && new CaptureController()
  controller?.setFocusBehavior('no-focus-change')
  // `Object.assign` skips an undefined controller, so browsers without the class get no such
  // option.
  return Object.assign({ video: true }, { selfBrowserSurface: 'include' }, controller && { controller })
}

function choosePart(screen: HTMLCanvasElement): Promise<Rectangle | null> {
  // In pixels of the canvas, unlike the drag below, so it needs no scaling.
  const whole = { x: 0, y: 0, width: screen.width, height: screen.height }
  const frame = element('div', { className: 'part', hidden: true })
  const picture = element('div', { className: 'picture' }, screen, frame)
  const all = element(
    'button',
    { className: 'primary', autofocus: true },
    say({ en: 'Take all of it', zh: '截取全部' }),
  )
  const none = element('button', {}, say({ en: 'Cancel', zh: '取消' }))
  const dialog = element(
    'dialog',
    { className: 'screen-picture', ariaLabel: say({ en: 'Picture of the screen', zh: '屏幕图片' }) },
    picture,
    element(
      'footer',
      {},
      element('p', {}, say({ en: 'Drag over the part that you want.', zh: '拖动选择你要的部分。' })),
      none,
      all,
    ),
  )

  return new Promise((choose) => {
    const finish = (part: Rectangle | null) => {
      // Each way out passes here, so the dialog is gone before the caller goes on.
      dialog.remove()
      choose(part)
    }
    all.onclick = () => finish(whole)
    none.onclick = () => finish(null)
    // The Escape key closes a modal dialog through this event, without a click on a button.
    dialog.oncancel = () => finish(null)

    picture.onpointerdown = (down) => {
      down.preventDefault()
      // With the pointer captured, the drag goes on when it leaves the picture, and the release is
      // noticed there too.
      picture.setPointerCapture(down.pointerId)
      const start = pointIn(picture, down)
      let part: Rectangle | null = null
      picture.onpointermove = (event) => {
        part = between(start, pointIn(picture, event))
        frame.hidden = false
        Object.assign(frame.style, {
          left: `${part.x}px`,
          top: `${part.y}px`,
          width: `${part.width}px`,
          height: `${part.height}px`,
        })
      }
      picture.onpointerup = () => {
        picture.onpointermove = null
        frame.hidden = true
        // Both sides have to be long enough: a drag of 200 × 3 is dropped like a click. The dialog
        // stays open for another try.
        if (!part || Math.min(part.width, part.height) < LEAST_DRAG) return
        // The picture may be shown smaller than it is. If 2880 pixels are shown 1440 wide, the
        // scale is 2, and a part of 100 × 50 at (10, 20) becomes 200 × 100 at (20, 40). One factor
        // serves both directions, so the picture has to keep its proportions.
        const scale = screen.width / picture.clientWidth
        finish({
          x: part.x * scale,
          y: part.y * scale,
          width: part.width * scale,
          height: part.height * scale,
        })
      }
    }
    // `showModal` throws an error if the dialog isn't in the document yet.
    document.body.append(dialog)
    dialog.showModal()
  })
}

function pointIn(picture: HTMLElement, { clientX, clientY }: PointerEvent): Point {
  const { left, top, width, height } = picture.getBoundingClientRect()
  // A pointer beyond the edge counts as being on it, so the part never reaches outside the
  // picture.
  return { x: clamp(clientX - left, 0, width), y: clamp(clientY - top, 0, height) }
}

/**
 * Works for drags in any direction: from (50, 40) to (10, 60) gives x 10, y 40, width 40 and
 * height 20.
 */
function between(one: Point, other: Point): Rectangle {
  return {
    x: Math.min(one.x, other.x),
    y: Math.min(one.y, other.y),
    width: Math.abs(one.x - other.x),
    height: Math.abs(one.y - other.y),
  }
}

function cut(screen: HTMLCanvasElement, { x, y, width, height }: Rectangle): HTMLCanvasElement {
  const part = newCanvas(width, height)
  // Draws the whole screen shifted up and to the left, and the small canvas cuts off the rest. For
  // a part at (20, 40), that pixel lands on (0, 0). Whole numbers keep the pixels from being
  // blurred.
  part.getContext('2d')!.drawImage(screen, -Math.round(x), -Math.round(y))
  return part
}
